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

constexpr float dragThreshold = 8.0f;
constexpr double restTime = 0.3; // a finger that moves sooner swipes

// Invokes `call` on each component of the object that implements I. Disabled ones are skipped unless `evenDisabled`.
template <class I, class F> void Dispatch(SceneObject *object, bool evenDisabled, F &&call)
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

// The object or its nearest ancestor with a running component that implements I.
template <class I> SceneObject *FindListener(SceneObject *object)
{
	for (; object; object = object->Parent())
		for (Component *component : object->Components())
			if (component->IsRunning() && component->Type().Cast<I>(component))
				return object;
	return nullptr;
}

SceneObject *FindDragSource(SceneObject *object, const PointerEvent &event)
{
	for (; object; object = object->Parent())
		for (Component *component : object->Components())
			if (auto *drag = component->Type().Cast<IDrag>(component); drag && component->IsRunning())
				if (drag->AcceptsDrag(event))
					return object;
	return nullptr;
}

}

PointerEvent PointerDispatcher::MakeEvent(const PointerState &state, Key button) const
{
	PointerEvent event;
	event.pointer = state.pointer;
	event.button = button;
	event.position = state.position;
	event.pressedAt = state.start;
	if (state.isDragging)
		event.dragged = state.dragSourceRef;
	else
		for (const PointerState &other : states)
			if (other.isDragging)
				event.dragged = other.dragSourceRef;
	return event;
}

PointerDispatcher::PointerState &PointerDispatcher::StateOf(int id)
{
	for (PointerState &state : states)
		if (state.pointer == id)
			return state;
	states.push_back({.pointer = id});
	return states.back();
}

bool PointerDispatcher::HandleEvent(const Input::RawEvent &raw)
{
	using Kind = Input::RawEvent::Kind;
	const auto idOf = [](Key key) { return key == Key::MouseLeft ? -1 : key == Key::MouseRight ? -2 : -3; };
	switch (raw.kind)
	{
	case Kind::Pointer:
		isTouch = false;
		position = {raw.position.x, ui.ScreenSize().y - raw.position.y};
		for (const int id : {-1, -2, -3})
			HandleMove(StateOf(id), raw.position);
		return false;
	case Kind::Key:
		if (raw.key != Key::MouseLeft && raw.key != Key::MouseRight && raw.key != Key::MouseMiddle)
			return false;
		if (!raw.isDown)
			HandleUp(StateOf(idOf(raw.key)), raw.key, false);
		else if (!app.Get<Input>().isCursorLocked)
			HandleDown(StateOf(idOf(raw.key)), raw.key);
		return false;
	case Kind::Wheel:
	{
		PointerEvent event = MakeEvent(StateOf(-1), Key::None);
		event.wheel = raw.position;
		lastPress.Clear();
		if (Popup *popup = ui.ActivePopup())
		{
			popup->OnPopupPointer(event, false);
			return true;
		}
		const auto hits = ui.HitTestYDown(position);
		if (hits.empty())
			return false;
		event.target = hits.front();
		Dispatch<IWheel>(FindListener<IWheel>(hits.front()), false, [&](IWheel &listener) { listener.OnWheel(event); });
		return true; // consumed, so that the camera doesn't zoom
	}
	case Kind::Touch:
		isTouch = true;
		position = {raw.position.x, ui.ScreenSize().y - raw.position.y};
		HandleMove(StateOf(raw.number), raw.position);
		if (raw.phase == TouchPhase::Began)
			HandleDown(StateOf(raw.number), Key::MouseLeft);
		else if (raw.phase == TouchPhase::Ended)
		{
			HandleUp(StateOf(raw.number), Key::MouseLeft, false);
			UpdateHover(nullptr, MakeEvent(StateOf(raw.number), Key::MouseLeft));
			std::erase_if(states, [&](const PointerState &state) { return state.pointer == raw.number; });
		}
		return false;
	case Kind::FocusLost:
		for (const Key key : {Key::MouseLeft, Key::MouseRight, Key::MouseMiddle})
			HandleUp(StateOf(idOf(key)), key, true);
		for (std::size_t i = 0; i < states.size(); ++i)
			if (states[i].pointer >= 0)
				HandleUp(states[i], Key::MouseLeft, true);
		return false;
	default:
		return false;
	}
}

