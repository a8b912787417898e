#include "engine/ui/input/PointerDispatcher.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/Control.h"
#include "engine/ui/widgets/Window.h"

namespace Talvaro
{

namespace
{

constexpr float dragDistance = 8.0f;

// All components of an object that listen. Those that are disabled hear only the end of what they began.
template <class I, class F> void Call(SceneObject *object, bool evenDisabled, F &&call)
{
	if (!object)
		return;
	const std::vector<Component *> all(object->Components().begin(), object->Components().end());
	for (Component *component : all)
	{
		auto *listener = component->Type().Cast<I>(component);
		if (!listener || (!evenDisabled && !component->IsRunning()))
			continue;
		try
		{
			call(*listener);
		}
		catch (...)
		{
			Detail::ReportCallbackError(component);
		}
	}
}

// The object itself or the nearest above with a component that listens.
template <class I> SceneObject *ListenerAt(SceneObject *object)
{
	for (; object; object = object->Parent())
		for (Component *component : object->Components())
			if (component->IsRunning() && component->Type().Cast<I>(component))
				return object;
	return nullptr;
}

SceneObject *DragSourceAt(SceneObject *object, const PointerEvent &event)
{
	for (; object; object = object->Parent())
		for (Component *component : object->Components())
			if (auto *source = component->Type().Cast<IDrag>(component); source && component->IsRunning())
				if (source->TakesDrag(event))
					return object;
	return nullptr;
}

}

PointerEvent Pointers::EventOf(const Press &press, Key button) const
{
	PointerEvent event;
	event.pointer = press.pointer;
	event.button = button;
	event.position = press.position;
	event.pressedAt = press.start;
	if (press.isDragging)
		event.dragged = press.sourceRef;
	else
		for (const Press &other : presses)
			if (other.isDragging)
				event.dragged = other.sourceRef;
	return event;
}

Pointers::Press &Pointers::PressOf(int number)
{
	for (Press &press : presses)
		if (press.pointer == number)
			return press;
	presses.push_back({.pointer = number});
	return presses.back();
}

bool Pointers::Take(const Input::Step &step)
{
	using Kind = Input::Step::Kind;
	const auto numberOf = [](Key key) { return key == Key::MouseLeft ? -1 : key == Key::MouseRight ? -2 : -3; };
	switch (step.kind)
	{
	case Kind::Pointer:
		isTouch = false;
		position = {step.place.x, ui.ScreenSize().y - step.place.y};
		for (const int number : {-1, -2, -3})
			Move(PressOf(number), step.place);
		return false;
	case Kind::Key:
		if (step.key != Key::MouseLeft && step.key != Key::MouseRight && step.key != Key::MouseMiddle)
			return false;
		if (!step.isDown)
			Up(PressOf(numberOf(step.key)), step.key, false);
		else if (!app.Get<Input>().isCursorLocked)
			Down(PressOf(numberOf(step.key)), step.key);
		return false;
	case Kind::Wheel:
	{
		PointerEvent event = EventOf(PressOf(-1), Key::None);
		event.wheel = step.place;
		if (Popup *open = ui.OpenPopup())
		{
			open->PopupPointer(event, false);
			return true;
		}
		const auto hits = ui.HitsAt(position);
		if (hits.empty())
			return false;
		event.target = hits.front();
		Call<IWheel>(ListenerAt<IWheel>(hits.front()), false, [&](IWheel &listener) { listener.OnWheel(event); });
		return true; // over a window the camera stays where it is
	}
	case Kind::Touch:
		isTouch = true;
		position = {step.place.x, ui.ScreenSize().y - step.place.y};
		Move(PressOf(step.number), step.place);
		if (step.phase == TouchPhase::Began)
			Down(PressOf(step.number), Key::MouseLeft);
		else if (step.phase == TouchPhase::Ended)
		{
			Up(PressOf(step.number), Key::MouseLeft, false);
			Hover(nullptr, EventOf(PressOf(step.number), Key::MouseLeft));
		}
		return false;
	case Kind::FocusLost:
		for (const Key key : {Key::MouseLeft, Key::MouseRight, Key::MouseMiddle})
			Up(PressOf(numberOf(key)), key, true);
		for (std::size_t i = 0; i < presses.size(); ++i)
			if (presses[i].pointer >= 0)
				Up(presses[i], Key::MouseLeft, true);
		return false;
	default:
		return false;
	}
}

void Pointers::LookAgain()
{
	if (lookedAfter == ui.counts.arranged || position.x < 0.0f || isTouch || ui.OpenPopup())
		return;
	lookedAfter = ui.counts.arranged;
	const auto hits = ui.HitsAt(position);
	Hover(hits.empty() ? nullptr : hits.front(), EventOf(PressOf(-1), Key::MouseLeft));
}

bool Pointers::IsAnyDown() const
{
	return std::any_of(presses.begin(), presses.end(), [](const Press &press) { return press.isDown; });
}

std::vector<SceneObject *> Pointers::HitsOf(const Press &press)
{
	return ui.HitsAt({press.position.x, ui.ScreenSize().y - press.position.y});
}

void Pointers::Hover(SceneObject *object, const PointerEvent &event)
{
	std::vector<Ref<SceneObject>> now;
	for (SceneObject *above = object; above; above = above->Parent())
		now.emplace_back(above);
	const std::vector<Ref<SceneObject>> before = std::exchange(hovered, now);
	for (const Ref<SceneObject> &left : before)
		if (left && std::find(now.begin(), now.end(), left) == now.end())
			Call<IPointerHover>(left, false, [&](IPointerHover &listener) { listener.OnPointerExit(event); });
	for (auto entered = now.rbegin(); entered != now.rend(); ++entered)
		if (*entered && std::find(before.begin(), before.end(), *entered) == before.end())
			Call<IPointerHover>(*entered, false, [&](IPointerHover &listener) { listener.OnPointerEnter(event); });
}

void Pointers::Move(Press &moved, Vector2 to)
{
	const Vector2 delta = to - moved.position;
	moved.position = to;
	const int number = moved.pointer;
	const Key button = number == -2 ? Key::MouseRight : number == -3 ? Key::MouseMiddle : Key::MouseLeft;
	PointerEvent event = EventOf(moved, button);
	event.delta = delta;
	if (number >= -1)
	{
		if (Popup *open = ui.OpenPopup())
		{
			open->PopupPointer(event, false);
			return;
		}
		const auto hits = HitsOf(moved);
		event.target = hits.empty() ? nullptr : hits.front();
		if (number == -1 || moved.isDown)
			Hover(event.target, event);
	}
	if (!moved.isDown || !moved.source || delta == Vector2(0.0f, 0.0f))
		return;
	if (!moved.isDragging)
	{
		if (glm::length(to - moved.start) < dragDistance || !moved.sourceRef)
			return;
		event.delta = to - moved.start;
		moved.isDragging = true;
		event.dragged = moved.sourceRef;
		SceneObject *source = moved.source;
		// What was pressed is no click any more, unless it is what is dragged.
		if (moved.down && moved.down != source)
		{
			SceneObject *down = std::exchange(moved.down, nullptr);
			Call<IPointerUp>(down, true, [&](IPointerUp &listener) { listener.OnPointerUp(event); });
		}
		if (moved.clickTarget != source->Identity())
			moved.clickTarget = 0;
		Call<IDrag>(source, false, [&](IDrag &listener) { listener.OnBeginDrag(event); });
	}
	Press &press = PressOf(number); // the list may have grown
	if (press.isDragging && press.sourceRef)
		Call<IDrag>(press.source, false, [&](IDrag &listener) { listener.OnDrag(event); });
}

void Pointers::Down(Press &pressed, Key button)
{
	const int number = pressed.pointer;
	ui.HideFocus();
	if (Popup *open = ui.OpenPopup())
	{
		if (open->PopupArea().Contains({pressed.position.x, ui.ScreenSize().y - pressed.position.y}))
			open->PopupPointer(EventOf(pressed, button), true);
		else
			ui.ClosePopup();
		return;
	}
	if (pressed.isDown)
		Up(pressed, button, true);
	const auto hits = HitsOf(pressed);
	SceneObject *top = hits.empty() ? nullptr : hits.front();

	Press &press = PressOf(number);
	press.isDown = true;
	press.isDragging = false;
	press.start = press.position;
	press.downRef = press.down = ListenerAt<IPointerDown>(top);
	const SceneObject *click = ListenerAt<IPointerClick>(top);
	press.clickTarget = click ? click->Identity() : 0;
	PointerEvent event = EventOf(press, button);
	event.target = top;
	press.sourceRef = press.source = DragSourceAt(top, event);

	if (button == Key::MouseLeft)
	{
		SceneObject *control = nullptr;
		for (SceneObject *above = top; above; above = above->Parent())
		{
			if (auto *found = above->Get<Control>(); found && !control && found->IsUsable())
				control = above;
			if (auto *window = above->Get<Window>())
				window->Raise();
		}
		if (control != ui.Selected())
			ui.Select(control);
		if (number >= 0)
			Hover(top, event);
	}
	SceneObject *down = press.down;
	Call<IPointerDown>(down, false, [&](IPointerDown &listener) { listener.OnPointerDown(event); });
}

void Pointers::Up(Press &released, Key button, bool isCancelled)
{
	if (!released.isDown)
		return;
	released.isDown = false;
	const int number = released.pointer;
	PointerEvent event = EventOf(released, button);
	const auto hits = HitsOf(released);
	SceneObject *top = hits.empty() ? nullptr : hits.front();
	event.target = top;
	const std::uint64_t clickTarget = std::exchange(released.clickTarget, 0);
	SceneObject *down = std::exchange(released.down, nullptr);
	Call<IPointerUp>(down, true, [&](IPointerUp &listener) { listener.OnPointerUp(event); });

	SceneObject *click = ListenerAt<IPointerClick>(top);
	if (!isCancelled && click && clickTarget == click->Identity())
		Call<IPointerClick>(click, false, [&](IPointerClick &listener) { listener.OnPointerClick(event); });

	if (PressOf(number).isDragging)
	{
		if (!isCancelled)
			Call<IDrop>(ListenerAt<IDrop>(top), false, [&](IDrop &listener) { listener.OnDrop(event); });
		EndDrag(PressOf(number), event);
	}
	PressOf(number).source = nullptr;
}

void Pointers::EndDrag(Press &press, PointerEvent &event)
{
	press.isDragging = false;
	SceneObject *source = std::exchange(press.source, nullptr);
	Call<IDrag>(source, true, [&](IDrag &listener) { listener.OnEndDrag(event); });
}

void Pointers::EndLost()
{
	for (std::size_t i = 0; i < presses.size(); ++i)
	{
		PointerEvent event = EventOf(presses[i], Key::MouseLeft);
		if (presses[i].down && !presses[i].downRef)
		{
			SceneObject *down = std::exchange(presses[i].down, nullptr);
			Call<IPointerUp>(down, true, [&](IPointerUp &listener) { listener.OnPointerUp(event); });
		}
		if (presses[i].source && !presses[i].sourceRef)
		{
			if (presses[i].isDragging)
				EndDrag(presses[i], event);
			presses[i].source = nullptr;
		}
	}
}

}
