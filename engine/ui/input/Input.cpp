#include "engine/ui/input/Input.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/input/InputBindings.h"

namespace Talvaro
{

namespace
{

bool Contains(const std::vector<Key> &keys, Key key)
{
	return std::find(keys.begin(), keys.end(), key) != keys.end();
}

template <class M> auto *FindIn(M &map, std::string_view name)
{
	const auto found = std::find_if(map.begin(), map.end(), [&](const auto &entry) { return entry.first == name; });
	return found == map.end() ? nullptr : &found->second;
}

}

void InputBindings::Axis::Describe(ClassInfo<Axis> &c)
{
	c.Fields<&Axis::positive, &Axis::negative, &Axis::source, &Axis::scale, &Axis::speed>();
}

void InputBindings::Describe(ClassInfo<InputBindings> &c)
{
	c.Base<Asset>();
	c.Fields<&InputBindings::buttons, &InputBindings::axes>();
}

Input::Input(Application &value) : app(value)
{
	app.AddFrameCallback(FramePhase::Input, [this] { Update(); });
}

// --- Event queue

void Input::FeedPointer(Vector2 position)
{
	queue.push_back({.kind = RawEvent::Kind::Pointer, .position = position});
}
void Input::FeedMotion(Vector2 delta)
{
	queue.push_back({.kind = RawEvent::Kind::Motion, .position = delta});
}
void Input::FeedWheel(Vector2 notches)
{
	queue.push_back({.kind = RawEvent::Kind::Wheel, .position = notches});
}
void Input::FeedFocusLost()
{
	queue.push_back({.kind = RawEvent::Kind::FocusLost});
}

void Input::FeedKey(Key key, bool isDown, bool isRepeat)
{
	queue.push_back({.kind = RawEvent::Kind::Key, .key = key, .isDown = isDown, .isRepeat = isRepeat});
}

void Input::FeedText(std::string utf8)
{
	queue.push_back({.kind = RawEvent::Kind::Text, .text = std::move(utf8)});
}

void Input::FeedComposition(std::string utf8, int caret)
{
	queue.push_back({.kind = RawEvent::Kind::Composition, .number = caret, .text = std::move(utf8)});
}

void Input::FeedTouch(int finger, TouchPhase phase, Vector2 position)
{
	queue.push_back({.kind = RawEvent::Kind::Touch, .phase = phase, .number = finger, .position = position});
}

// --- Event processing

void Input::Update()
{
	pressedKeys.clear();
	releasedKeys.clear();
	motion = wheel = {0.0f, 0.0f};
	std::erase_if(touches, [](const Touch &touch) { return touch.phase == TouchPhase::Ended; });
	for (Touch &touch : touches)
	{
		touch.phase = TouchPhase::Stationary;
		touch.delta = {0.0f, 0.0f};
	}
	if (poll)
		poll();
	std::vector<RawEvent> events = std::exchange(queue, {});
	auto next = events.begin();
	for (; next != events.end() && !IsForNextFrame(*next); ++next)
		HandleEvent(*next);
	queue.insert(queue.begin(), std::make_move_iterator(next), std::make_move_iterator(events.end()));
	UpdateAxes();
}

bool Input::IsForNextFrame(const RawEvent &event) const
{
	constexpr Key buttons[] = {Key::MouseLeft, Key::MouseMiddle, Key::MouseRight};
	// Return may open or close a text field in this frame's update. What is typed after it must find that done.
	const bool followsReturn = std::ranges::any_of(std::initializer_list<Key>{Key::Return, Key::KeypadEnter},
												   [this](Key key) { return WasPressed(key) || WasReleased(key); });
	switch (event.kind)
	{
	case RawEvent::Kind::Pointer:
		return event.position != pointer &&
			   std::ranges::any_of(buttons, [this](Key button) { return WasPressed(button) || WasReleased(button); });
	case RawEvent::Kind::Key:
		return event.isDown && (followsReturn || (WasPressed(event.key) && !IsHeld(event.key)));
	case RawEvent::Kind::Text:
	case RawEvent::Kind::Composition:
		return followsReturn;
	case RawEvent::Kind::Touch:
		return event.phase == TouchPhase::Began &&
			   std::ranges::any_of(touches, [](const Touch &touch) { return touch.phase == TouchPhase::Ended; });
	default:
		return false;
	}
}

void Input::HandleEvent(const RawEvent &event)
{
	bool isConsumed = false;
	if (eventFilter)
		Detail::CallGuarded(nullptr, [&] { isConsumed = eventFilter(event); });
	switch (event.kind)
	{
	case RawEvent::Kind::Pointer:
		pointer = event.position;
		break;
	case RawEvent::Kind::Motion:
		motion += event.position;
		break;
	case RawEvent::Kind::Wheel:
		if (!isConsumed)
			wheel += event.position;
		break;
	case RawEvent::Kind::Key:
		if (event.isDown && !isConsumed && !Contains(heldKeys, event.key))
		{
			heldKeys.push_back(event.key);
			if (!event.isRepeat)
				pressedKeys.push_back(event.key);
		}
		else if (!event.isDown && std::erase(heldKeys, event.key) > 0)
			releasedKeys.push_back(event.key);
		break;
	case RawEvent::Kind::Touch:
	{
		auto touch =
			std::find_if(touches.begin(), touches.end(), [&](const Touch &t) { return t.finger == event.number; });
		if (touch == touches.end())
		{
			if (event.phase == TouchPhase::Ended)
				break;
			touches.push_back({.finger = event.number, .phase = TouchPhase::Began, .position = event.position});
			touch = touches.end() - 1;
		}
		touch->delta += event.position - touch->position;
		touch->position = event.position;
		if (touch->phase != TouchPhase::Began || event.phase == TouchPhase::Ended)
			touch->phase = event.phase;
		if (touch == touches.begin())
			pointer = event.position;
		break;
	}
	case RawEvent::Kind::FocusLost:
		releasedKeys.insert(releasedKeys.end(), heldKeys.begin(), heldKeys.end());
		heldKeys.clear();
		for (Touch &touch : touches)
			touch.phase = TouchPhase::Ended;
		break;
	default:
		break;
	}
}

// --- Queries

bool Input::IsHeld(Key key) const
{
	return Contains(heldKeys, key);
}
bool Input::WasPressed(Key key) const
{
	return Contains(pressedKeys, key);
}
bool Input::WasReleased(Key key) const
{
	return Contains(releasedKeys, key);
}

const InputBindings *Input::Bindings() const
{
	if (!bindings)
		bindings = app.content.Find<InputBindings>("InputBindings");
	return bindings;
}

bool Input::IsBoundToAny(std::string_view name, const std::vector<Key> &among) const
{
	const auto *keys = Bindings() ? FindIn(Bindings()->buttons, name) : nullptr;
	return keys && std::any_of(keys->begin(), keys->end(), [&](Key key) { return Contains(among, key); });
}

bool Input::IsButtonHeld(std::string_view name) const
{
	return IsBoundToAny(name, heldKeys);
}
bool Input::WasButtonPressed(std::string_view name) const
{
	return IsBoundToAny(name, pressedKeys);
}
bool Input::WasButtonReleased(std::string_view name) const
{
	return IsBoundToAny(name, releasedKeys);
}

float Input::RawAxis(std::string_view name) const
{
	const auto *axis = Bindings() ? FindIn(Bindings()->axes, name) : nullptr;
	if (!axis)
		return 0.0f;
	const auto isHeld = [&](const std::vector<Key> &keys)
	{ return std::any_of(keys.begin(), keys.end(), [&](Key key) { return Contains(heldKeys, key); }); };
	const float keys = static_cast<float>(isHeld(axis->positive)) - static_cast<float>(isHeld(axis->negative));
	const float delta = axis->source == AxisSource::MouseX   ? motion.x
						: axis->source == AxisSource::MouseY ? motion.y
						: axis->source == AxisSource::Wheel  ? wheel.y
															 : 0.0f;
	return keys + delta * axis->scale;
}

float Input::Axis(std::string_view name) const
{
	const auto *axis = Bindings() ? FindIn(Bindings()->axes, name) : nullptr;
	if (!axis || axis->source != AxisSource::None)
		return RawAxis(name);
	const float *value = FindIn(smoothedAxes, name);
	return value ? *value : 0.0f;
}

void Input::UpdateAxes()
{
	if (!Bindings())
		return;
	for (const auto &[name, axis] : Bindings()->axes)
	{
		if (axis.source != AxisSource::None)
			continue;
		float &value = smoothedAxes[name];
		const float target = RawAxis(name);
		if (target * value < 0.0f) // reversing direction snaps through zero
			value = 0.0f;
		value = MoveTowards(value, target, axis.speed * app.clock.UnscaledDeltaTime());
	}
}

std::string Input::Clipboard() const
{
	return readClipboard ? readClipboard() : localClipboard;
}

void Input::SetClipboard(const std::string &text)
{
	localClipboard = text;
	if (writeClipboard)
		writeClipboard(text);
}

}
