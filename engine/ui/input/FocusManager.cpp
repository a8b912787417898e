#include "engine/ui/input/FocusManager.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/Control.h"
#include "engine/ui/widgets/InputField.h"
#include "engine/ui/widgets/ScrollView.h"
#include "engine/ui/widgets/Window.h"

namespace Talvaro
{

namespace
{

bool IsEnter(Key key)
{
	return key == Key::Return || key == Key::KeypadEnter;
}

bool IsModifier(Key key)
{
	return key >= Key::LeftShift && key <= Key::RightSuper;
}

Vector2 DirectionOf(Key key) // y down
{
	return {static_cast<float>(key == Key::Right) - static_cast<float>(key == Key::Left),
			static_cast<float>(key == Key::Down) - static_cast<float>(key == Key::Up)};
}

bool IsDialog(const LayoutRect *window)
{
	const auto *asWindow = window ? window->Find<Window>() : nullptr;
	const auto *card = window ? window->Find<Card>() : nullptr;
	return (asWindow && asWindow->IsDialog()) || (card && card->isDialog);
}

// The canvas with keyboard navigation that the window belongs to. In a menu the UI has all keys; in play it has few.
const Canvas *MenuOf(const LayoutRect *window)
{
	for (const SceneObject *object = window ? &window->Self() : nullptr; object; object = object->Parent())
		if (const auto *canvas = object->Get<Canvas>(); canvas && canvas->hasKeyboardNavigation)
			return canvas;
	return nullptr;
}

bool IsBehind(const LayoutRect *window, const SceneObject *object)
{
	return window && object && !object->IsDescendantOf(window->Self());
}
}

void FocusManager::Select(SceneObject *object)
{
	if (selected == object)
		return;
	SceneObject *const before = selected; // also valid if the end of the typing destroys it
	selected = object;
	isPreselected = false;
	if (before)
	{
		if (auto *field = before->Get<InputField>())
		{
			lastField = field;
			field->Deactivate();
		}
		if (auto *control = before->Get<Control>())
			control->InvalidatePaint();
	}
	if (selected)
		if (auto *control = selected->Get<Control>())
			control->InvalidatePaint();
}

void FocusManager::SelectClicked(SceneObject *control, const SceneObject *hit)
{
	const LayoutRect *window = ui.TopWindow();
	const bool isAtDialog =
		hit && IsDialog(window) && (hit->IsDescendantOf(window->Self()) || window->Self().IsDescendantOf(*hit));
	if (control || !isAtDialog || IsBehind(window, selected))
		Select(control);
}

InputField *FocusManager::EditedField() const
{
	auto *field = selected ? selected->Get<InputField>() : nullptr;
	return field && field->IsFocused() ? field : nullptr;
}

bool FocusManager::HandleEvent(const Input::RawEvent &event)
{
	using Kind = Input::RawEvent::Kind;
	if (event.kind == Kind::FocusLost)
		consumedKeys.clear();
	if (event.kind == Kind::Key)
		return HandleKeyEvent(event);
	if (auto *field = EditedField(); field && (event.kind == Kind::Text || event.kind == Kind::Composition))
		field->HandleEvent(event);
	return false;
}

bool FocusManager::HandleKeyEvent(const Input::RawEvent &event)
{
	if (!event.isDown)
		return std::erase(consumedKeys, event.key) > 0;
	ui.LayoutNow();
	if (!HandleKeyDown(event))
		return false;
	if (std::find(consumedKeys.begin(), consumedKeys.end(), event.key) == consumedKeys.end())
		consumedKeys.push_back(event.key);
	return true;
}

bool FocusManager::HandleKeyDown(const Input::RawEvent &event)
{
	const auto isHeld = [&](Key left, Key right)
	{ return app.Get<Input>().IsHeld(left) || app.Get<Input>().IsHeld(right); };
	if (event.key != pressKey)
		lastPress.Clear();
	else if (!event.isRepeat && lastPress.HasSecondTap())
		return true;
	if (ui.ActivePopup())
	{
		auto *control = ui.PopupOwner()->Get<Control>();
		if (event.key == Key::Escape || event.key == Key::Tab)
			ui.ClosePopup();
		else if (IsEnter(event.key) || event.key == Key::Space)
			control->Press();
		else
			control->HandleKey(event.key);
		return true;
	}

	FollowTopWindow();
	const LayoutRect *window = ui.TopWindow();
	const bool isMenu = MenuOf(window) != nullptr;
	// In play, a field can be clicked while a dialog is open.
	const bool isDialog = IsDialog(window) && !(EditedField() && IsBehind(window, selected));
	if ((isDialog || isMenu) && IsBehind(window, selected))
		Select(nullptr);
	auto *field = EditedField();
	if (event.key == Key::Tab && !isHeld(Key::LeftAlt, Key::RightAlt) && (window || field))
	{
		if (isPreselected)
			Select(nullptr); // tabbing starts at the first control
		MoveBy(isHeld(Key::LeftShift, Key::RightShift) ? -1 : 1);
		return true;
	}
	auto *control = selected ? selected->Get<Control>() : nullptr;
	if (isMenu && event.key == Key::Escape && !field && !isDialog)
		return CloseWindow(*window, event);
	if (field)
	{
		const bool isSingle = field->GetLineType() == LineType::Single;
		// Unless the field acts on Return, it means the primary button in a menu, and in play the game.
		const bool passesReturn = isSingle && IsEnter(event.key) && field->onSubmit.IsEmpty();
		const bool leavesField =
			isMenu && isSingle && field->Composition().empty() && (passesReturn || DirectionOf(event.key).y != 0.0f);
		const bool isAnswer = isDialog && (IsEnter(event.key) || event.key == Key::Escape);
		field->HandleEvent(event);
		if (!leavesField && !isAnswer)
			return !passesReturn && !IsModifier(event.key);
	}
	else if ((isRingVisible || (isMenu && isPreselected && IsEnter(event.key))) && control && control->IsUsable() &&
			 HandleControlKey(event, *control, isDialog))
		return true;
	if (!isDialog && !isMenu)
		return false;
	if (const Vector2 direction = DirectionOf(event.key); direction != Vector2(0.0f, 0.0f) && !(field && isDialog))
	{
		isRingVisible = true;
		MoveTowards(direction);
		return true;
	}
	if (event.isRepeat || (!IsEnter(event.key) && event.key != Key::Escape))
		return false;
	AnswerDialog(event.key);
	return true;
}

bool FocusManager::CloseWindow(const LayoutRect &window, const Input::RawEvent &event)
{
	auto *closable = window.Find<Window>();
	if (!closable || !closable->CanClose() || event.isRepeat)
		return false;
	closable->Close();
	return true;
}

void FocusManager::FollowTopWindow()
{
	const LayoutRect *window = ui.TopWindow();
	const std::uint64_t identity = window ? window->Identity() : 0;
	const bool isNew = std::exchange(topWindow, identity) != identity;
	if (IsDialog(window))
	{
		// A menu's window that opens behind the dialog may start the typing in its field.
		if (IsBehind(window, selected) && (isNew || MenuOf(selected->Get<LayoutRect>())))
			Interrupt();
		return;
	}
	if (!isNew)
		return;
	if (auto *field = std::exchange(interruptedField, nullptr).Get();
		field && field->IsUsable() && !(MenuOf(window) && IsBehind(window, &field->Self())))
		field->Activate();
	else if (MenuOf(window))
		Preselect(*window);
}

// The field gets the focus back when the dialog has closed. In a menu, also if a button was clicked since.
void FocusManager::Interrupt()
{
	const bool isMenu = MenuOf(selected->Get<LayoutRect>()) != nullptr;
	interruptedField = EditedField();
	Select(nullptr);
	if (isMenu)
		interruptedField = lastField;
}

// A menu is usable by keyboard at once: its first control has the focus, in a window the primary button.
void FocusManager::Preselect(const LayoutRect &window)
{
	if ((EditedField() || isRingVisible) && selected && selected->IsActive() && !IsBehind(&window, selected))
		return;
	std::vector<Control *> order = TabOrder();
	// A window that is still loading has only its close button. Return must not press that, so try again later.
	if (const auto *closable = window.Find<Window>())
		std::erase(order, closable->CloseButton());
	if (order.empty())
	{
		topWindow = 0;
		return;
	}
	const auto isPrimary = [](const Control *control)
	{
		const auto *button = control->Get<Button>();
		return button && button->Variant() == ButtonVariant::Primary;
	};
	const auto primary = std::ranges::find_if(order, isPrimary);
	Select(&(primary != order.end() ? *primary : order.front())->Self());
	isPreselected = true;
}

bool FocusManager::HandleControlKey(const Input::RawEvent &event, Control &control, bool isDialog)
{
	if (IsEnter(event.key) || event.key == Key::Space)
	{
		if (!event.isRepeat)
			PressControl(control, event.key);
		return true;
	}
	if (control.HandleKey(event.key))
		return true;
	if (const Vector2 direction = DirectionOf(event.key); direction != Vector2(0.0f, 0.0f))
	{
		MoveTowards(direction);
		return true;
	}
	if (event.key != Key::Escape || isDialog)
		return false;
	isRingVisible = false;
	control.InvalidatePaint();
	return true;
}

// Clicks the dialog's primary button to confirm, its raised button to cancel. With only a primary button, both click
// it.
void FocusManager::AnswerDialog(Key key)
{
	Button *confirm = nullptr, *cancel = nullptr;
	for (Control *found : TabOrder())
		if (auto *button = found->Self().Get<Button>())
		{
			if (button->Variant() == ButtonVariant::Primary)
				confirm = button;
			else if (button->Variant() == ButtonVariant::Raised)
				cancel = button;
		}
	if (Button *answer = IsEnter(key) || !cancel ? confirm : cancel)
		PressControl(*answer, key);
}

void FocusManager::PressControl(Control &control, Key key)
{
	pressKey = key;
	lastPress.Set(Vector2(control.Position()));
	control.Press();
}

std::vector<Control *> FocusManager::TabOrder() const
{
	std::vector<Control *> order;
	const auto walk = [&](const auto &self, const LayoutRect &rect) -> void
	{
		if (rect.canvas && !rect.canvas->IsEnabled())
			return;
		for (Widget *widget : rect.widgets)
			if (auto *control = widget->Type().Cast<Control>(widget); control && control->IsUsable())
				order.push_back(control);
		for (const LayoutRect::Child &child : rect.children)
			self(self, *child.rect);
	};
	if (const LayoutRect *window = ui.TopWindow())
		walk(walk, *window);
	return order;
}

void FocusManager::MoveBy(int steps)
{
	const auto order = TabOrder();
	isRingVisible = true;
	if (order.empty())
		return;
	const auto current =
		std::find_if(order.begin(), order.end(), [&](Control *control) { return &control->Self() == selected; });
	const auto count = static_cast<std::ptrdiff_t>(order.size());
	std::ptrdiff_t next = current == order.end() ? (steps > 0 ? 0 : count - 1) : current - order.begin() + steps;
	next = (next + count) % count;
	Control *control = order[static_cast<std::size_t>(next)];
	Select(&control->Self());
	control->InvalidatePaint();
	if (auto *field = control->Self().Get<InputField>())
		field->Activate();
	for (SceneObject *ancestor = control->Self().Parent(); ancestor; ancestor = ancestor->Parent())
		if (auto *scroll = ancestor->Get<ScrollView>())
			scroll->ScrollIntoView(control->Self());
}

void FocusManager::MoveTowards(Vector2 direction)
{
	if (!selected)
		return MoveBy(1);
	const auto center = [](const Control &control)
	{
		const UiRect &area = control.GetRect().ScreenRect();
		return Vector2(area.x + area.w / 2.0f, area.y + area.h / 2.0f);
	};
	const auto order = TabOrder();
	const auto current =
		std::find_if(order.begin(), order.end(), [&](Control *control) { return &control->Self() == selected; });
	if (current == order.end())
		return MoveBy(1);
	const Vector2 from = center(**current);
	Control *best = nullptr;
	float nearest = 1e9f;
	for (Control *control : order)
	{
		const Vector2 offset = center(*control) - from;
		const float along = glm::dot(offset, direction),
					across = std::abs(offset.x * direction.y - offset.y * direction.x);
		const float distance = along + across * 3.0f;
		if (along > 4.0f && distance < nearest)
		{
			nearest = distance;
			best = control;
		}
	}
	if (!best)
		return;
	const auto event = std::find(order.begin(), order.end(), best) - current;
	MoveBy(static_cast<int>(event));
}

}
