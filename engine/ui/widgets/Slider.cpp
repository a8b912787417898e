/*
 * Keeps a number within a range and draws it as a knob on a track. Pointer and arrow keys go
 * through SetValue, which clamps, stores and raises onValueChanged only on a real change.
 * SetFromPointer and Paint share the same 11 pixel inset, so the knob lands under the pointer.
 */
#include "engine/ui/widgets/Slider.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/LayoutRect.h"

namespace Talvaro
{

void Slider::Describe(ClassInfo<Slider> &c)
{
	c.Base<Control>();
	c.MainField<&Slider::value>();
	c.Fields<&Slider::minValue, &Slider::maxValue, &Slider::isInteger, &Slider::onValueChanged>();
	c.Methods<&Slider::SetValue>();
}

float Slider::ClampValue(float requested) const
{
	// NaN or infinity keeps the current value. Below, the bounds are applied after rounding, so a
	// fractional bound can still give a fractional result.
	if (!std::isfinite(requested))
		return value;
	if (isInteger)
		requested = std::round(requested);
	return std::max(minValue, std::min(requested, maxValue));
}

void Slider::SetSilently(float requested)
{
	value = ClampValue(requested);
	InvalidatePaint();
}

void Slider::SetValue(float requested)
{
	requested = ClampValue(requested);
	if (requested == value)
		return;
	SetSilently(requested);
	onValueChanged(value);
}

void Slider::SetRange(float newMin, float newMax)
{
	minValue = newMin;
	maxValue = newMax;
	SetValue(value);
	// Needed even if the value stays: 5 sits at half of 0 to 10 but at a quarter of 0 to 20.
	InvalidatePaint();
}

void Slider::SetFromPointer(const PointerEvent &event)
{
	const UiRect &area = GetRect().ScreenRect();
	if (!IsUsable() || event.button != Key::MouseLeft || area.w <= 22.0f)
		return;
	// The knob's centre travels from 11 to w - 11. In an area at x 100 with width 222, a pointer
	// at 161 gives (161 - 100 - 11) / 200 = 0.25 of the range. The width check above keeps the
	// divisor positive.
	SetValue(minValue + (maxValue - minValue) * Clamp01((event.position.x - area.x - 11.0f) / (area.w - 22.0f)));
}

void Slider::OnPointerDown(const PointerEvent &event)
{
	Control::OnPointerDown(event);
	SetFromPointer(event);
}

void Slider::OnDrag(const PointerEvent &event)
{
	SetFromPointer(event);
}

bool Slider::HandleKey(Key key)
{
	const float step = isInteger ? 1.0f : (maxValue - minValue) / 20.0f;
	if (key != Key::Left && key != Key::Right)
		return false;
	SetValue(value + (key == Key::Right ? step : -step));
	// Also true when the value was already at its end and nothing changed.
	return true;
}

Vector2 Slider::MinSize() const
{
	return {80.0f, App().settings.isMobile ? Theme::TouchHeight : 24.0f};
}

void Slider::Paint(PaintContext &context, Vector2 size)
{
	// An empty range puts the knob at the left end instead of dividing by zero.
	const float fraction = maxValue > minValue ? (value - minValue) / (maxValue - minValue) : 0.0f,
				centerY = size.y / 2.0f;
	const float x = 11.0f + (size.x - 22.0f) * fraction;
	const bool isDisabled = !IsUsable();
	context.DrawBox({0.0f, centerY - 4.0f, size.x, 8.0f}, Theme::Box(BoxVariant::Plain, context.surface));
	if (!isDisabled)
		context.DrawBox({1.0f, centerY - 3.0f, x, 6.0f}, Theme::Flat(Theme::BarColor(BoxVariant::Progress), 3.0f));
	BoxStyle knob = Theme::Button(ButtonVariant::Raised, IsHovered() ? Theme::State::Hover : Theme::State::Normal,
								  ThemeSurface::Paper);
	if (isDisabled)
		knob.top = knob.bottom = Theme::Rgb(0x9BA195);
	knob.radii.fill(11.0f);
	context.DrawBox({x - 11.0f, centerY - 11.0f, 22.0f, 22.0f}, knob);
}

}
