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
	static constexpr double HoldDuration = 0.5; // seconds; a longer press is no click

	// Once per frame, with the unscaled time.
	void Update(const Input &input, double time, const std::function<bool(Vector2)> &isOverUi);

	// A quick click is pressed and released in the same frame.
	bool WasPressed() const { return wasPressed; }
	bool WasReleased() const { return wasReleased; }
	bool IsHeld() const { return isHeld; }
	// Another finger has landed outside the UI during this press, which makes it a pinch.
	bool IsGesture() const { return isGesture; }
	Vector2 Position() const { return position; }
	Vector2 PressPosition() const { return pressPosition; } // may differ in the frame of the press already
	bool IsDrag() const { return isDrag; } // this press has moved too far for a click
	bool IsHold() const { return heldTime - pressTime > HoldDuration; }
	bool WasClicked() const { return wasReleased && !isDrag && !isGesture && !IsHold(); }

private:
	std::optional<int> finger;
	std::vector<int> knownFingers; // those down in the last frame
	Vector2 position{0.0f, 0.0f}, pressPosition{0.0f, 0.0f};
	double pressTime = 0.0;
	double heldTime = 0.0; // when it was last seen held; a release may lie anywhere in a long frame
	bool wasPressed = false, wasReleased = false, isHeld = false, isGesture = false, isDrag = false;
};

}
