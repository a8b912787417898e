/*
 * Gives clickable widgets their interaction state, look and label placement. Pointer events set
 * the hovered and pressed flags, State combines them with usability, and both the button painting
 * and the label frame follow from that state. Hovering fades in and out through a blend value that
 * Advance moves. Button adds a variant and an action to this. The label itself is painted by a
 * Text on the same object, which asks for its area, style and colour through GetLabelFrame.
 */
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
	c.Fields<&Control::isInteractable, &Control::symbol, &Control::forcedState>();
	c.Methods<&Control::SetCurrent>();
}

void Control::SetInteractable(bool value)
{
	if (value == isInteractable)
		return;
	isInteractable = value;
	// Without this, enabling it again before the button is released would show it as pressed.
	if (!value)
		isPressed = false;
	InvalidatePaint();
}

bool Control::IsUsable() const
{
	if (!isInteractable || !IsRunning())
		return false;
	// Starts at the control's own object and goes up to the root. One enabled CanvasGroup that is
	// not interactable blocks everything below it; a disabled group has no say.
	for (const SceneObject *object = &Self(); object; object = object->Parent())
		if (const auto *group = object->Get<CanvasGroup>(); group && group->IsEnabled() && !group->IsInteractable())
			return false;
	return true;
}

void Control::SetCurrent(bool value)
{
	isCurrent = value;
	InvalidatePaint();
}

// PaintButton and ButtonLabelFrame must agree on this, because a lit item has a paper card behind
// it and needs the text colour for paper.
bool Control::IsMenuItemLit() const
{
	const Theme::State state = State();
	return isCurrent || state == Theme::State::Hover || state == Theme::State::Pressed || ShowsFocusRing() ||
		   (IsSelected() && App().Get<Ui>().IsFocusPreselected());
}

bool Control::ShowsFocusRing() const
{
	return App().Get<Ui>().ShowsFocus() && IsSelected();
}
// This is the selection tracked by Ui, unrelated to the isSelected argument of the painting
// methods.
bool Control::IsSelected() const
{
	return App().Get<Ui>().Selected() == &Self();
}

void Control::OnPointerDown(const PointerEvent &event)
{
	if (event.button != Key::MouseLeft)
		return;
	isPressed = true;
	InvalidatePaint();
}

void Control::OnPointerUp(const PointerEvent &event)
{
	if (event.button != Key::MouseLeft)
		return;
	isPressed = false;
	InvalidatePaint();
}

void Control::OnPointerEnter(const PointerEvent &event)
{
	isHovered = true;
	// If Ui does not take on the animation, the blend jumps straight to its end value.
	if (!App().Get<Ui>().Animate(*this))
		hoverBlend = 1.0f;
	InvalidatePaint();
}

void Control::OnPointerExit(const PointerEvent &event)
{
	// isPressed is kept, so dragging back onto the control shows it as pressed again.
	isHovered = false;
	if (!App().Get<Ui>().Animate(*this))
		hoverBlend = 0.0f;
	InvalidatePaint();
}

bool Control::Advance(float seconds)
{
	const float target = isHovered ? 1.0f : 0.0f;
	// A full fade takes 0.08 seconds: a step of 0.016 moves the blend by 0.2. The result is true
	// until the target is reached.
	hoverBlend = MoveTowards(hoverBlend, target, seconds / 0.08f);
	InvalidatePaint();
	return hoverBlend != target;
}

void Control::OnDisable()
{
	// Cleared so that the control does not come back with an old hover or press.
	isHovered = isPressed = false;
	hoverBlend = 0.0f;
	Widget::OnDisable();
}

Theme::State Control::State() const
{
	// Changes only the look: clicks are still decided by IsUsable.
	if (forcedState)
		return *forcedState;
	if (!IsUsable())
		return Theme::State::Disabled;
	if (isPressed && isHovered)
		return Theme::State::Pressed;
	// Pressed but with the pointer outside, it looks hovered.
	return isHovered || isPressed ? Theme::State::Hover : Theme::State::Normal;
}

