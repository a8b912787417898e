#pragma once

#include <string>

#include "engine/ui/input/Keys.h"

namespace Talvaro
{

// Tells a tap of one button from a long hold. Call OnUpdate before reading the flags and OnLateUpdate at the end of the
// frame. Once a press has become a hold, it reports nothing more, not even its release.
class InputStateManager
{
public:
	// `holdDuration` is in seconds.
	explicit InputStateManager(std::string buttonName, float holdDuration = 1.0f); // through the InputManager
	explicit InputStateManager(int mouseButton, float holdDuration = 1.0f);        // 0 left, 1 right, 2 middle
	explicit InputStateManager(Key keyCode, float holdDuration = 1.0f);

	void OnUpdate(float deltaTime);
	void OnLateUpdate();

	bool IsPress() const { return isPress; }     // went down in this frame
	bool IsRelease() const { return isRelease; } // went up before the hold duration
	bool IsPressed() const { return isPressed; } // still down
	bool IsHold() const { return isHold; }       // reached the hold duration in this frame

private:
	std::string buttonName;
	Key keyCode = Key::None; // if set, replaces buttonName
	float holdDuration;

	bool isPress = false, isRelease = false, isPressed = false, isHold = false;
	bool isHolding = false;
	bool wasHoldReported = false;
	bool wasHeld = false;      // the source's own state at the last poll
	bool isReleaseDue = false; // of a tap that began and ended within one frame
	float holdTime = 0.0f, lastDeltaTime = 0.0f;
};

}
