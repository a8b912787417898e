#pragma once

#include "engine/core/scene/Component.h"
#include "engine/ui/paint/Painter.h"
#include "engine/ui/paint/Theme.h"

namespace Talvaro
{

class Picture;
class Place;
class Symbol;
class TextLayout;
class Ui;
struct TextFrame;

// Paints a widget in its own coordinates: its upper left corner is 0, 0, whatever its place and scale on the screen.
class Brush
{
public:
	Brush(Ui &ui, Painter &painter) : ui(ui), painter(painter) {}

	Ui &ui;
	Painter &painter;
	Material material = Material::Cloth;
	bool isLit = false; // on a selected or hovered entry, where soft texts are lighter
	Vector2 origin{0.0f, 0.0f};
	float scale = 1.0f;

	Area ToCanvas(const Area &area) const
	{
		return {origin.x + area.x * scale, origin.y + area.y * scale, area.w * scale, area.h * scale};
	}
	Color Of(Ink ink) const;

	void Box(const Area &area, const BoxStyle &fill);
	void Box(const Area &area, BoxLook look) { Box(area, Theme::Box(look, material)); }
	void Symbol(const Talvaro::Symbol *symbol, const Area &area, Color color, float outline = 0.0f);
	void Symbol(const char *name, const Area &area, Color color, float outline = 0.0f);
	void Draw(const Picture &picture, const Area &area, Color tint = {}, const Area &part = {0, 0, 1, 1},
			  float degrees = 0.0f);
	void Text(const TextLayout &text, float x, float y, Color color, float align = 0.0f, float lineHeight = 0.0f);
	// A row of stitches that ends where the width ends.
	void Seam(float x, float y, float width, const BoxStyle &fill, bool isUpright = false);
};

// Base of all that has a part of the screen: plain state that is laid out, hit and painted. What an object shows is the
// sum of its widgets, surfaces below pictures below texts; its Place says where. Nothing here needs a window.
class Widget : public Component
{
public:
	static void Describe(ClassInfo<Widget> &c);

	// Whether the pointer meets it or what lies behind.
	bool CatchesPointer() const { return catchesPointer; }
	void SetCatchesPointer(bool value) { catchesPointer = value; }

	// After any change to what it shows: to be laid out anew, or only painted.
	void Changed();
	void Repaint();

	// The rectangle of its object, made when it is first asked for.
	Talvaro::Place &Rect() const;

	void OnEnable() override;
	void OnDisable() override;

	// --- For the layout.

	// Room around the content, and the least size.
	struct Insets
	{
		float left = 0.0f, top = 0.0f, right = 0.0f, bottom = 0.0f;
	};
	virtual Insets Padding() const { return {}; }
	virtual Vector2 LeastSize() const { return {0.0f, 0.0f}; }
	// What its own content wants, when it may be so wide. No children, no padding.
	virtual Vector2 Wish(float width) { return {0.0f, 0.0f}; }
	// Lower ones are painted first among those of one object.
	virtual int Depth() const { return 1; }
	virtual void Paint(Brush &brush, Vector2 size) {}
	virtual void PaintAbove(Brush &brush, Vector2 size) {} // after the children
	// Where a text on the same object stands, when this widget has a say in it.
	virtual bool Frame(Vector2 size, Material material, TextFrame &frame) const { return false; }
	// How far it reaches over its room to the left and right.
	virtual float Outset() const { return 0.0f; }
	// Moves on what is still moving, after Ui::Animate; false when it stands.
	virtual bool Advance(float seconds) { return false; }
	// What the widget's children lie on.
	virtual Material Surface(Material below) const { return below; }

protected:
	bool catchesPointer = true;

private:
	friend class Place;
	Talvaro::Place *place = nullptr; // once it has been laid out
};

}
