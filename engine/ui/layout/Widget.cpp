/*
 * Translates drawing in a widget's local units into layer coordinates for the painter, and passes
 * a widget's changes on to the LayoutRect of its object. Callers give unscaled positions and
 * sizes, and each drawing call applies `origin` and `scale` on the way through. Widgets only mark
 * their rect dirty here and compute no layout themselves.
 */
#include "engine/ui/layout/Widget.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/paint/Symbol.h"
#include "engine/ui/text/TextLayout.h"

namespace Talvaro
{

// Disjoint ranges would give a negative size, so it is clamped: 0 to 10 against 20 to 30 leaves x
// = 20 and w = 0.
UiRect UiRect::Intersection(const UiRect &other) const
{
	const float left = std::max(x, other.x), top = std::max(y, other.y);
	return {left, top, std::max(0.0f, std::min(Right(), other.Right()) - left),
			std::max(0.0f, std::min(Bottom(), other.Bottom()) - top)};
}

Color PaintContext::ColorOf(ColorRole colorRole) const
{
	return isHighlighted && colorRole == ColorRole::Secondary && surface == ThemeSurface::Cloth
			   ? Theme::ColorOf(colorRole, ThemeSurface::Plate)
			   : Theme::ColorOf(colorRole, surface);
}

void PaintContext::DrawBox(const UiRect &area, const BoxStyle &style)
{
	if (area.w <= 0.0f || area.h <= 0.0f)
		return;
	// The bounds leave out opaque and faint boxes: a Hotbar at 0.88 is collected, a Scrim at 0.55
	// is not.
	if (panels && style.top.a > 0.8f && style.top.a < 1.0f)
	{
		const UiRect box = ToLayer(area);
		// Contains excludes the right and bottom edges, so the far corner is tested one unit
		// inside. A box with a panel's exact bounds then counts as covered.
		const auto contains = [&](const UiRect &panel)
		{ return panel.Contains({box.x, box.y}) && panel.Contains({box.Right() - 1.0f, box.Bottom() - 1.0f}); };
		if (std::ranges::none_of(*panels, contains))
			panels->push_back(box);
	}
	if (scale == 1.0f)
		return painter.DrawBox(ToLayer(area), style);
	// The caller's style may be a shared theme entry, so a copy is scaled. `shadow` is an opacity
	// and stays as it is.
	BoxStyle scaled = style;
	for (float &radius : scaled.radii)
		radius *= scale;
	scaled.border *= scale;
	scaled.notch *= scale;
	scaled.shadowOffset *= scale;
	scaled.shadowBlur *= scale;
	painter.DrawBox(ToLayer(area), scaled);
}

void PaintContext::DrawSymbol(const Symbol *symbol, const UiRect &area, Color color, float outline)
{
	if (symbol)
		painter.DrawSymbol(*symbol, ToLayer(area), color, outline * scale);
}

void PaintContext::DrawSymbol(const char *name, const UiRect &area, Color color, float outline)
{
	DrawSymbol(ui.FindSymbol(name), area, color, outline);
}

void PaintContext::DrawPicture(const Picture &picture, const UiRect &area, Color tint, const UiRect &uv, float degrees)
{
	if (area.w > 0.0f && area.h > 0.0f)
		painter.DrawPicture(picture, ToLayer(area), tint, uv, degrees);
}

void PaintContext::DrawText(const TextLayout &text, float x, float y, Color color, float align, float lineHeight)
{
	text.Paint(painter, origin.x + x * scale, origin.y + y * scale, scale, color, surface, align, lineHeight);
}

void PaintContext::DrawSeam(float x, float y, float width, const BoxStyle &style, bool isVertical)
{
	constexpr float length = 8.0f, gap = 5.0f;
	// A width of 100 gives 105 / 13, rounded to 8 dashes. With a step of 92 / 7 the last one
	// starts at 92 and ends at 100.
	const int count = static_cast<int>(std::round((width + gap) / (length + gap)));
	const float step = count > 1 ? (width - length) / static_cast<float>(count - 1) : 0.0f;
	for (int i = 0; i < count; ++i)
		if (const float along = step * static_cast<float>(i); isVertical)
			DrawBox({x, y + along, 2.0f, length}, style);
		else
			DrawBox({x + along, y, length, 2.0f}, style);
}

void Widget::Describe(ClassInfo<Widget> &c)
{
	c.Base<Component>();
	c.Fields<&Widget::isHitTarget>();
}

void Widget::InvalidateLayout()
{
	if (rect)
		rect->Invalidate(LayoutRect::LayoutDirty | LayoutRect::PaintDirty);
}

void Widget::InvalidatePaint()
{
	if (rect)
		rect->Invalidate(LayoutRect::PaintDirty);
}

LayoutRect &Widget::GetRect() const
{
	return rect ? *rect : Self().GetOrAdd<LayoutRect>();
}

void Widget::OnEnable()
{
	InvalidateLayout();
}
void Widget::OnDisable()
{
	InvalidateLayout();
}

}
