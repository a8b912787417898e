/*
 * Shows a string as a widget, with TextLayout doing the line breaking. Measuring and painting each
 * look for another widget on the same object that supplies a label frame, then let the label's own
 * settings override the frame's style, colour, alignment and line limit. Layouts are kept between
 * calls and reused while their options match. A new colour only needs a repaint, while new text
 * discards the old layouts and may change the size.
 */
#include "engine/ui/text/Text.h"

#include "engine/core/object/Describe.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/widgets/Image.h"

namespace Talvaro
{

void Text::Describe(ClassInfo<Text> &c)
{
	c.Base<Widget>();
	c.MainField<&Text::text>();
	c.Fields<&Text::style, &Text::colorRole, &Text::color, &Text::align, &Text::maxLines, &Text::hasTags>();
	c.Methods<&Text::SetText>();
}

void Text::SetText(std::string value)
{
	if (value == text)
		return;
	text = std::move(value);
	// LayOut compares options, not text, so a layout kept here would go on showing the old string.
	layout = nullptr;
	// If the size is unchanged, as is common for counters, a repaint suffices.
	if (measured && measuredOptions.width < 1e5f)
	{
		const Vector2 before = measured->Size();
		// Replaced rather than dropped, so that the next measurement or paint with the same
		// options can reuse it.
		measured = std::make_unique<TextLayout>(text, measuredOptions);
		if (measured->Size() == before)
			return InvalidatePaint();
	}
	measured = nullptr;
	InvalidateLayout();
}

void Text::SetColorRole(ColorRole value)
{
	if (colorRole == value)
		return;
	colorRole = value;
	InvalidatePaint();
}

void Text::SetColor(std::optional<Color> value)
{
	if (color == value)
		return;
	color = value;
	InvalidatePaint();
}

bool Text::FindLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame) const
{
	// The first enabled widget that supplies a frame decides; later ones are not asked.
	for (Widget *widget : GetRect().Widgets())
		if (widget->IsEnabled() && widget->GetLabelFrame(size, surface, frame))
			return true;
	return false;
}

const TextLayout &Text::LayOut(const TextLayout::Options &options)
{
	// Separate layouts are cached for measuring and painting: a row may assign less than the preferred width.
	if (measured && measuredOptions == options)
		return *measured;
	if (!layout || !(layoutOptions == options))
	{
		layout = std::make_unique<TextLayout>(text, options);
		layoutOptions = options;
	}
	return *layout;
}

Vector2 Text::PreferredSize(float width)
{
	LabelFrame frame;
	const bool isFramed = FindLabelFrame({width, 1e6f}, ThemeSurface::Cloth, frame);
	if (isFramed && !frame.affectsSize)
		return {0.0f, 0.0f};
	const int lineLimit = maxLines > 0 ? maxLines : isFramed ? frame.maxLines : 0;
	const TextLayout::Options options{style.value_or(frame.style), std::max(width, 0.0f), lineLimit, hasTags};
	if (!measured || !(measuredOptions == options))
	{
		measured = std::make_unique<TextLayout>(text, options);
		measuredOptions = options;
	}
	// The epsilon keeps rounding errors from wrapping the measured line.
	return {measured->Size().x > 0.0f ? measured->Size().x + 0.05f : 0.0f, measured->Size().y};
}

void Text::Paint(PaintContext &context, Vector2 size)
{
	if (text.empty())
		return;
	LabelFrame frame;
	frame.area = {0.0f, 0.0f, size.x, size.y};
	// Later sources win: theme text colour, the frame's colour, colorRole, then color.
	frame.color = context.ColorOf(ColorRole::Text);
	const bool isFramed = FindLabelFrame(size, context.surface, frame);
	if (const auto *image = isFramed ? nullptr : GetRect().Find<Image>(); !isFramed)
		frame.verticalAlign = image && image->Box() != BoxVariant::None ? 0.5f : 0.0f; // centred in its box
	if (colorRole)
		frame.color = context.ColorOf(*colorRole);
	if (color)
		frame.color = *color;
	const TextMetrics &metrics = Theme::Metrics(style.value_or(frame.style));
	int lineLimit = maxLines > 0 ? maxLines : isFramed ? frame.maxLines : 0;
	// With 22 pixel lines, an area lower than 33 has no room for a second line, so the text ends
	// in an ellipsis instead of wrapping out of the area.
	if (lineLimit == 0 && frame.area.h < metrics.line * 1.5f)
		lineLimit = 1;
	const TextLayout &textLayout = LayOut({style.value_or(frame.style), frame.area.w, lineLimit, hasTags});
	isTruncated = textLayout.IsTruncated();
	const float alignment = align.value_or(frame.align);
	// Text taller than its area starts at the top and overflows downwards.
	const float y = frame.area.y + std::max(0.0f, frame.area.h - textLayout.Size().y) * frame.verticalAlign;
	// The x passed is the anchor for the alignment: an area from 10 with width 100, centred, gives
	// 60.
	context.DrawText(textLayout, frame.area.x + frame.area.w * alignment, y, frame.color, alignment);
}

}
