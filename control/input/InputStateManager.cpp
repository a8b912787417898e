#include "control/input/InputStateManager.h"

#include <algorithm>
#include <utility>

#include "control/input/InputManager.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/input/Input.h"

namespace Talvaro
{

InputStateManager::InputStateManager(std::string buttonName, float holdDuration)
	: buttonName(std::move(buttonName)), holdDuration(holdDuration)
{
}

InputStateManager::InputStateManager(int mouseButton, float holdDuration)
	: InputStateManager(static_cast<Key>(static_cast<int>(Key::MouseLeft) + std::clamp(mouseButton, 0, 4)),
						holdDuration)
{
}

InputStateManager::InputStateManager(Key keyCode, float holdDuration) : keyCode(keyCode), holdDuration(holdDuration) {}

void InputStateManager::OnUpdate(float deltaTime)
{
	const Input &input = Application::Current().Get<Input>();
	const bool isKey = keyCode != Key::None;
	const bool wentDown = isKey ? input.WasPressed(keyCode) : InputManager::GetButtonDown(buttonName);
	const bool wentUp = isKey ? input.WasReleased(keyCode) : InputManager::GetButtonUp(buttonName);
	const bool isHeld = isKey ? input.IsHeld(keyCode) : InputManager::GetButton(buttonName);

	lastDeltaTime = deltaTime;
	isPress = wentDown;
	isRelease = !isPress && (wentUp || isReleaseDue);
	// A simulated button reports its release a frame after it stops being held; the press lasts until then.
	isPressed = !isPress && !isRelease && (isHeld || wasHeld);
	isHold = false;
	isReleaseDue = wentDown && wentUp && !isHeld;
	wasHeld = isHeld;

	isHolding = isPress || isPressed;
	if (holdTime >= holdDuration)
	{
		isPress = isRelease = isPressed = false;
		isHold = !std::exchange(wasHoldReported, true);
	}
}

void InputStateManager::OnLateUpdate()
{
	if (isHolding)
		holdTime += lastDeltaTime;
	else
	{
		holdTime = 0.0f;
		wasHoldReported = false;
	}
}

}
