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
	c.MainField("value", &Slider::value);
	c.Field("least", &Slider::least);
	c.Field("most", &Slider::most);
	c.Field("isWhole", &Slider::isWhole);
	c.Event("onValueChanged", &Slider::onValueChanged);
	c.Operation("SetValue", &Slider::SetValue);
}

float Slider::Fit(float wanted) const
{
	if (!std::isfinite(wanted))
		return value;
	if (isWhole)
		wanted = std::round(wanted);
	return std::max(least, std::min(wanted, most));
}

void Slider::SetSilently(float wanted)
{
	value = Fit(wanted);
	Repaint();
}

void Slider::SetValue(float wanted)
{
	wanted = Fit(wanted);
	if (wanted == value)
		return;
	SetSilently(wanted);
	onValueChanged(value);
}

void Slider::SetRange(float newLeast, float newMost)
{
	least = newLeast;
	most = newMost;
	SetValue(value);
	Repaint();
}

void Slider::Follow(const PointerEvent &event)
{
	const Area &area = Rect().OnScreen();
	if (!IsUsable() || event.button != Key::MouseLeft || area.w <= 22.0f)
		return;
	SetValue(least + (most - least) * Clamp01((event.position.x - area.x - 11.0f) / (area.w - 22.0f)));
}

void Slider::OnPointerDown(const PointerEvent &event)
{
	Control::OnPointerDown(event);
	Follow(event);
}

void Slider::OnDrag(const PointerEvent &event)
{
	Follow(event);
}

bool Slider::TakeKey(Key key)
{
	const float step = isWhole ? 1.0f : (most - least) / 20.0f;
	if (key != Key::Left && key != Key::Right)
		return false;
	SetValue(value + (key == Key::Right ? step : -step));
	return true;
}

Vector2 Slider::LeastSize() const
{
	return {80.0f, App().settings.isMobile ? Theme::TouchHeight : 24.0f};
}

void Slider::Paint(Brush &brush, Vector2 size)
{
	const float part = most > least ? (value - least) / (most - least) : 0.0f, middle = size.y / 2.0f;
	const float x = 11.0f + (size.x - 22.0f) * part;
	const bool isOff = !IsUsable();
	brush.Box({0.0f, middle - 4.0f, size.x, 8.0f}, Theme::Box(BoxLook::Plain, brush.material));
	if (!isOff)
		brush.Box({1.0f, middle - 3.0f, x, 6.0f}, Theme::Flat(Theme::BarColor(BoxLook::Work), 3.0f));
	BoxStyle knob =
		Theme::Button(ButtonLook::Raised, IsHovered() ? Theme::State::Hover : Theme::State::Ready, Material::Paper);
	if (isOff)
		knob.top = knob.bottom = Theme::Rgb(0x9BA195);
	knob.radii.fill(11.0f);
	brush.Box({x - 11.0f, middle - 11.0f, 22.0f, 22.0f}, knob);
}

}
