#pragma once

#include <string>

#include "engine/ui/input/Input.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

// A player's hands for tests: what they do goes the same way as what comes from a window, a frame for each step.
//
//   TestHands hands(peer);
//   hands.Click("Craft");
//   hands.Type("Maren");
//
// Objects are named like in references, "Buttons/Craft", and must be on the screen.
class TestHands
{
public:
	explicit TestHands(TestPeer &value) : peer(value) {}

	SceneObject &Find(const std::string &path);
	Vector2 MiddleOf(const std::string &path); // pixels of the screen

	void MoveTo(Vector2 point);
	void PointAt(const std::string &path) { MoveTo(MiddleOf(path)); }
	void Down(Key button = Key::MouseLeft);
	void Up(Key button = Key::MouseLeft);
	void Click(const std::string &path, Key button = Key::MouseLeft);
	void Drag(const std::string &from, Vector2 to); // in a few steps, and lets go
	void Drag(const std::string &from, const std::string &to) { Drag(from, MiddleOf(to)); }
	void Wheel(float notches);
	void Press(Key key, Key together = Key::None); // and lets go
	void Type(const std::string &text);

private:
	TestPeer &peer;
};

}
