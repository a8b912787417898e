#include "engine/ui/widgets/Control.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/paint/Symbol.h"

namespace Talvaro
{

void Control::Describe(ClassInfo<Control> &c)
{
	c.Base<Widget>();
	c.Field("isInteractable", &Control::isInteractable);
	c.Field("symbol", &Control::symbol);
	c.Field("pose", &Control::pose);
}

void Control::SetInteractable(bool value)
{
	if (value == isInteractable)
		return;
	isInteractable = value;
	if (!value)
		isPressed = false;
	Repaint();
}

bool Control::IsUsable() const
{
	if (!isInteractable || !IsRunning())
		return false;
	for (const SceneObject *object = &Self(); object; object = object->Parent())
		if (const auto *group = object->Get<CanvasGroup>(); group && group->IsEnabled() && !group->IsInteractable())
			return false;
	return true;
}

bool Control::ShowsRing() const
{
	return App().Get<Ui>().ShowsFocus() && IsSelected();
}
bool Control::IsSelected() const
{
	return App().Get<Ui>().Selected() == &Self();
}

void Control::OnPointerDown(const PointerEvent &event)
{
	if (event.button != Key::MouseLeft)
		return;
	isPressed = true;
	Repaint();
}

void Control::OnPointerUp(const PointerEvent &event)
{
	if (event.button != Key::MouseLeft)
		return;
	isPressed = false;
	Repaint();
}

void Control::OnPointerEnter(const PointerEvent &event)
{
	isHovered = true;
	if (!App().Get<Ui>().Animate(*this))
		warmth = 1.0f;
	Repaint();
}

void Control::OnPointerExit(const PointerEvent &event)
{
	isHovered = false;
	if (!App().Get<Ui>().Animate(*this))
		warmth = 0.0f;
	Repaint();
}

bool Control::Advance(float seconds)
{
	const float wanted = isHovered ? 1.0f : 0.0f;
	warmth = MoveTowards(warmth, wanted, seconds / 0.08f);
	Repaint();
	return warmth != wanted;
}

void Control::OnDisable()
{
	isHovered = isPressed = false;
	warmth = 0.0f;
	Widget::OnDisable();
}

Theme::State Control::State() const
{
	if (pose)
		return *pose;
	if (!IsUsable())
		return Theme::State::Off;
	if (isPressed && isHovered)
		return Theme::State::Pressed;
	return isHovered || isPressed ? Theme::State::Hover : Theme::State::Ready;
}

Widget::Insets Control::PaddingOf(ButtonLook look) const
{
	const auto *label = Self().Get<Text>();
	const bool hasLabel = label && !label->GetText().empty();
	if (symbol && !hasLabel && look != ButtonLook::Entry)
		return {};
	const float room = symbol ? 26.0f : 0.0f;
	switch (look)
	{
	case ButtonLook::Raised:
	case ButtonLook::Primary:
	case ButtonLook::Quiet:
		return {16.0f + room, 0.0f, 16.0f, 0.0f};
	case ButtonLook::Tab:
		return {14.0f + room, 0.0f, 14.0f, 0.0f};
	case ButtonLook::Menu:
		return {20.0f + room, 0.0f, 20.0f, 0.0f};
	case ButtonLook::Entry:
		return {12.0f + room, 8.0f, 12.0f, 8.0f};
	default:
		return {};
	}
}

Vector2 Control::LeastOf(ButtonLook look) const
{
	const float touch = App().settings.isMobile ? Theme::TouchHeight : Theme::ControlHeight;
	switch (look)
	{
	case ButtonLook::Entry:
		return {0.0f, App().settings.isMobile ? 48.0f : Theme::EntryHeight};
	case ButtonLook::Menu:
		return {0.0f, 48.0f};
	case ButtonLook::Slot:
		return Vector2(Theme::SlotSize);
	case ButtonLook::Round:
		return {44.0f, 44.0f};
	case ButtonLook::Bare:
		return {0.0f, 0.0f};
	default:
		return {touch, touch};
	}
}

void Control::PaintButton(Brush &brush, Vector2 size, ButtonLook look, bool isChosen) const
{
	const Theme::State state = State();
	BoxStyle fill = Theme::Button(look, state, brush.material);
	if (!pose && (state == Theme::State::Ready || state == Theme::State::Hover))
		fill = Theme::Mix(Theme::Button(look, Theme::State::Ready, brush.material),
						  Theme::Button(look, Theme::State::Hover, brush.material), warmth);
	const Area whole{0.0f, 0.0f, size.x, size.y};
	const bool isRaised = look == ButtonLook::Raised || look == ButtonLook::Round;
	if (isChosen && isRaised)
	{
		fill = Theme::Button(look, Theme::State::Hover, brush.material);
		fill.edge = Theme::Rgb(brush.material == Material::Paper ? 0xB3884A : 0xE3C58C);
		fill.shadow = 0.0f;
	}
	else if (isChosen && look == ButtonLook::Entry)
		fill = Theme::Box(BoxLook::Chosen, brush.material);
	else if (isChosen && look == ButtonLook::Slot)
		fill = Theme::Box(BoxLook::ChosenSlot, brush.material);
	if (look == ButtonLook::Round)
		fill.radii.fill(size.y / 2.0f);
	if (look != ButtonLook::Menu && (fill.top.a > 0.0f || fill.edge.a > 0.0f))
		brush.Box(whole, fill);
	const Color accent = Theme::Rgb(0xEFA169);
	if (look == ButtonLook::Menu && (state == Theme::State::Hover || state == Theme::State::Pressed || ShowsRing()))
	{
		brush.Box(whole,
				  Theme::Button(look, state == Theme::State::Pressed ? state : Theme::State::Hover, brush.material));
		brush.Box({8.0f, 12.0f, 4.0f, size.y - 24.0f}, Theme::Flat(Theme::Rgb(0xB35A22), 2.0f));
	}
	if (isChosen && look == ButtonLook::Tab)
		brush.Box({12.0f, size.y - 3.0f, size.x - 24.0f, 3.0f}, Theme::Flat(accent, 1.5f));
	if (isChosen && look == ButtonLook::Entry)
		brush.Box({4.0f, 10.0f, 3.0f, size.y - 20.0f}, Theme::Flat(accent, 1.5f));

	if (!symbol)
		return;
	TextFrame frame;
	FrameLabel(size, brush.material, frame, look, isChosen);
	const auto *label = Self().Get<Text>();
	const bool isAlone = !label || label->GetText().empty();
	const float down = state == Theme::State::Pressed && look != ButtonLook::Entry ? 1.0f : 0.0f;
	const float x = isAlone ? (size.x - 18.0f) / 2.0f : PaddingOf(look).left - 26.0f;
	brush.Symbol(symbol, {x, (size.y - 18.0f) / 2.0f + down, 18.0f, 18.0f}, frame.color);
}

bool Control::FrameLabel(Vector2 size, Material material, TextFrame &frame, ButtonLook look, bool isChosen) const
{
	const Theme::State state = State();
	const Insets room = PaddingOf(look);
	const bool isMenu = look == ButtonLook::Menu;
	frame.area = {room.left, 0.0f, size.x - room.left - room.right, size.y};
	if (look != ButtonLook::Entry &&
		!isMenu) // where it is narrow, the label keeps its letters rather than the room around them
		frame.area = {room.left - std::min(room.right, 10.0f), 0.0f,
					  size.x - room.left - room.right + 2.0f * std::min(room.right, 10.0f), size.y};
	frame.style = isMenu ? TextStyle::Card : TextStyle::Bold;
	frame.align = look == ButtonLook::Entry || isMenu ? 0.0f : 0.5f;
	if (state == Theme::State::Pressed && look != ButtonLook::Entry && look != ButtonLook::Tab)
		frame.area.y += 1.0f;
	const bool isCalm = look == ButtonLook::Tab || look == ButtonLook::Quiet;
	if (state == Theme::State::Off)
		frame.color = Theme::Of(Ink::Off, material);
	else if (look == ButtonLook::Primary)
		frame.color = Theme::Rgb(0x2B190D);
	else if (isMenu && (state != Theme::State::Ready || ShowsRing()))
		frame.color = Theme::Of(Ink::Text, Material::Paper);
	else if (isCalm && !isChosen && state == Theme::State::Ready)
		frame.color = Theme::Of(Ink::Soft, material);
	else
		frame.color = Theme::Of(Ink::Text, material);
	return true;
}

// --- Button

void Button::Describe(ClassInfo<Button> &c)
{
	c.Base<Control>();
	c.MainField("onClick", &Button::onClick);
	c.Field("look", &Button::look);
	c.Operation("Click", &Button::Click);
}

void Button::SetLook(ButtonLook value)
{
	if (value == look)
		return;
	look = value;
	Changed();
}

void Button::SetSymbol(Talvaro::Symbol *value)
{
	if (value == symbol)
		return;
	symbol = value;
	Changed();
}

void Button::Click()
{
	if (IsUsable())
		onClick();
}

void Button::Press()
{
	if (IsUsable())
		App().Get<Ui>().PlaySound("Button");
	Click();
}

void Button::OnPointerClick(const PointerEvent &event)
{
	if (event.button == Key::MouseLeft)
		Press();
}

bool Button::Frame(Vector2 size, Material material, TextFrame &frame) const
{
	return FrameLabel(size, material, frame, look, false);
}

void Button::Paint(Brush &brush, Vector2 size)
{
	PaintButton(brush, size, look, false);
}

}
