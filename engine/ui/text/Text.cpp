#include "engine/ui/text/Text.h"

#include "engine/core/object/Describe.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/widgets/Image.h"

namespace Talvaro
{

void Text::Describe(ClassInfo<Text> &c)
{
	c.Base<Widget>();
	c.MainField("text", &Text::text);
	c.Field("style", &Text::style);
	c.Field("ink", &Text::ink);
	c.Field("color", &Text::color);
	c.Field("align", &Text::align);
	c.Field("lines", &Text::lines);
	c.Field("hasTags", &Text::hasTags);
	c.Operation("SetText", &Text::SetText);
}

void Text::SetText(std::string value)
{
	if (value == text)
		return;
	text = std::move(value);
	layout = nullptr;
	// A number that is as wide as the last one moves nothing else.
	if (measured && measuredFor.width < 1e5f)
	{
		const Vector2 before = measured->Size();
		measured = std::make_unique<TextLayout>(text, measuredFor);
		if (measured->Size() == before)
			return Repaint();
	}
	measured = nullptr;
	Changed();
}

void Text::SetStyle(TextStyle value)
{
	if (style == value)
		return;
	style = value;
	layout = nullptr;
	measured = nullptr;
	Changed();
}

void Text::SetInk(Ink value)
{
	if (ink == value)
		return;
	ink = value;
	Repaint();
}

void Text::SetColor(std::optional<Color> value)
{
	if (color == value)
		return;
	color = value;
	Repaint();
}

void Text::SetAlign(float value)
{
	align = value;
	Repaint();
}

bool Text::FrameOf(Vector2 size, Material material, TextFrame &frame) const
{
	for (Widget *widget : Rect().Widgets())
		if (widget->IsEnabled() && widget->Frame(size, material, frame))
			return true;
	return false;
}

const TextLayout &Text::LayOut(const TextLayout::Options &options)
{
	// One for measuring and one for painting: their widths differ where a row gives a text less than it wants.
	if (measured && measuredFor == options)
		return *measured;
	if (!layout || !(layoutFor == options))
	{
		layout = std::make_unique<TextLayout>(text, options);
		layoutFor = options;
	}
	return *layout;
}

Vector2 Text::Wish(float width)
{
	TextFrame frame;
	const bool isFramed = FrameOf({width, 1e6f}, Material::Cloth, frame);
	if (isFramed && !frame.isContent)
		return {0.0f, 0.0f};
	const int most = lines > 0 ? lines : isFramed ? frame.lines : 0;
	const TextLayout::Options options{style.value_or(frame.style), std::max(width, 0.0f), most, hasTags};
	if (!measured || !(measuredFor == options))
	{
		measured = std::make_unique<TextLayout>(text, options);
		measuredFor = options;
	}
	// A hair more, so that rounding never breaks the line that was measured.
	return {measured->Size().x > 0.0f ? measured->Size().x + 0.05f : 0.0f, measured->Size().y};
}

void Text::Paint(Brush &brush, Vector2 size)
{
	if (text.empty())
		return;
	TextFrame frame;
	frame.area = {0.0f, 0.0f, size.x, size.y};
	frame.color = brush.Of(Ink::Text);
	const bool isFramed = FrameOf(size, brush.material, frame);
	if (const auto *image = isFramed ? nullptr : Rect().Find<Image>(); !isFramed)
		frame.alignDown = image && image->Box() != BoxLook::None ? 0.5f : 0.0f; // inside its own box
	if (ink)
		frame.color = brush.Of(*ink);
	if (color)
		frame.color = *color;
	const TypeFace &face = Theme::Face(style.value_or(frame.style));
	int most = lines > 0 ? lines : isFramed ? frame.lines : 0;
	if (most == 0 && frame.area.h < face.line * 1.5f)
		most = 1;
	const TextLayout &laid = LayOut({style.value_or(frame.style), frame.area.w, most, hasTags});
	isCut = laid.IsCut();
	const float side = align.value_or(frame.align);
	const float y = frame.area.y + std::max(0.0f, frame.area.h - laid.Size().y) * frame.alignDown;
	brush.Text(laid, frame.area.x + frame.area.w * side, y, frame.color, side);
}

}