void PointerDispatcher::RefreshHover()
{
	if (app.Get<Input>().isCursorLocked)
	{
		hoverLayoutVersion = {}; // look again once it is free
		if (!hovered.empty())
			UpdateHover(nullptr, MakeEvent(StateOf(-1), Key::MouseLeft));
		return;
	}
	if (hoverLayoutVersion == ui.stats.arranged || position.x < 0.0f || isTouch || ui.ActivePopup())
		return;
	hoverLayoutVersion = ui.stats.arranged;
	const auto hits = ui.HitTestYDown(position);
	UpdateHover(hits.empty() ? nullptr : hits.front(), MakeEvent(StateOf(-1), Key::MouseLeft));
}

bool PointerDispatcher::IsAnyDown() const
{
	return std::any_of(states.begin(), states.end(), [](const PointerState &state) { return state.isDown; });
}

std::vector<SceneObject *> PointerDispatcher::HitsUnder(const PointerState &state)
{
	return ui.HitTestYDown({state.position.x, ui.ScreenSize().y - state.position.y});
}

void PointerDispatcher::UpdateHover(SceneObject *object, const PointerEvent &event)
{
	std::vector<Ref<SceneObject>> now;
	for (SceneObject *ancestor = object; ancestor; ancestor = ancestor->Parent())
		now.emplace_back(ancestor);
	const std::vector<Ref<SceneObject>> before = std::exchange(hovered, now);
	for (const Ref<SceneObject> &left : before)
		if (left && std::find(now.begin(), now.end(), left) == now.end())
			Dispatch<IPointerHover>(left, false, [&](IPointerHover &listener) { listener.OnPointerExit(event); });
	for (auto entered = now.rbegin(); entered != now.rend(); ++entered)
		if (*entered && std::find(before.begin(), before.end(), *entered) == before.end())
			Dispatch<IPointerHover>(*entered, false, [&](IPointerHover &listener) { listener.OnPointerEnter(event); });
}

void PointerDispatcher::HandleMove(PointerState &moved, Vector2 to)
{
	const Vector2 delta = to - moved.position;
	moved.position = to;
	const int id = moved.pointer;
	const Key button = id == -2 ? Key::MouseRight : id == -3 ? Key::MouseMiddle : Key::MouseLeft;
	PointerEvent event = MakeEvent(moved, button);
	event.delta = delta;
	if (id >= -1)
	{
		if (Popup *popup = ui.ActivePopup())
		{
			popup->OnPopupPointer(event, false);
			return;
		}
		const auto hits = HitsUnder(moved);
		event.target = hits.empty() ? nullptr : hits.front();
		if (id == -1 || moved.isDown)
			UpdateHover(event.target, event);
	}
	if (!moved.isDown || !moved.dragSource || delta == Vector2(0.0f, 0.0f))
		return;
	if (!moved.isDragging)
	{
		if (glm::length(to - moved.start) < dragThreshold || !moved.dragSourceRef)
			return;
		// The finger moved at some time of the last frame, which is long on a slow phone.
		if (id >= 0 && app.clock.UnscaledTime() - app.clock.UnscaledDeltaTime() - moved.startTime < restTime)
		{
			PointerEvent press = event;
			press.position = moved.start;
			press.isSwipe = true;
			moved.dragSourceRef = moved.dragSource = FindDragSource(moved.dragSource, press);
			if (!moved.dragSource)
				return;
		}
		event.delta = to - moved.start;
		moved.isDragging = true;
		lastPress.Clear();
		event.dragged = moved.dragSourceRef;
		SceneObject *dragSource = moved.dragSource;
		// The drag cancels the press and the click, unless they belong to the drag source itself.
		if (moved.pressTarget && moved.pressTarget != dragSource)
		{
			SceneObject *pressTarget = std::exchange(moved.pressTarget, nullptr);
			Dispatch<IPointerUp>(pressTarget, true, [&](IPointerUp &listener) { listener.OnPointerUp(event); });
		}
		if (moved.clickTarget != dragSource->Identity())
			moved.clickTarget = 0;
		Dispatch<IDrag>(dragSource, false, [&](IDrag &listener) { listener.OnBeginDrag(event); });
	}
	PointerState &state = StateOf(id); // the vector may have been reallocated
	if (state.isDragging && state.dragSourceRef)
		Dispatch<IDrag>(state.dragSource, false, [&](IDrag &listener) { listener.OnDrag(event); });
}

