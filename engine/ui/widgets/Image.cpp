/*
 * Paints boxes, pictures, symbols and bars, and describes the assets they use. Image's setters
 * skip unchanged values and otherwise ask for a new paint or layout. For bars, SetFill can start
 * an animation that Advance carries on frame by frame, and PaintBar draws its current state
 * through DisplayedFill. Other images are painted in layers by Paint, clipped to the filled
 * region. RawImage shows a shared picture, or makes one from a camera name when first painted.
 */
#include "engine/ui/widgets/Image.h"

#include <algorithm>
#include <cmath>
#include <fstream>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/paint/Picture.h"
#include "engine/ui/paint/Symbol.h"
#include "engine/visual/shapes/Shape.h"

namespace Talvaro
{

void Picture::Describe(ClassInfo<Picture> &c)
{
	c.Base<Asset>();
	c.Fields<&Picture::shape, &Picture::pitch, &Picture::yaw, &Picture::aspect, &Picture::file, &Picture::camera>();
}

void Picture::OnLoaded(const Json &json, Loader &loader)
{
	// Assets load while their peer is being constructed.
	const std::string &folder = Application::Current().content.Files().Folder();
	// The file is only checked if the JSON names one, and the problem is reported at that value so
	// that it points to the right place.
	if (const Json *name = json.Find("file"); name && !std::ifstream(folder + "/" + file))
		loader.ReportProblem(*name, "no such file in the content folder");
}

void Symbol::Describe(ClassInfo<Symbol> &c)
{
	c.Base<Asset>();
	c.Fields<&Symbol::path, &Symbol::lineWidth>();
}

void Image::Describe(ClassInfo<Image> &c)
{
	c.Base<Widget>();
	c.MainField<&Image::picture>();
	c.Fields<&Image::symbol, &Image::box, &Image::colorRole, &Image::color, &Image::fill, &Image::fillFrom,
			 &Image::angle, &Image::outline, &Image::keepsAspect, &Image::padding>();
}

void Image::SetPicture(Picture *value)
{
	if (value == picture)
		return;
	picture = value;
	InvalidatePaint();
}

void Image::SetBox(BoxVariant value)
{
	if (value == box)
		return;
	box = value;
	// The box decides the preferred size and the surface for children, so a repaint alone would
	// not be enough.
	InvalidateLayout();
}

void Image::SetColor(std::optional<Color> value)
{
	if (value == color)
		return;
	color = value;
	InvalidatePaint();
}

void Image::SetFill(float value)
{
	// NaN and infinities become 0, since clamping would let a NaN through to the layout of the
	// bar.
	value = std::isfinite(value) ? Clamp01(value) : 0.0f;
	if (value == fill)
		return;
	// Read before fill and isAnimating change, because DisplayedFill depends on both. An animation
	// that is interrupted thus continues from where the bar is seen.
	const float before = DisplayedFill();
	fill = value;
	// A progress bar must agree with the number beside it, even in the long frames of a load.
	isAnimating =
		Theme::IsBar(box) && box != BoxVariant::Progress && GetRect().WasLaidOut() && App().Get<Ui>().Animate(*this);
	displayedFill = before;
	// Each change takes a quarter of a second whatever its size: from 1.0 to 0.4 the speed is 2.4
	// per second.
	speed = std::abs(fill - displayedFill) / 0.25f;
	if (fill < displayedFill)
	{
		// The trail starts at the highest level still shown, so several quick drops merge into one
		// trail. After a drop from 1.0 to 0.4 it stays for 0.4 seconds, then shrinks by 1.5 per
		// second and is gone about 0.4 seconds later.
		trailFill = std::max(trailFill, displayedFill);
		trailAge = 0.0f;
	}
	InvalidatePaint();
}

bool Image::Advance(float seconds)
{
	displayedFill = MoveTowards(displayedFill, fill, speed * seconds);
	trailAge += seconds;
	if (trailAge > 0.4f)
		trailFill -= seconds * 1.5f;
	if (trailFill <= displayedFill)
		trailFill = 0.0f;
	// The animation lasts until both the bar and its trail have settled; from then on
	// DisplayedFill returns fill itself.
	isAnimating = displayedFill != fill || trailFill > 0.0f;
	InvalidatePaint();
	return isAnimating;
}

Vector2 Image::PreferredSize(float width)
{
	// The order matters: bars, lines, seams and slots keep their own size even with a picture in
	// them, and the symbol size applies only without a picture or box.
	if (Theme::IsBar(box))
		return {0.0f, box == BoxVariant::Hp ? 12.0f : box == BoxVariant::Experience ? 3.0f : 8.0f};
	if (box == BoxVariant::Line)
		return {1.0f, 1.0f};
	if (box == BoxVariant::Seam)
		return {0.0f, 2.0f};
	if (box == BoxVariant::Slot || box == BoxVariant::SelectedSlot)
		return Vector2(Theme::SlotSize);
	if (symbol && !picture && box == BoxVariant::None)
		return {18.0f, 18.0f};
	return picture ? Vector2(42.0f) : Vector2(0.0f);
}

ThemeSurface Image::ChildSurface(ThemeSurface inherited) const
{
	switch (box)
	{
	case BoxVariant::Window:
	case BoxVariant::Hotbar:
		return ThemeSurface::Cloth;
	case BoxVariant::Card:
	case BoxVariant::FloatingCard:
		return ThemeSurface::Paper;
	case BoxVariant::Plate:
	case BoxVariant::Scrim:
		return ThemeSurface::Plate;
	default:
		return inherited;
	}
}

Widget::Insets Image::Padding() const
{
	return {padding.x, padding.y, padding.x, padding.y};
}

void Image::PaintBar(PaintContext &context, Vector2 size) const
{
	const bool isPaper = context.surface == ThemeSurface::Paper;
	if (box == BoxVariant::Experience)
	{
		// Splits the width into stitches about 13 apart with gaps of 4; the added 4 stands for the
		// gap that the last stitch lacks. A width of 200 gives 15 stitches, 13.6 apart and 9.6
		// wide, ending exactly at 200.
		const int count = std::max(1, static_cast<int>((size.x + 4.0f) / 13.0f));
		const float step = (size.x + 4.0f) / static_cast<float>(count);
		for (int i = 0; i < count; ++i)
		{
			// The share of this one stitch: with 10 stitches and a fill of 0.25, two are full, the
			// third is half full and the rest are empty.
			const float fraction =
				std::clamp(DisplayedFill() * static_cast<float>(count) - static_cast<float>(i), 0.0f, 1.0f);
			const UiRect stitch{step * static_cast<float>(i), 0.0f, step - 4.0f, size.y};
			context.DrawBox(stitch, Theme::Flat(Theme::Rgb(0x0F1514, 0.8f), size.y / 2.0f));
			if (fraction > 0.0f)
				context.DrawBox({stitch.x, 0.0f, std::max(2.0f, stitch.w * fraction), size.y},
								Theme::Flat(Theme::BarColor(box), size.y / 2.0f));
		}
		return;
	}
	context.DrawBox({0.0f, 0.0f, size.x, size.y}, Theme::Box(box, context.surface));
	const float innerWidth = size.x - 2.0f, innerHeight = size.y - 2.0f;
	// A part is never narrower than the bar is high, so its round ends keep their shape. With an
	// inner size of 100 by 10, a fill of 0.03 is drawn 10 wide, not 3.
	const auto widthOf = [&](float part) { return std::max(std::min(innerHeight, innerWidth), innerWidth * part); };
	const auto part = [&](float width) {
		return UiRect{fillFrom == FillFrom::Right ? 1.0f + innerWidth - width : 1.0f, 1.0f, width, innerHeight};
	};
	// The trail goes under the bar, so only the part that was lost shows.
	if (isAnimating && trailFill > 0.0f && innerHeight > 0.0f)
		context.DrawBox(part(widthOf(trailFill)), Theme::Flat(Theme::Rgb(0xF2CDBB), innerHeight / 2.0f));
	if (DisplayedFill() <= 0.0f || innerHeight <= 0.0f)
		return;
	BoxStyle bar =
		Theme::Flat(color.value_or(box == BoxVariant::Plain && isPaper ? Theme::Rgb(0x8A7656) : Theme::BarColor(box)),
					innerHeight / 2.0f);
	if (box != BoxVariant::Plain && innerHeight > 4.0f)
		bar.light = Theme::Rgb(0xFFFFFF, 0.3f);
	context.DrawBox(part(widthOf(DisplayedFill())), bar);
}

void Image::Paint(PaintContext &context, Vector2 size)
{
	const UiRect whole{0.0f, 0.0f, size.x, size.y};
	if (Theme::IsBar(box))
		return PaintBar(context, size);

	// The filled region.
	UiRect part = whole;
	if (fillFrom == FillFrom::Left || fillFrom == FillFrom::Right)
	{
		part.w *= fill;
		part.x = fillFrom == FillFrom::Right ? size.x - part.w : 0.0f;
	}
	else
	{
		part.h *= fill;
		part.y = fillFrom == FillFrom::Bottom ? size.y - part.h : 0.0f;
	}
	Painter &painter = context.painter;
	// The painter is shared, so its clip is kept here and put back at the end.
	const UiRect clip = painter.clip;
	const bool isShaded = symbol && fill < 1.0f;
	// The largest centred square, so that symbols are not stretched: 60 by 40 gives 40 by 40 at x
	// 10.
	const UiRect square =
		whole.Inset((size.x - std::min(size.x, size.y)) / 2.0f, (size.y - std::min(size.x, size.y)) / 2.0f,
					(size.x - std::min(size.x, size.y)) / 2.0f, (size.y - std::min(size.x, size.y)) / 2.0f);
	// The silhouette is drawn before the clip is narrowed, so it also shows in the unfilled part.
	if (isShaded)
		context.DrawSymbol(symbol, square, Theme::Rgb(0x0F1514), 1.5f);
	if (fill < 1.0f)
		painter.clip = clip.Intersection(context.ToLayer(part));
	if (box == BoxVariant::Seam)
		context.DrawSeam(0.0f, 0.0f, std::max(size.x, size.y), Theme::Box(box, context.surface), size.y > size.x);
	else if (box != BoxVariant::None)
		context.DrawBox(whole, Theme::Box(box, context.surface));
	if (box == BoxVariant::Selected)
		context.DrawBox({4.0f, 10.0f, 3.0f, size.y - 20.0f}, Theme::Flat(Theme::Rgb(0xEFA169), 1.5f));
	if (box == BoxVariant::None && color && !picture && !symbol)
		context.DrawBox(whole, Theme::Flat(*color));
	if (picture)
	{
		UiRect at = whole;
		const float aspect = picture->aspect.x / std::max(picture->aspect.y, 0.01f);
		if (keepsAspect && size.y > 0.0f && aspect > 0.0f)
		{
			// Fits the picture inside and centres it: an aspect of 2 in 60 by 60 gives 60 by 30 at
			// y 15.
			const float width = std::min(size.x, size.y * aspect), height = width / aspect;
			at = {(size.x - width) / 2.0f, (size.y - height) / 2.0f, width, height};
		}
		context.DrawPicture(*picture, at, color.value_or(Color{}), {0, 0, 1, 1}, angle);
	}
	if (symbol)
		context.DrawSymbol(symbol, square, color.value_or(context.ColorOf(colorRole.value_or(ColorRole::Text))),
						   outline);
	painter.clip = clip;
}

void RawImage::Describe(ClassInfo<RawImage> &c)
{
	c.Base<Widget>();
	c.Fields<&RawImage::camera>();
}

void RawImage::SetPicture(std::shared_ptr<Picture> value)
{
	picture = std::move(value);
	InvalidatePaint();
}

void RawImage::Paint(PaintContext &context, Vector2 size)
{
	// A picture that is already set takes precedence over the camera name. Once made, the picture
	// is kept for later paints.
	if (!picture && !camera.empty())
	{
		picture = std::make_shared<Picture>();
		picture->camera = camera;
	}
	if (picture)
		context.DrawPicture(*picture, {0.0f, 0.0f, size.x, size.y});
}

}