Widget::Insets Control::PaddingOf(ButtonVariant variant) const
{
	const auto *label = Self().Get<Text>();
	const bool hasLabel = label && !label->GetText().empty();
	// Without padding, a button with only a symbol can shrink to its minimum size. Entries keep
	// theirs.
	if (symbol && !hasLabel && variant != ButtonVariant::Entry)
		return {};
	// Room for the symbol of 18 and a gap of 8. PaintButton subtracts the same 26 to find the
	// symbol's position, so change both together.
	const float inset = symbol ? 26.0f : 0.0f;
	switch (variant)
	{
	case ButtonVariant::Raised:
	case ButtonVariant::Primary:
	case ButtonVariant::Quiet:
		return {16.0f + inset, 0.0f, 16.0f, 0.0f};
	case ButtonVariant::Tab:
		return {14.0f + inset, 0.0f, 14.0f, 0.0f};
	case ButtonVariant::Menu:
		return {20.0f + inset, 0.0f, 20.0f, 0.0f};
	case ButtonVariant::Entry:
		return {12.0f + inset, 8.0f, 12.0f, 8.0f};
	default:
		return {};
	}
}

Vector2 Control::MinSizeOf(ButtonVariant variant) const
{
	// On the desktop 36 leaves Menu at 48 and Round at 44; on mobile 50 exceeds both.
	const float touch = App().settings.isMobile ? Theme::TouchHeight : Theme::ControlHeight;
	switch (variant)
	{
	case ButtonVariant::Entry:
		return {0.0f, App().settings.isMobile ? Theme::TouchHeight : Theme::EntryHeight};
	case ButtonVariant::Menu:
		return {0.0f, std::max(48.0f, touch)};
	case ButtonVariant::Slot:
		return Vector2(Theme::SlotSize);
	case ButtonVariant::Round:
		return Vector2(std::max(44.0f, touch));
	case ButtonVariant::Bare:
		return {0.0f, 0.0f};
	default:
		return {touch, touch};
	}
}

void Control::PaintButton(PaintContext &context, Vector2 size, ButtonVariant variant, bool isSelected) const
{
	const Theme::State state = State();
	BoxStyle fill = Theme::Button(variant, state, context.surface);
	// Only these two states fade into each other. Pressed, disabled and forced looks appear at
	// once.
	if (!forcedState && (state == Theme::State::Normal || state == Theme::State::Hover))
		fill = Theme::Mix(Theme::Button(variant, Theme::State::Normal, context.surface),
						  Theme::Button(variant, Theme::State::Hover, context.surface), hoverBlend);
	const UiRect whole{0.0f, 0.0f, size.x, size.y};
	const bool isRaised = variant == ButtonVariant::Raised || variant == ButtonVariant::Round;
	// From here on, selection replaces the fill chosen by state, so a selected control of these
	// variants keeps this background even while pressed.
	if (isSelected && isRaised)
	{
		fill = Theme::Button(variant, Theme::State::Hover, context.surface);
		fill.edge = Theme::Rgb(context.surface == ThemeSurface::Paper ? 0xB3884A : 0xE3C58C);
		fill.shadow = 0.0f;
	}
	else if (isSelected && variant == ButtonVariant::Entry)
		fill = Theme::Box(BoxVariant::Selected, context.surface);
	else if (isSelected && variant == ButtonVariant::Slot)
		fill = Theme::Box(BoxVariant::SelectedSlot, context.surface);
	// Has to follow the selection above, which replaces the whole style. Half the height makes a
	// circle if the control is square.
	if (variant == ButtonVariant::Round)
		fill.radii.fill(size.y / 2.0f);
	// A menu item has no background here; its card is drawn below, and only while it is lit.
	if (variant != ButtonVariant::Menu && (fill.top.a > 0.0f || fill.edge.a > 0.0f))
		context.DrawBox(whole, fill);
	const Color accent = Theme::Rgb(0xEFA169);
	if (variant == ButtonVariant::Menu && IsMenuItemLit())
	{
		// An item can be lit by focus or as the current one without being hovered, and then gets
		// the hover card as well.
		context.DrawBox(whole, Theme::Button(variant, state == Theme::State::Pressed ? state : Theme::State::Hover,
											 context.surface));
		context.DrawBox({8.0f, 12.0f, 4.0f, size.y - 24.0f}, Theme::Flat(Theme::Rgb(0xB35A22), 2.0f));
	}
	if (isSelected && variant == ButtonVariant::Tab)
		context.DrawBox({12.0f, size.y - 3.0f, size.x - 24.0f, 3.0f}, Theme::Flat(accent, 1.5f));
	if (isSelected && variant == ButtonVariant::Entry)
		context.DrawBox({4.0f, 10.0f, 3.0f, size.y - 20.0f}, Theme::Flat(accent, 1.5f));

	if (!symbol)
		return;
	LabelFrame frame;
	// Called for the colour, so that the symbol matches the label.
	ButtonLabelFrame(size, context.surface, frame, variant, isSelected);
	const auto *label = Self().Get<Text>();
	const bool isSymbolOnly = !label || label->GetText().empty();
	const float pressOffset = state == Theme::State::Pressed && variant != ButtonVariant::Entry ? 1.0f : 0.0f;
	// On a raised button with a label the left padding is 42, which puts the symbol at 16 and its
	// end at 34. Alone on a button 36 wide, it starts at 9.
	const float x = isSymbolOnly ? (size.x - 18.0f) / 2.0f : PaddingOf(variant).left - 26.0f;
	context.DrawSymbol(symbol, {x, (size.y - 18.0f) / 2.0f + pressOffset, 18.0f, 18.0f}, frame.color);
}

