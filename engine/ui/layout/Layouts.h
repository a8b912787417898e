#pragma once

#include <vector>

#include "engine/ui/layout/Widget.h"

namespace Talvaro
{

// How a row or column distributes free space along its main axis.
enum class Justify
{
	Start,
	Center,
	End,
	SpaceBetween, // the first at the start, the last at the end
};

// Base of layouts, which position the children of their object in sibling order in two passes: measure, then arrange.
// Inactive children and those whose LayoutRect sets ignoresLayout are skipped.
class Layout : public Widget
{
public:
	static void Describe(ClassInfo<Layout> &c);
	Layout() { isHitTarget = false; }

	using Rects = std::vector<LayoutRect *>;
	virtual Vector2 MeasureChildren(const Rects &children, float width) = 0;
	virtual void ArrangeChildren(const Rects &children, const UiRect &available) = 0;
	// See LayoutRect::ShrinkableHeight.
	virtual float ShrinkableHeight(const Rects &children, float width, float minViewHeight) { return 0.0f; }
	// True for the built-in layout of windows, cards and scroll views, which any other layout on the same object
	// overrides.
	virtual bool IsFallback() const { return false; }
	Insets Padding() const override { return {padding.x, padding.y, padding.x, padding.y}; }

	Vector2 padding{0.0f, 0.0f}; // horizontal, vertical
};

// Arranges its children from left to right.
class Row : public Layout
{
public:
	static void Describe(ClassInfo<Row> &c);
	Vector2 MeasureChildren(const Rects &children, float width) override;
	void ArrangeChildren(const Rects &children, const UiRect &available) override;
	float ShrinkableHeight(const Rects &children, float width, float minViewHeight) override;

	float gap = 8.0f;
	Justify justify = Justify::Start;
	bool hasEqualWidths = false;
	bool hasUnderline = false; // as under tabs
	void Paint(PaintContext &context, Vector2 size) override;

private:
	std::vector<float> Widths(const Rects &children, float width) const;
};

// Arranges its children from top to bottom.
class Column : public Layout
{
public:
	static void Describe(ClassInfo<Column> &c);
	Vector2 MeasureChildren(const Rects &children, float width) override;
	void ArrangeChildren(const Rects &children, const UiRect &available) override;
	float ShrinkableHeight(const Rects &children, float width, float minViewHeight) override;

	float gap = 8.0f;
	Justify justify = Justify::Start;
};

// Arranges its children in cells of equal size, in row-major order.
class Grid : public Layout
{
public:
	static void Describe(ClassInfo<Grid> &c);
	Vector2 MeasureChildren(const Rects &children, float width) override;
	void ArrangeChildren(const Rects &children, const UiRect &available) override;

	int columns = 0;            // 0: as many as fit
	Vector2 cell{52.0f, 52.0f}; // width 0: the columns share the available width
	Vector2 gap{6.0f, 6.0f};

private:
	int ColumnCount(float width) const;
	Vector2 CellSize(float width) const;
};

// Arranges its children clockwise on a circle, an eighth of the arc apart regardless of their number. Inactive children
// keep their slot. Only positions are set.
class RadialLayoutGroup : public Layout
{
public:
	enum class RadialLayoutStart
	{
		top,
		left,
		right,
		bottom,
	};
	static void Describe(ClassInfo<RadialLayoutGroup> &c);
	Vector2 MeasureChildren(const Rects &children, float width) override;
	void ArrangeChildren(const Rects &children, const UiRect &available) override;

	RadialLayoutStart StartFrom = RadialLayoutStart::top;
	float Offset = 0.0f; // degrees, counter-clockwise
	float Radius = 1.0f; // pixels
	float Arc = 360.0f;
};

}
