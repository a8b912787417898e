#include "control/input/WorldPointer.h"

#include <algorithm>

#include <glm/geometric.hpp>

#include "engine/ui/input/Input.h"

namespace Talvaro
{

namespace
{

constexpr float dragDistance = 10.0f; // pixels
}

void WorldPointer::Update(const Input &input, double time, const std::function<bool(Vector2)> &isOverUi)
{
	wasPressed = input.WasPressed(Key::MouseLeft);
	wasReleased = input.WasReleased(Key::MouseLeft);
	isHeld = input.IsHeld(Key::MouseLeft);
	position = input.PointerPosition();
	if (wasPressed)
	{
		isGesture = false;
		pressPosition = position;
	}

	// A tap or swipe within one frame arrives with the phase Ended, so new touches are recognised by their ids.
	for (const Touch &touch : input.Touches())
	{
		const Vector2 landing = touch.position - touch.delta;
		if (std::find(knownFingers.begin(), knownFingers.end(), touch.finger) != knownFingers.end() ||
			isOverUi(landing))
			continue;
		isGesture = finger.has_value();
		if (!finger)
		{
			finger = touch.finger;
			wasPressed = true;
			pressPosition = landing;
		}
	}

	const std::optional<int> followed = std::exchange(finger, std::nullopt);
	knownFingers.clear();
	for (const Touch &touch : input.Touches())
	{
		const bool isDown = touch.phase != TouchPhase::Ended;
		if (isDown)
			knownFingers.push_back(touch.finger);
		if (touch.finger != followed)
			continue;
		position = touch.position;
		isHeld = isDown;
		wasReleased = !isDown;
		if (isDown)
			finger = followed;
	}
	if (wasPressed)
	{
		pressTime = heldTime = time;
		isDrag = false;
	}
	else if (isHeld)
		heldTime = time;
	isDrag = isDrag || glm::distance(pressPosition, position) > dragDistance;
}

}
