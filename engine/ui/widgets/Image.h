#pragma once

#include <memory>
#include <optional>

#include "engine/ui/layout/Widget.h"

namespace Talvaro
{

// The edge at which a partial fill starts.
enum class FillFrom
{
	Left,
	Right,
	Bottom,
	Top,
};

// Draws a theme box, a picture and a symbol, in that order; each is optional. A colour alone fills the rectangle.
// "Image": "Bow" sets the picture. With `fill` below 1, bars show the remainder as track and symbols as a silhouette.
class Image : public Widget
{
public:
	static void Describe(ClassInfo<Image> &c);

	Picture *GetPicture() const { return picture; }
	void SetPicture(Picture *value);
	BoxVariant Box() const { return box; }
	void SetBox(BoxVariant value);
	void SetColor(std::optional<Color> value);
	float Fill() const { return fill; }
	void SetFill(float value); // clamped to 0..1
	bool Advance(float seconds) override;

	Vector2 PreferredSize(float width) override;
	int PaintOrder() const override { return box == BoxVariant::None || Theme::IsBar(box) ? 3 : 1; }
	void Paint(PaintContext &context, Vector2 size) override;
	ThemeSurface ChildSurface(ThemeSurface inherited) const override;
	Insets Padding() const override;

private:
	void PaintBar(PaintContext &context, Vector2 size) const;
	float DisplayedFill() const { return isAnimating ? displayedFill : fill; }

	Picture *picture = nullptr;
	Symbol *symbol = nullptr;
	BoxVariant box = BoxVariant::None;
	std::optional<ColorRole> colorRole;
	std::optional<Color> color;
	float fill = 1.0f;
	FillFrom fillFrom = FillFrom::Left;
	float angle = 0.0f;
	float outline = 0.0f; // pixels of dark edge around the symbol, for use over the scene
	bool keepsAspect = true;

	// Bars other than progress bars animate towards their value and leave a brief trail when it drops.
	bool isAnimating = false;
	float displayedFill = 1.0f, trailFill = 0.0f, trailAge = 0.0f, speed = 0.0f;
	Vector2 padding{0.0f, 0.0f};
};

// Draws a picture created at run time: a downloaded image or a camera's render target.
class RawImage : public Widget
{
public:
	static void Describe(ClassInfo<RawImage> &c);

	const std::shared_ptr<Picture> &GetPicture() const { return picture; }
	void SetPicture(std::shared_ptr<Picture> value);

	int PaintOrder() const override { return 3; }
	void Paint(PaintContext &context, Vector2 size) override;

	std::string camera; // the name of a camera's picture

private:
	std::shared_ptr<Picture> picture;
};

}
