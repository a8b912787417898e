#pragma once

#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/ui/paint/Painter.h"
#include "engine/ui/paint/Theme.h"

namespace Talvaro
{

class Picture;
class LayoutRect;
class Symbol;
class TextLayout;
class Ui;
struct LabelFrame;

// Wraps the painter for drawing in a widget's local coordinates: the origin is its top left corner, whatever its
// position and scale on screen.
class PaintContext
{
public:
	PaintContext(Ui &ui, Painter &painter) : ui(ui), painter(painter) {}

	Ui &ui;
	Painter &painter;
	ThemeSurface surface = ThemeSurface::Cloth;
	bool isHighlighted = false; // on a selected or hovered entry, where secondary text is lighter
	Vector2 origin{0.0f, 0.0f};
	float scale = 1.0f;
	std::vector<UiRect> *panels = nullptr; // if set, collects the boxes that let little through

	UiRect ToLayer(const UiRect &area) const
	{
		return {origin.x + area.x * scale, origin.y + area.y * scale, area.w * scale, area.h * scale};
	}
	Color ColorOf(ColorRole colorRole) const;

	void DrawBox(const UiRect &area, const BoxStyle &style);
	void DrawBox(const UiRect &area, BoxVariant variant) { DrawBox(area, Theme::Box(variant, surface)); }
	void DrawSymbol(const Symbol *symbol, const UiRect &area, Color color, float outline = 0.0f);
	void DrawSymbol(const char *name, const UiRect &area, Color color, float outline = 0.0f);
	void DrawPicture(const Picture &picture, const UiRect &area, Color tint = {}, const UiRect &uv = {0, 0, 1, 1},
					 float degrees = 0.0f);
	void DrawText(const TextLayout &text, float x, float y, Color color, float align = 0.0f, float lineHeight = 0.0f);
	// A dashed line, spaced to end exactly at `width`.
	void DrawSeam(float x, float y, float width, const BoxStyle &style, bool isVertical = false);
};

// Base of all UI components: plain state that is laid out, hit-tested and painted, and needs no window. An object
// paints all its widgets inside its LayoutRect: backgrounds first, then pictures, then text.
class Widget : public Component
{
public:
	static void Describe(ClassInfo<Widget> &c);

	// If false, pointer events pass through to what is behind it.
	bool IsHitTarget() const { return isHitTarget; }
	void SetHitTarget(bool value) { isHitTarget = value; }

	// Call after a change that may affect its size, or only its appearance.
	void InvalidateLayout();
	void InvalidatePaint();

	// The LayoutRect of its object, added on first use.
	LayoutRect &GetRect() const;

	void OnEnable() override;
	void OnDisable() override;

	// --- For the layout.

	struct Insets
	{
		float left = 0.0f, top = 0.0f, right = 0.0f, bottom = 0.0f;
	};
	virtual Insets Padding() const { return {}; }
	virtual Vector2 MinSize() const { return {0.0f, 0.0f}; }
	// Size of its own content for the given available width, excluding children and padding.
	virtual Vector2 PreferredSize(float width) { return {0.0f, 0.0f}; }
	// Among the widgets of one object, lower values are painted first.
	virtual int PaintOrder() const { return 1; }
	virtual void Paint(PaintContext &context, Vector2 size) {}
	virtual void PaintOverlay(PaintContext &context, Vector2 size) {} // after the children
	// Supplies position and style for a Text on the same object. Returns false if this widget has no label.
	virtual bool GetLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame) const { return false; }
	// How far it extends beyond its slot on the left and right.
	virtual float Outset() const { return 0.0f; }
	// Advances an animation started with Ui::Animate. Returns false once it has finished.
	virtual bool Advance(float seconds) { return false; }
	// The surface that its children are painted on.
	virtual ThemeSurface ChildSurface(ThemeSurface inherited) const { return inherited; }

protected:
	bool isHitTarget = true;

private:
	friend class LayoutRect;
	LayoutRect *rect = nullptr; // once it has been laid out
};

}