void PointerDispatcher::HandleDown(PointerState &pressed, Key button)
{
	const int id = pressed.pointer;
	ui.HideFocus();
	if (button == Key::MouseLeft)
	{
		if (lastPress.HasSecondTapAt(pressed.position))
			return;
		lastPress.Set(pressed.position);
	}
	if (Popup *popup = ui.ActivePopup())
	{
		if (popup->PopupRect().Contains({pressed.position.x, ui.ScreenSize().y - pressed.position.y}))
			popup->OnPopupPointer(MakeEvent(pressed, button), true);
		else
			ui.ClosePopup();
		return;
	}
	if (pressed.isDown)
		HandleUp(pressed, button, true);
	const auto hits = HitsUnder(pressed);
	SceneObject *top = hits.empty() ? nullptr : hits.front();

	PointerState &state = StateOf(id);
	state.isDown = true;
	state.isDragging = false;
	state.start = state.position;
	state.startTime = app.clock.UnscaledTime();
	state.pressTargetRef = state.pressTarget = FindListener<IPointerDown>(top);
	const SceneObject *click = FindListener<IPointerClick>(top);
	state.clickTarget = click ? click->Identity() : 0;
	PointerEvent event = MakeEvent(state, button);
	event.target = top;
	state.dragSourceRef = state.dragSource = FindDragSource(top, event);

	if (button == Key::MouseLeft)
	{
		SceneObject *control = nullptr;
		for (SceneObject *ancestor = top; ancestor; ancestor = ancestor->Parent())
		{
			if (auto *found = ancestor->Get<Control>(); found && !control && found->IsUsable())
				control = ancestor;
			if (auto *window = ancestor->Get<Window>())
				window->BringToFront();
		}
		ui.SelectClicked(control, top);
		if (id >= 0)
			UpdateHover(top, event);
	}
	SceneObject *pressTarget = state.pressTarget;
	Dispatch<IPointerDown>(pressTarget, false, [&](IPointerDown &listener) { listener.OnPointerDown(event); });
}

void PointerDispatcher::HandleUp(PointerState &released, Key button, bool isCancelled)
{
	if (!released.isDown)
		return;
	released.isDown = false;
	const int id = released.pointer;
	PointerEvent event = MakeEvent(released, button);
	const auto hits = HitsUnder(released);
	SceneObject *top = hits.empty() ? nullptr : hits.front();
	event.target = top;
	event.isCancelled = isCancelled;
	const std::uint64_t clickTarget = std::exchange(released.clickTarget, 0);
	SceneObject *pressTarget = std::exchange(released.pressTarget, nullptr);
	Dispatch<IPointerUp>(pressTarget, true, [&](IPointerUp &listener) { listener.OnPointerUp(event); });

	SceneObject *click = FindListener<IPointerClick>(top);
	if (!isCancelled && click && clickTarget == click->Identity())
		Dispatch<IPointerClick>(click, false, [&](IPointerClick &listener) { listener.OnPointerClick(event); });

	if (StateOf(id).isDragging)
	{
		if (!isCancelled)
			Dispatch<IDrop>(FindListener<IDrop>(top), false, [&](IDrop &listener) { listener.OnDrop(event); });
		EndDrag(StateOf(id), event);
	}
	StateOf(id).dragSource = nullptr;
}

void PointerDispatcher::EndDrag(PointerState &state, PointerEvent &event)
{
	state.isDragging = false;
	SceneObject *dragSource = std::exchange(state.dragSource, nullptr);
	Dispatch<IDrag>(dragSource, true, [&](IDrag &listener) { listener.OnEndDrag(event); });
}

void PointerDispatcher::ReleaseDestroyedTargets()
{
	const auto isStale = [](const PointerState &state)
	{ return (state.pressTarget && !state.pressTargetRef) || (state.dragSource && !state.dragSourceRef); };
	// Searched anew each time, because a listener may destroy what another finger holds.
	for (auto state = std::ranges::find_if(states, isStale); state != states.end();
		 state = std::ranges::find_if(states, isStale))
	{
		PointerEvent event = MakeEvent(*state, Key::MouseLeft);
		if (state->pressTarget && !state->pressTargetRef)
		{
			SceneObject *pressTarget = std::exchange(state->pressTarget, nullptr);
			Dispatch<IPointerUp>(pressTarget, true, [&](IPointerUp &listener) { listener.OnPointerUp(event); });
		}
		if (state->dragSource && !state->dragSourceRef)
		{
			if (state->isDragging)
				EndDrag(*state, event);
			state->dragSource = nullptr;
		}
	}
}

}
