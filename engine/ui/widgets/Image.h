#pragma once

#include <memory>
#include <optional>

#include "engine/ui/layout/Widget.h"

namespace Talvaro
{

enum class FillFrom
{
	Left,
	Right,
	Below,
	Above,
};

// A picture, a symbol, or a box of the theme; with more than one of them the later lies above. A colour alone fills the
// whole place. "Image": "Bow" is a
// picture. `fill` says how much of it is there: bars show the rest as their track, symbols as a shade.
class Image : public Widget
{
public:
	static void Describe(ClassInfo<Image> &c);

	Talvaro::Picture *Picture() const { return picture; }
	void SetPicture(Talvaro::Picture *value);
	void SetSymbol(Talvaro::Symbol *value);
	BoxLook Box() const { return box; }
	void SetBox(BoxLook value);
	void SetInk(Ink value);
	void SetColor(std::optional<Color> value);
	float Fill() const { return fill; }
	void SetFill(float value);    // cut to 0..1
	void SetAngle(float degrees); // counter-clockwise
	bool Advance(float seconds) override;

	Vector2 Wish(float width) override;
	int Depth() const override { return box == BoxLook::None || Theme::IsBar(box) ? 3 : 1; }
	void Paint(Brush &brush, Vector2 size) override;
	Material Surface(Material below) const override;
	Insets Padding() const override;

private:
	void PaintBar(Brush &brush, Vector2 size) const;
	float ShownFill() const { return isMoving ? shown : fill; }

	Talvaro::Picture *picture = nullptr;
	Talvaro::Symbol *symbol = nullptr;
	BoxLook box = BoxLook::None;
	std::optional<Ink> ink;
	std::optional<Color> color;
	float fill = 1.0f;
	FillFrom from = FillFrom::Left;
	float angle = 0.0f;
	bool keepsAspect = true;

	// Bars follow their value; what was just lost stays for a moment.
	bool isMoving = false;
	float shown = 1.0f, lost = 0.0f, sinceLoss = 0.0f, speed = 0.0f;
	Vector2 padding{0.0f, 0.0f};
};

// A picture of the code's own: what was downloaded, or what a camera sees.
class RawImage : public Widget
{
public:
	static void Describe(ClassInfo<RawImage> &c);

	const std::shared_ptr<Talvaro::Picture> &Picture() const { return picture; }
	void SetPicture(std::shared_ptr<Talvaro::Picture> value);

	int Depth() const override { return 3; }
	void Paint(Brush &brush, Vector2 size) override;

	std::string camera; // the name of a camera's picture

private:
	std::shared_ptr<Talvaro::Picture> picture;
};

}
