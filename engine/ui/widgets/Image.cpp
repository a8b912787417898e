#include "engine/ui/widgets/Image.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/paint/Picture.h"
#include "engine/ui/paint/Symbol.h"

namespace Talvaro
{

void Picture::Describe(ClassInfo<Picture> &c)
{
	c.Base<Asset>();
	c.Field("shape", &Picture::shape);
	c.Field("tilt", &Picture::tilt);
	c.Field("turn", &Picture::turn);
	c.Field("aspect", &Picture::aspect);
	c.Field("file", &Picture::file);
	c.Field("camera", &Picture::camera);
}

void Symbol::Describe(ClassInfo<Symbol> &c)
{
	c.Base<Asset>();
	c.Field("path", &Symbol::path);
	c.Field("lineWidth", &Symbol::lineWidth);
}

void Image::Describe(ClassInfo<Image> &c)
{
	c.Base<Widget>();
	c.MainField("picture", &Image::picture);
	c.Field("symbol", &Image::symbol);
	c.Field("box", &Image::box);
	c.Field("ink", &Image::ink);
	c.Field("color", &Image::color);
	c.Field("fill", &Image::fill);
	c.Field("from", &Image::from);
	c.Field("angle", &Image::angle);
	c.Field("keepsAspect", &Image::keepsAspect);
	c.Field("padding", &Image::padding);
}

void Image::SetPicture(Talvaro::Picture *value)
{
	if (value == picture)
		return;
	picture = value;
	Repaint();
}

void Image::SetSymbol(Talvaro::Symbol *value)
{
	if (value == symbol)
		return;
	symbol = value;
	Repaint();
}

void Image::SetBox(BoxLook value)
{
	if (value == box)
		return;
	box = value;
	Changed();
}

void Image::SetInk(Ink value)
{
	if (value == ink)
		return;
	ink = value;
	Repaint();
}

void Image::SetColor(std::optional<Color> value)
{
	if (value == color)
		return;
	color = value;
	Repaint();
}

void Image::SetFill(float value)
{
	value = std::isfinite(value) ? Clamp01(value) : 0.0f;
	if (value == fill)
		return;
	const float before = ShownFill();
	fill = value;
	isMoving = Theme::IsBar(box) && Rect().WasLaidOut() && App().Get<Ui>().Animate(*this);
	shown = before;
	speed = std::abs(fill - shown) / 0.25f;
	if (fill < shown)
	{
		lost = std::max(lost, shown);
		sinceLoss = 0.0f;
	}
	Repaint();
}

bool Image::Advance(float seconds)
{
	shown = MoveTowards(shown, fill, speed * seconds);
	sinceLoss += seconds;
	if (sinceLoss > 0.4f)
		lost -= seconds * 1.5f;
	if (lost <= shown)
		lost = 0.0f;
	isMoving = shown != fill || lost > 0.0f;
	Repaint();
	return isMoving;
}

void Image::SetAngle(float degrees)
{
	if (degrees == angle)
		return;
	angle = degrees;
	Repaint();
}

Vector2 Image::Wish(float width)
{
	if (Theme::IsBar(box))
		return {0.0f, box == BoxLook::Hp ? 12.0f : box == BoxLook::Experience ? 3.0f : 8.0f};
	if (box == BoxLook::Line)
		return {1.0f, 1.0f};
	if (box == BoxLook::Seam)
		return {0.0f, 2.0f};
	if (box == BoxLook::Slot || box == BoxLook::ChosenSlot)
		return Vector2(Theme::SlotSize);
	if (symbol && !picture && box == BoxLook::None)
		return {18.0f, 18.0f};
	return picture ? Vector2(42.0f) : Vector2(0.0f);
}

Material Image::Surface(Material below) const
{
	switch (box)
	{
	case BoxLook::Window:
	case BoxLook::Belt:
		return Material::Cloth;
	case BoxLook::Card:
	case BoxLook::FreeCard:
		return Material::Paper;
	case BoxLook::Plate:
	case BoxLook::Veil:
		return Material::Plate;
	default:
		return below;
	}
}

Widget::Insets Image::Padding() const
{
	return {padding.x, padding.y, padding.x, padding.y};
}

void Image::PaintBar(Brush &brush, Vector2 size) const
{
	const bool isPaper = brush.material == Material::Paper;
	if (box == BoxLook::Experience)
	{
		const int count = std::max(1, static_cast<int>((size.x + 4.0f) / 13.0f));
		const float step = (size.x + 4.0f) / static_cast<float>(count);
		for (int i = 0; i < count; ++i)
		{
			const float share = std::clamp(ShownFill() * static_cast<float>(count) - static_cast<float>(i), 0.0f, 1.0f);
			const Area stitch{step * static_cast<float>(i), 0.0f, step - 4.0f, size.y};
			brush.Box(stitch, Theme::Flat(Theme::Rgb(0x0F1514, 0.8f), size.y / 2.0f));
			if (share > 0.0f)
				brush.Box({stitch.x, 0.0f, std::max(2.0f, stitch.w * share), size.y},
						  Theme::Flat(Theme::BarColor(box), size.y / 2.0f));
		}
		return;
	}
	brush.Box({0.0f, 0.0f, size.x, size.y}, Theme::Box(box, brush.material));
	const float room = size.x - 2.0f, high = size.y - 2.0f;
	const auto widthOf = [&](float part) { return std::max(std::min(high, room), room * part); };
	const auto part = [&](float width) {
		return Area{from == FillFrom::Right ? 1.0f + room - width : 1.0f, 1.0f, width, high};
	};
	if (isMoving && lost > 0.0f && high > 0.0f)
		brush.Box(part(widthOf(lost)), Theme::Flat(Theme::Rgb(0xF2CDBB), high / 2.0f));
	if (ShownFill() <= 0.0f || high <= 0.0f)
		return;
	BoxStyle bar = Theme::Flat(
		color.value_or(box == BoxLook::Plain && isPaper ? Theme::Rgb(0x8A7656) : Theme::BarColor(box)), high / 2.0f);
	if (box != BoxLook::Plain && high > 4.0f)
		bar.light = Theme::Rgb(0xFFFFFF, 0.3f);
	brush.Box(part(widthOf(ShownFill())), bar);
}

void Image::Paint(Brush &brush, Vector2 size)
{
	const Area whole{0.0f, 0.0f, size.x, size.y};
	if (Theme::IsBar(box))
		return PaintBar(brush, size);

	// The part that is filled.
	Area part = whole;
	if (from == FillFrom::Left || from == FillFrom::Right)
	{
		part.w *= fill;
		part.x = from == FillFrom::Right ? size.x - part.w : 0.0f;
	}
	else
	{
		part.h *= fill;
		part.y = from == FillFrom::Below ? size.y - part.h : 0.0f;
	}
	Painter &painter = brush.painter;
	const Area clip = painter.clip;
	const bool isShaded = symbol && fill < 1.0f;
	const Area square =
		whole.Inset((size.x - std::min(size.x, size.y)) / 2.0f, (size.y - std::min(size.x, size.y)) / 2.0f,
					(size.x - std::min(size.x, size.y)) / 2.0f, (size.y - std::min(size.x, size.y)) / 2.0f);
	if (isShaded)
		brush.Symbol(symbol, square, Theme::Rgb(0x0F1514), 1.5f);
	if (fill < 1.0f)
		painter.clip = clip.Common(brush.ToCanvas(part));
	if (box == BoxLook::Seam)
		brush.Seam(0.0f, 0.0f, std::max(size.x, size.y), Theme::Box(box, brush.material), size.y > size.x);
	else if (box != BoxLook::None)
		brush.Box(whole, Theme::Box(box, brush.material));
	if (box == BoxLook::Chosen)
		brush.Box({4.0f, 10.0f, 3.0f, size.y - 20.0f}, Theme::Flat(Theme::Rgb(0xEFA169), 1.5f));
	if (box == BoxLook::None && color && !picture && !symbol)
		brush.Box(whole, Theme::Flat(*color));
	if (picture)
	{
		Area at = whole;
		const float aspect = picture->aspect.x / std::max(picture->aspect.y, 0.01f);
		if (keepsAspect && size.y > 0.0f && aspect > 0.0f)
		{
			const float width = std::min(size.x, size.y * aspect), height = width / aspect;
			at = {(size.x - width) / 2.0f, (size.y - height) / 2.0f, width, height};
		}
		brush.Draw(*picture, at, color.value_or(Color{}), {0, 0, 1, 1}, angle);
	}
	if (symbol)
		brush.Symbol(symbol, square, color.value_or(brush.Of(ink.value_or(Ink::Text))));
	painter.clip = clip;
}

void RawImage::Describe(ClassInfo<RawImage> &c)
{
	c.Base<Widget>();
	c.Field("camera", &RawImage::camera);
}

void RawImage::SetPicture(std::shared_ptr<Talvaro::Picture> value)
{
	picture = std::move(value);
	Repaint();
}

void RawImage::Paint(Brush &brush, Vector2 size)
{
	if (!picture && !camera.empty())
	{
		picture = std::make_shared<Talvaro::Picture>();
		picture->camera = camera;
	}
	if (picture)
		brush.Draw(*picture, {0.0f, 0.0f, size.x, size.y});
}

}
