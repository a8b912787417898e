#include "tests/support/InputDriver.h"

#include <stdexcept>

#include "engine/core/text/Text.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"

namespace Talvaro
{

SceneObject &TestHands::Find(const std::string &path)
{
	const auto steps = Split(path, '/');
	SceneObject *object = peer->scenes.Find(steps.front());
	for (std::size_t i = 1; object && i < steps.size(); ++i)
		object = object->FindBelow(steps[i]);
	if (!object)
		throw std::runtime_error("there is no active object " + path);
	return *object;
}

Vector2 TestHands::MiddleOf(const std::string &path)
{
	auto &ui = peer->Get<Ui>();
	ui.LayoutNow();
	const auto *place = Find(path).Get<Place>();
	if (!place || !place->WasLaidOut())
		throw std::runtime_error(path + " is not on the screen");
	const Area &area = place->OnScreen();
	return {area.x + area.w / 2.0f, ui.ScreenSize().y - area.y - area.h / 2.0f};
}

void TestHands::MoveTo(Vector2 point)
{
	peer->Get<Input>().FeedPointer(point);
	peer.Frame();
}

void TestHands::Down(Key button)
{
	peer->Get<Input>().FeedKey(button, true);
	peer.Frame();
}

void TestHands::Up(Key button)
{
	peer->Get<Input>().FeedKey(button, false);
	peer.Frame();
}

void TestHands::Click(const std::string &path, Key button)
{
	PointAt(path);
	Down(button);
	Up(button);
}

void TestHands::Drag(const std::string &from, Vector2 to)
{
	const Vector2 start = MiddleOf(from);
	MoveTo(start);
	Down();
	MoveTo((start + to) / 2.0f);
	MoveTo(to);
	Up();
}

void TestHands::Wheel(float notches)
{
	peer->Get<Input>().FeedWheel({0.0f, notches});
	peer.Frame();
}

void TestHands::Press(Key key, Key together)
{
	auto &input = peer->Get<Input>();
	if (together != Key::None)
		input.FeedKey(together, true);
	input.FeedKey(key, true);
	peer.Frame();
	input.FeedKey(key, false);
	if (together != Key::None)
		input.FeedKey(together, false);
	peer.Frame();
}

void TestHands::Type(const std::string &text)
{
	peer->Get<Input>().FeedText(text);
	peer.Frame();
}

}
