#include "engine/ui/widgets/Toggle.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Ui.h"

namespace Talvaro
{

void Toggle::Describe(ClassInfo<Toggle> &c)
{
	c.Base<Control>();
	c.MainField("isOn", &Toggle::isOn);
	c.Field("look", &Toggle::look);
	c.Field("shows", &Toggle::shows);
	c.Field("group", &Toggle::group);
	c.Event("onValueChanged", &Toggle::onValueChanged);
	c.Operation("SetOn", &Toggle::SetOn);
}

void Toggle::OnCreate()
{
	ShowPages();
}

void Toggle::ShowPages()
{
	for (const Ref<SceneObject> &page : shows)
		if (page)
			page->SetActive(isOn);
}

void Toggle::SetSilently(bool value)
{
	isOn = value;
	ShowPages();
	Repaint();
}

void Toggle::SetOn(bool value)
{
	if (value == isOn)
		return;
	const ToggleGroup *all = group ? group.Get() : GetInParents<ToggleGroup>();
	SetSilently(value);
	if (value && all)
		for (Toggle *other : all->Toggles())
			if (other != this && other->isOn)
			{
				other->SetSilently(false);
				other->onValueChanged(false);
			}
	onValueChanged(isOn);
}

void Toggle::Press()
{
	if (!IsUsable())
		return;
	App().Get<Ui>().PlaySound("Button");
	const ToggleGroup *all = group ? group.Get() : GetInParents<ToggleGroup>();
	if (!isOn || !all || all->canBeOff)
		SetOn(!isOn);
}

void Toggle::OnPointerClick(const PointerEvent &event)
{
	if (event.button == Key::MouseLeft)
		Press();
}

Widget::Insets Toggle::Padding() const
{
	return IsSwitch() ? Insets{52.0f, 1.0f, 0.0f, 1.0f} : PaddingOf(look);
}

Vector2 Toggle::LeastSize() const
{
	return IsSwitch() ? Vector2(44.0f, App().settings.isMobile ? Theme::TouchHeight : 24.0f) : LeastOf(look);
}

bool Toggle::Frame(Vector2 size, Material material, TextFrame &frame) const
{
	if (!IsSwitch())
		return FrameLabel(size, material, frame, look, isOn);
	frame.area = {52.0f, 0.0f, size.x - 52.0f, size.y};
	frame.color = Theme::Of(IsUsable() ? Ink::Text : Ink::Off, material);
	return true;
}

void Toggle::Paint(Brush &brush, Vector2 size)
{
	if (!IsSwitch())
		return PaintButton(brush, size, look, isOn);
	const bool isPaper = brush.material == Material::Paper, isOff = !IsUsable();
	const Area track{0.0f, (size.y - 24.0f) / 2.0f, 44.0f, 24.0f};
	BoxStyle fill = Theme::Flat(Theme::Rgb(isPaper ? 0xCDB98F : 0x0F1514), 12.0f);
	if (isOn && !isOff)
		fill =
			Theme::Button(ButtonLook::Primary, IsHovered() ? Theme::State::Hover : Theme::State::Ready, brush.material);
	fill.radii.fill(12.0f);
	fill.shadow = 0.0f;
	fill.edge = Theme::Rgb(isPaper ? 0xB79F78 : isOn && !isOff ? 0x7A3D18 : 0x121817);
	brush.Box(track, fill);
	BoxStyle knob = Theme::Flat(Theme::Rgb(isOff ? 0x9BA195 : isOn ? 0xFBF6EA : isPaper ? 0xFBF6EA : 0xBDBBA8), 9.0f);
	knob.shadow = 0.27f;
	knob.shadowDrop = 1.0f;
	knob.shadowBlur = 2.0f;
	brush.Box({isOn ? 23.0f : 3.0f, track.y + 3.0f, 18.0f, 18.0f}, knob);
}

// --- ToggleGroup

void ToggleGroup::Describe(ClassInfo<ToggleGroup> &c)
{
	c.Base<Widget>();
	c.Field("canBeOff", &ToggleGroup::canBeOff);
}

std::vector<Toggle *> ToggleGroup::Toggles() const
{
	std::vector<Toggle *> mine;
	for (Toggle *toggle : Self().GetAllInChildren<Toggle>(true))
		if ((toggle->group ? toggle->group.Get() : toggle->GetInParents<ToggleGroup>()) == this)
			mine.push_back(toggle);
	return mine;
}

Toggle *ToggleGroup::FirstOn() const
{
	for (Toggle *toggle : Toggles())
		if (toggle->IsOn())
			return toggle;
	return nullptr;
}

void ToggleGroup::SetAllOff()
{
	for (Toggle *toggle : Toggles())
		toggle->SetOn(false);
}

}
