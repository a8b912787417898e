#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

class Input;

// The pointer that acts on the world: the left mouse button, or the first finger that lands outside the UI. So a tap
// still selects while another finger holds the joystick.
class WorldPointer
{
public:
	// Once per frame.
	void Update(const Input &input, const std::function<bool(Vector2)> &isOverUi);

	// A quick click is pressed and released in the same frame.
	bool WasPressed() const { return wasPressed; }
	bool WasReleased() const { return wasReleased; }
	bool IsHeld() const { return isHeld; }
	// Another finger has landed outside the UI during this press, which makes it a pinch.
	bool IsGesture() const { return isGesture; }
	Vector2 Position() const { return position; }
	// Too far from where the press began for a click.
	bool IsDrag() const;

private:
	std::optional<int> finger;
	std::vector<int> knownFingers; // those down in the last frame
	Vector2 position{0.0f, 0.0f}, pressPosition{0.0f, 0.0f};
	bool wasPressed = false, wasReleased = false, isHeld = false, isGesture = false;
};

}
