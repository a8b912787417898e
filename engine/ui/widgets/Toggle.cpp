/*
 * Holds an on/off state, shows or hides the pages tied to it, and keeps the toggles of a group
 * exclusive. User input arrives in Press, which applies the group's allowsNone rule and calls
 * SetOn. SetOn turns the other members off and raises the events, while SetSilently only stores
 * the state and updates pages and paint.
 */
#include "engine/ui/widgets/Toggle.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Ui.h"

namespace Talvaro
{

void Toggle::Describe(ClassInfo<Toggle> &c)
{
	c.Base<Control>();
	c.MainField<&Toggle::isOn>();
	c.Fields<&Toggle::variant, &Toggle::pages, &Toggle::group, &Toggle::onValueChanged>();
	c.Methods<&Toggle::SetOn>();
}

void Toggle::OnCreate()
{
	// Brings the pages in line with the initial state, since no SetOn call need ever follow.
	ShowPages();
}

void Toggle::ShowPages()
{
	for (const Ref<SceneObject> &page : pages)
		if (page)
			page->SetActive(isOn);
}

void Toggle::SetSilently(bool value)
{
	isOn = value;
	ShowPages();
	InvalidatePaint();
}

void Toggle::SetOn(bool value)
{
	if (value == isOn)
		return;
	const ToggleGroup *owner = group ? group.Get() : GetInParents<ToggleGroup>();
	// This toggle changes before the others, so their listeners already see the new state. With A
	// on, turning B on shows B's pages, turns A off, raises A's event with false and then B's with
	// true.
	SetSilently(value);
	if (value && owner)
		for (Toggle *other : owner->Toggles())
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
	const ToggleGroup *owner = group ? group.Get() : GetInParents<ToggleGroup>();
	// The active toggle of a group stays on unless the group allows none. SetOn itself doesn't
	// check this, so code can still turn the last one off.
	if (!isOn || !owner || owner->allowsNone)
		SetOn(!isOn);
}

void Toggle::OnPointerClick(const PointerEvent &event)
{
	if (event.button == Key::MouseLeft)
		Press();
}

Widget::Insets Toggle::Padding() const
{
	// The switch track is 44 wide, and 8 more pixels separate it from the label. GetLabelFrame
	// must start at the same 52.
	return IsSwitch() ? Insets{52.0f, 1.0f, 0.0f, 1.0f} : PaddingOf(variant);
}

Vector2 Toggle::MinSize() const
{
	if (!IsSwitch())
		return MinSizeOf(variant);
	return App().settings.isMobile ? Vector2(Theme::TouchHeight) : Vector2(44.0f, 24.0f);
}

bool Toggle::GetLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame) const
{
	if (!IsSwitch())
		return ButtonLabelFrame(size, surface, frame, variant, isOn);
	frame.area = {52.0f, 0.0f, size.x - 52.0f, size.y};
	frame.color = Theme::ColorOf(IsUsable() ? ColorRole::Text : ColorRole::Disabled, surface);
	return true;
}

void Toggle::Paint(PaintContext &context, Vector2 size)
{
	if (!IsSwitch())
		return PaintButton(context, size, variant, isOn);
	const bool isPaper = context.surface == ThemeSurface::Paper, isDisabled = !IsUsable();
	const UiRect track{0.0f, (size.y - 24.0f) / 2.0f, 44.0f, 24.0f};
	BoxStyle fill = Theme::Flat(Theme::Rgb(isPaper ? 0xCDB98F : 0x0F1514), 12.0f);
	if (isOn && !isDisabled)
		fill = Theme::Button(ButtonVariant::Primary, IsHovered() ? Theme::State::Hover : Theme::State::Normal,
							 context.surface);
	// Set after the fill is chosen, so that the flat and the button style get the same pill shape
	// and no shadow.
	fill.radii.fill(12.0f);
	fill.shadow = 0.0f;
	fill.edge = Theme::Rgb(isPaper ? 0xB79F78 : isOn && !isDisabled ? 0x7A3D18 : 0x121817);
	context.DrawBox(track, fill);
	BoxStyle knob = Theme::Flat(Theme::Rgb(isDisabled ? 0x9BA195
										   : isOn     ? 0xFBF6EA
										   : isPaper  ? 0xFBF6EA
													  : 0xBDBBA8),
								9.0f);
	knob.shadow = 0.27f;
	knob.shadowOffset = 1.0f;
	knob.shadowBlur = 2.0f;
	// Leaves 3 pixels at either end of the track: 23 + 18 = 41 = 44 - 3.
	context.DrawBox({isOn ? 23.0f : 3.0f, track.y + 3.0f, 18.0f, 18.0f}, knob);
}

// --- ToggleGroup

void ToggleGroup::Describe(ClassInfo<ToggleGroup> &c)
{
	c.Base<Widget>();
	c.Fields<&ToggleGroup::allowsNone>();
}

std::vector<Toggle *> ToggleGroup::Toggles() const
{
	std::vector<Toggle *> members;
	// Applies the same ownership rule as SetOn and Press. A toggle in a nested group, or one that
	// names another group, is left out.
	for (Toggle *toggle : Self().GetAllInChildren<Toggle>(true))
		if ((toggle->group ? toggle->group.Get() : toggle->GetInParents<ToggleGroup>()) == this)
			members.push_back(toggle);
	return members;
}
}
