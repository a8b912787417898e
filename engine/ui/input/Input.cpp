#include "engine/ui/input/Input.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/input/InputBindings.h"

namespace Talvaro
{

namespace
{

bool Has(const std::vector<Key> &keys, Key key)
{
	return std::find(keys.begin(), keys.end(), key) != keys.end();
}

template <class M> auto *FindIn(M &map, std::string_view name)
{
	const auto found = std::find_if(map.begin(), map.end(), [&](const auto &entry) { return entry.first == name; });
	return found == map.end() ? nullptr : &found->second;
}

}

void Controls::Axis::Describe(ClassInfo<Axis> &c)
{
	c.Field("more", &Axis::more);
	c.Field("less", &Axis::less);
	c.Field("motion", &Axis::motion);
	c.Field("scale", &Axis::scale);
	c.Field("speed", &Axis::speed);
}

void Controls::Describe(ClassInfo<Controls> &c)
{
	c.Base<Asset>();
	c.Field("buttons", &Controls::buttons);
	c.Field("axes", &Controls::axes);
}

Input::Input(Application &value) : app(value)
{
	app.AddWork(FramePart::Input, [this] { Take(); });
}

// --- feeding

void Input::FeedPointer(Vector2 position)
{
	steps.push_back({.kind = Step::Kind::Pointer, .place = position});
}
void Input::FeedMotion(Vector2 delta)
{
	steps.push_back({.kind = Step::Kind::Motion, .place = delta});
}
void Input::FeedWheel(Vector2 notches)
{
	steps.push_back({.kind = Step::Kind::Wheel, .place = notches});
}
void Input::FeedFocusLost()
{
	steps.push_back({.kind = Step::Kind::FocusLost});
}

void Input::FeedKey(Key key, bool isDown, bool isRepeat)
{
	steps.push_back({.kind = Step::Kind::Key, .key = key, .isDown = isDown, .isRepeat = isRepeat});
}

void Input::FeedText(std::string utf8)
{
	steps.push_back({.kind = Step::Kind::Text, .text = std::move(utf8)});
}

void Input::FeedComposition(std::string utf8, int caret)
{
	steps.push_back({.kind = Step::Kind::Composition, .number = caret, .text = std::move(utf8)});
}

void Input::FeedTouch(int finger, TouchPhase phase, Vector2 position)
{
	steps.push_back({.kind = Step::Kind::Touch, .phase = phase, .number = finger, .place = position});
}

// --- taking

void Input::Take()
{
	wentDown.clear();
	wentUp.clear();
	motion = wheel = {0.0f, 0.0f};
	std::erase_if(touches, [](const Touch &touch) { return touch.phase == TouchPhase::Ended; });
	for (Touch &touch : touches)
	{
		touch.phase = TouchPhase::Stationary;
		touch.delta = {0.0f, 0.0f};
	}
	if (poll)
		poll();
	for (const Step &step : std::exchange(steps, {}))
		TakeStep(step);
	UpdateAxes();
}

void Input::TakeStep(const Step &step)
{
	bool isTaken = false;
	if (onStep)
		Detail::CallGuarded(nullptr, [&] { isTaken = onStep(step); });
	switch (step.kind)
	{
	case Step::Kind::Pointer:
		pointer = step.place;
		break;
	case Step::Kind::Motion:
		motion += step.place;
		break;
	case Step::Kind::Wheel:
		if (!isTaken)
			wheel += step.place;
		break;
	case Step::Kind::Key:
		if (step.isDown && !isTaken && !Has(held, step.key))
		{
			held.push_back(step.key);
			wentDown.push_back(step.key);
		}
		else if (!step.isDown && std::erase(held, step.key) > 0)
			wentUp.push_back(step.key);
		break;
	case Step::Kind::Touch:
	{
		auto touch =
			std::find_if(touches.begin(), touches.end(), [&](const Touch &t) { return t.finger == step.number; });
		if (touch == touches.end())
		{
			if (step.phase == TouchPhase::Ended)
				break;
			touches.push_back({.finger = step.number, .phase = TouchPhase::Began, .position = step.place});
			touch = touches.end() - 1;
		}
		touch->delta += step.place - touch->position;
		touch->position = step.place;
		if (touch->phase != TouchPhase::Began || step.phase == TouchPhase::Ended)
			touch->phase = step.phase;
		if (touch == touches.begin())
			pointer = step.place;
		break;
	}
	case Step::Kind::FocusLost:
		wentUp.insert(wentUp.end(), held.begin(), held.end());
		held.clear();
		for (Touch &touch : touches)
			touch.phase = TouchPhase::Ended;
		break;
	default:
		break;
	}
}

// --- state

bool Input::IsHeld(Key key) const
{
	return Has(held, key);
}
bool Input::WentDown(Key key) const
{
	return Has(wentDown, key);
}
bool Input::WentUp(Key key) const
{
	return Has(wentUp, key);
}

const Controls *Input::Table() const
{
	if (!table)
		table = app.content.Find<Controls>("Controls");
	return table;
}

bool Input::AnyOf(std::string_view name, const std::vector<Key> &among) const
{
	const auto *keys = Table() ? FindIn(Table()->buttons, name) : nullptr;
	return keys && std::any_of(keys->begin(), keys->end(), [&](Key key) { return Has(among, key); });
}

bool Input::IsButtonHeld(std::string_view name) const
{
	return AnyOf(name, held);
}
bool Input::ButtonWentDown(std::string_view name) const
{
	return AnyOf(name, wentDown);
}
bool Input::ButtonWentUp(std::string_view name) const
{
	return AnyOf(name, wentUp);
}

float Input::RawAxis(std::string_view name) const
{
	const auto *axis = Table() ? FindIn(Table()->axes, name) : nullptr;
	if (!axis)
		return 0.0f;
	const auto isHeld = [&](const std::vector<Key> &keys)
	{ return std::any_of(keys.begin(), keys.end(), [&](Key key) { return Has(held, key); }); };
	const float keys = static_cast<float>(isHeld(axis->more)) - static_cast<float>(isHeld(axis->less));
	const float moved = axis->motion == Motion::MouseX   ? motion.x
						: axis->motion == Motion::MouseY ? motion.y
						: axis->motion == Motion::Wheel  ? wheel.y
														 : 0.0f;
	return keys + moved * axis->scale;
}

float Input::Axis(std::string_view name) const
{
	const auto *axis = Table() ? FindIn(Table()->axes, name) : nullptr;
	if (!axis || axis->motion != Motion::None)
		return RawAxis(name);
	const float *value = FindIn(smoothed, name);
	return value ? *value : 0.0f;
}

void Input::UpdateAxes()
{
	if (!Table())
		return;
	for (const auto &[name, axis] : Table()->axes)
	{
		if (axis.motion != Motion::None)
			continue;
		float &value = smoothed[name];
		const float wanted = RawAxis(name);
		if (wanted * value < 0.0f) // turning round begins at once
			value = 0.0f;
		value = MoveTowards(value, wanted, axis.speed * app.clock.UnscaledDeltaTime());
	}
}

std::string Input::Clipboard() const
{
	return readClipboard ? readClipboard() : ownClipboard;
}

void Input::SetClipboard(const std::string &text)
{
	ownClipboard = text;
	if (writeClipboard)
		writeClipboard(text);
}

}
