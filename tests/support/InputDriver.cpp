/*
 * Turns object paths into screen points and feeds pointer, key, wheel and text events to the
 * peer's Input, running a frame after each step so that one event is processed before the next
 * arrives. Clicks and drags are built from the same moves, presses and releases.
 */
#include "tests/support/InputDriver.h"

#include <stdexcept>

#include "engine/core/text/Text.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"

namespace Talvaro
{

SceneObject &InputDriver::Find(const std::string &path)
{
	const auto steps = Split(path, '/');
	SceneObject *object = peer->scenes.Find(steps.front());
	// Only the first step is looked up in the peer's scenes. Later ones are searched below the
	// object found so far, and a miss ends the loop with null.
	for (std::size_t i = 1; object && i < steps.size(); ++i)
		object = object->FindDescendant(steps[i]);
	if (!object)
		throw std::runtime_error("there is no active object " + path);
	return *object;
}

Vector2 InputDriver::CenterOf(const std::string &path)
{
	auto &ui = peer->Get<Ui>();
	ui.LayoutNow();
	const auto *rect = Find(path).Get<LayoutRect>();
	if (!rect || !rect->WasLaidOut())
		throw std::runtime_error(path + " is not on the screen");
	const UiRect &area = rect->ScreenRect();
	// Flips y, which the rect counts from the other edge: with a screen height of 720, y 100 and h
	// 40 give 720 - 100 - 20 = 600.
	return {area.x + area.w / 2.0f, ui.ScreenSize().y - area.y - area.h / 2.0f};
}

void InputDriver::MoveTo(Vector2 point)
{
	peer->Get<Input>().FeedPointer(point);
	peer.Frame();
}

void InputDriver::Down(Key button)
{
	peer->Get<Input>().FeedKey(button, true);
	peer.Frame();
}

void InputDriver::Up(Key button)
{
	peer->Get<Input>().FeedKey(button, false);
	peer.Frame();
}

void InputDriver::Click(const std::string &path, Key button)
{
	PointAt(path);
	Down(button);
	Up(button);
}

void InputDriver::Drag(const std::string &from, Vector2 to)
{
	const Vector2 start = CenterOf(from);
	MoveTo(start);
	Down();
	MoveTo((start + to) / 2.0f);
	MoveTo(to);
	Up();
}

void InputDriver::Wheel(float notches)
{
	peer->Get<Input>().FeedWheel({0.0f, notches});
	peer.Frame();
}

void InputDriver::Press(Key key, Key modifier)
{
	auto &input = peer->Get<Input>();
	if (modifier != Key::None)
		input.FeedKey(modifier, true);
	// Fed after the modifier but in the same frame, so the modifier is already down when the key
	// arrives.
	input.FeedKey(key, true);
	peer.Frame();
	input.FeedKey(key, false);
	if (modifier != Key::None)
		input.FeedKey(modifier, false);
	peer.Frame();
}

void InputDriver::Type(const std::string &text)
{
	peer->Get<Input>().FeedText(text);
	peer.Frame();
}

}
