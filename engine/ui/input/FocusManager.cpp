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

Vector2 DirectionOf(Key key) // y down
{
	return {static_cast<float>(key == Key::Right) - static_cast<float>(key == Key::Left),
			static_cast<float>(key == Key::Down) - static_cast<float>(key == Key::Up)};
}

bool IsQuestion(const Place *window)
{
	const auto *asking = window ? window->Find<Window>() : nullptr;
	const auto *card = window ? window->Find<Card>() : nullptr;
	return (asking && asking->IsQuestion()) || (card && card->isQuestion);
}

}

void KeyFocus::Select(SceneObject *object)
{
	if (selected == object)
		return;
	const Ref<SceneObject> before = selected;
	selected = object;
	if (before)
	{
		if (auto *field = before->Get<InputField>())
			field->Deactivate();
		if (auto *control = before->Get<Control>())
			control->Repaint();
	}
	if (selected)
		if (auto *control = selected->Get<Control>())
			control->Repaint();
}

InputField *KeyFocus::EditedField() const
{
	auto *field = selected ? selected->Get<InputField>() : nullptr;
	return field && field->IsFocused() ? field : nullptr;
}

bool KeyFocus::Take(const Input::Step &step)
{
	using Kind = Input::Step::Kind;
	if (step.kind == Kind::FocusLost)
		takenKeys.clear();
	if (step.kind == Kind::Key)
		return TakeKey(step);
	if (auto *field = EditedField(); field && (step.kind == Kind::Text || step.kind == Kind::Composition))
		field->TakeStep(step);
	return false;
}

bool KeyFocus::TakeKey(const Input::Step &step)
{
	if (!step.isDown)
		return std::erase(takenKeys, step.key) > 0;
	ui.LayoutNow();
	if (!UseKey(step))
		return false;
	if (std::find(takenKeys.begin(), takenKeys.end(), step.key) == takenKeys.end())
		takenKeys.push_back(step.key);
	return true;
}

bool KeyFocus::UseKey(const Input::Step &step)
{
	const auto isHeld = [&](Key left, Key right)
	{ return app.Get<Input>().IsHeld(left) || app.Get<Input>().IsHeld(right); };
	if (ui.OpenPopup())
	{
		auto *control = ui.PopupOwner()->Get<Control>();
		if (step.key == Key::Escape || step.key == Key::Tab)
			ui.ClosePopup();
		else if (IsEnter(step.key) || step.key == Key::Space)
			control->Press();
		else
			control->TakeKey(step.key);
		return true;
	}

	auto *field = EditedField();
	const Place *window = ui.TopWindow();
	if (step.key == Key::Tab && !isHeld(Key::LeftAlt, Key::RightAlt) && (window || field))
	{
		MoveBy(isHeld(Key::LeftShift, Key::RightShift) ? -1 : 1);
		return true;
	}
	const bool isQuestion = IsQuestion(window);
	auto *control = selected ? selected->Get<Control>() : nullptr;
	if (field)
		field->TakeStep(step);
	else if (hasRing && control && control->IsUsable() && TakeInControl(step, *control, isQuestion))
		return true;
	if (!isQuestion || step.isRepeat || (!IsEnter(step.key) && step.key != Key::Escape))
		return false;
	Answer(IsEnter(step.key));
	return true;
}

bool KeyFocus::TakeInControl(const Input::Step &step, Control &control, bool isQuestion)
{
	if (IsEnter(step.key) || step.key == Key::Space)
	{
		if (!step.isRepeat)
			control.Press();
		return true;
	}
	if (control.TakeKey(step.key))
		return true;
	if (const Vector2 direction = DirectionOf(step.key); direction != Vector2(0.0f, 0.0f))
	{
		MoveTowards(direction);
		return true;
	}
	if (step.key != Key::Escape || isQuestion)
		return false;
	hasRing = false;
	control.Repaint();
	return true;
}

// With one answer both keys give it.
void KeyFocus::Answer(bool isYes)
{
	Button *yes = nullptr, *no = nullptr;
	for (Control *found : Order())
		if (auto *button = found->Self().Get<Button>())
		{
			if (button->Look() == ButtonLook::Primary)
				yes = button;
			else if (button->Look() == ButtonLook::Raised)
				no = button;
		}
	if (Button *answer = isYes ? yes : no ? no : yes)
		answer->Click();
}

std::vector<Control *> KeyFocus::Order() const
{
	std::vector<Control *> order;
	const auto walk = [&](const auto &self, const Place &place) -> void
	{
		if (place.canvas && !place.canvas->IsEnabled())
			return;
		for (Widget *widget : place.widgets)
			if (auto *control = widget->Type().Cast<Control>(widget); control && control->IsUsable())
				order.push_back(control);
		for (const Place::Child &child : place.children)
			self(self, *child.place);
	};
	if (const Place *window = ui.TopWindow())
		walk(walk, *window);
	return order;
}

void KeyFocus::MoveBy(int steps)
{
	const auto order = Order();
	hasRing = true;
	if (order.empty())
		return;
	const auto at =
		std::find_if(order.begin(), order.end(), [&](Control *control) { return &control->Self() == selected; });
	const auto count = static_cast<std::ptrdiff_t>(order.size());
	std::ptrdiff_t next = at == order.end() ? (steps > 0 ? 0 : count - 1) : at - order.begin() + steps;
	next = (next + count) % count;
	Control *control = order[static_cast<std::size_t>(next)];
	Select(&control->Self());
	control->Repaint();
	if (auto *field = control->Self().Get<InputField>())
		field->Activate();
	for (SceneObject *above = control->Self().Parent(); above; above = above->Parent())
		if (auto *scroll = above->Get<ScrollView>())
			scroll->Show(control->Self());
}

void KeyFocus::MoveTowards(Vector2 direction)
{
	if (!selected)
		return MoveBy(1);
	const auto middle = [](const Control &control)
	{
		const Area &area = control.Rect().OnScreen();
		return Vector2(area.x + area.w / 2.0f, area.y + area.h / 2.0f);
	};
	const auto order = Order();
	const auto at =
		std::find_if(order.begin(), order.end(), [&](Control *control) { return &control->Self() == selected; });
	if (at == order.end())
		return MoveBy(1);
	const Vector2 from = middle(**at);
	Control *best = nullptr;
	float nearest = 1e9f;
	for (Control *control : order)
	{
		const Vector2 way = middle(*control) - from;
		const float along = glm::dot(way, direction), across = std::abs(way.x * direction.y - way.y * direction.x);
		const float distance = along + across * 3.0f;
		if (along > 4.0f && distance < nearest)
		{
			nearest = distance;
			best = control;
		}
	}
	if (!best)
		return;
	const auto step = std::find(order.begin(), order.end(), best) - at;
	MoveBy(static_cast<int>(step));
}

}
