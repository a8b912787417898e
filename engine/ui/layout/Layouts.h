#pragma once

#include <vector>

#include "engine/ui/layout/Widget.h"

namespace Talvaro
{

// Where the children of a row or column stand in the room that they leave free.
enum class Spread
{
	Start,
	Center,
	End,
	Between, // the first at the start, the last at the end
};

// Places the children of its object, in their order. Inactive ones, and those whose Place says isFree, are left out.
class Layout : public Widget
{
public:
	static void Describe(ClassInfo<Layout> &c);
	Layout() { catchesPointer = false; }

	using Places = std::vector<Talvaro::Place *>;
	virtual Vector2 WishOfAll(const Places &children, float width) = 0;
	virtual void PutAll(const Places &children, const Area &room) = 0;
	// True for windows and the like, whose own way gives way to that of a row, column or grid on the same object.
	virtual bool IsOnlyDefault() const { return false; }
	Insets Padding() const override { return {padding.x, padding.y, padding.x, padding.y}; }

	Vector2 padding{0.0f, 0.0f}; // left and right, above and below
};

class Row : public Layout
{
public:
	static void Describe(ClassInfo<Row> &c);
	Vector2 WishOfAll(const Places &children, float width) override;
	void PutAll(const Places &children, const Area &room) override;

	float gap = 8.0f;
	Spread spread = Spread::Start;
	bool isEven = false;  // all children are equally wide
	bool isLined = false; // a line below, as under tabs
	void Paint(Brush &brush, Vector2 size) override;

private:
	std::vector<float> Widths(const Places &children, float width) const;
};

class Column : public Layout
{
public:
	static void Describe(ClassInfo<Column> &c);
	Vector2 WishOfAll(const Places &children, float width) override;
	void PutAll(const Places &children, const Area &room) override;

	float gap = 8.0f;
	Spread spread = Spread::Start;
};

// Equal cells, row by row.
class Grid : public Layout
{
public:
	static void Describe(ClassInfo<Grid> &c);
	Vector2 WishOfAll(const Places &children, float width) override;
	void PutAll(const Places &children, const Area &room) override;

	int columns = 0;            // 0: as many as fit
	Vector2 cell{52.0f, 52.0f}; // 0 as width: the columns share the whole width
	Vector2 gap{6.0f, 6.0f};

private:
	int ColumnsIn(float width) const;
	Vector2 CellIn(float width) const;
};

// Places its children on a circle, clockwise, an eighth of the arc apart whatever their number. Children that are
// switched off keep their place on it. Only positions are set.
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
	Vector2 WishOfAll(const Places &children, float width) override;
	void PutAll(const Places &children, const Area &room) override;

	RadialLayoutStart StartFrom = RadialLayoutStart::top;
	float Offset = 0.0f; // degrees, counter-clockwise
	float Radius = 1.0f; // pixels
	float Arc = 360.0f;
};

}