bool Control::ButtonLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame, ButtonVariant variant,
							   bool isSelected) const
{
	const Theme::State state = State();
	const Insets inset = PaddingOf(variant);
	const bool isMenu = variant == ButtonVariant::Menu;
	frame.area = {inset.left, 0.0f, size.x - inset.left - inset.right, size.y};
	// Widens the area by up to 10 on both sides. A raised button 100 wide without a symbol gets 6
	// to 94 instead of 16 to 84.
	if (variant != ButtonVariant::Entry && !isMenu) // a narrow label may use part of the padding
		frame.area = {inset.left - std::min(inset.right, 10.0f), 0.0f,
					  size.x - inset.left - inset.right + 2.0f * std::min(inset.right, 10.0f), size.y};
	frame.style = isMenu ? TextStyle::Card : TextStyle::Bold;
	frame.align = variant == ButtonVariant::Entry || isMenu ? 0.0f : 0.5f;
	if (state == Theme::State::Pressed && variant != ButtonVariant::Entry && variant != ButtonVariant::Tab)
		frame.area.y += 1.0f;
	const bool isSubdued = variant == ButtonVariant::Tab || variant == ButtonVariant::Quiet;
	// The order matters: a disabled primary button must look disabled rather than take the dark
	// text of its variant.
	if (state == Theme::State::Disabled)
		frame.color = Theme::ColorOf(ColorRole::Disabled, surface);
	else if (variant == ButtonVariant::Primary)
		frame.color = Theme::Rgb(0x2B190D);
	else if (isMenu && IsMenuItemLit())
		frame.color = Theme::ColorOf(ColorRole::Text, ThemeSurface::Paper);
	else if (isSubdued && !isSelected && state == Theme::State::Normal)
		frame.color = Theme::ColorOf(ColorRole::Secondary, surface);
	else
		frame.color = Theme::ColorOf(ColorRole::Text, surface);
	return true;
}

// --- Button

void Button::Describe(ClassInfo<Button> &c)
{
	c.Base<Control>();
	c.MainField<&Button::onClick>();
	c.Fields<&Button::variant>();
	c.Methods<&Button::Click>();
}

void Button::SetVariant(ButtonVariant value)
{
	if (value == variant)
		return;
	variant = value;
	// Padding and minimum size depend on the variant, so a repaint alone would not do.
	InvalidateLayout();
}

void Button::SetSymbol(Symbol *value)
{
	if (value == symbol)
		return;
	symbol = value;
	// Adding or removing a symbol changes the padding.
	InvalidateLayout();
}

// Runs the action without a sound; Press is the route with one. Both do nothing while the button
// is unusable.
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

bool Button::GetLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame) const
{
	// A plain button is never drawn as selected, so the label frame and Paint both pass false.
	return ButtonLabelFrame(size, surface, frame, variant, false);
}

void Button::Paint(PaintContext &context, Vector2 size)
{
	PaintButton(context, size, variant, false);
}

}
