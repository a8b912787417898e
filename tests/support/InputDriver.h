#pragma once

#include <string>

#include "engine/ui/input/Input.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

// Simulates mouse and keyboard input in tests. Events take the same path as a window's, one frame per step.
//   InputDriver driver(peer);
//   driver.Click("Craft");
//   driver.Type("Maren");
// Objects are addressed by path, such as "Buttons/Craft", and must be laid out on screen.
class InputDriver
{
public:
	explicit InputDriver(TestPeer &value) : peer(value) {}

	SceneObject &Find(const std::string &path);
	Vector2 CenterOf(const std::string &path); // screen pixels

	void MoveTo(Vector2 point);
	void PointAt(const std::string &path) { MoveTo(CenterOf(path)); }
	void Down(Key button = Key::MouseLeft);
	void Up(Key button = Key::MouseLeft);
	void Click(const std::string &path, Key button = Key::MouseLeft);
	void Drag(const std::string &from, Vector2 to); // presses, moves in two steps and releases
	void Drag(const std::string &from, const std::string &to) { Drag(from, CenterOf(to)); }
	void Wheel(float notches);
	void Press(Key key, Key modifier = Key::None); // key down, then up
	void Type(const std::string &text);

private:
	TestPeer &peer;
};

}
