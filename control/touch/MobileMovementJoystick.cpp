#include "control/touch/MobileMovementJoystick.h"

#include <algorithm>
#include <vector>

#include <glm/geometric.hpp>

#include "control/input/InputManager.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Canvas.h"

namespace Talvaro
{

namespace
{

struct JoystickTouches
{
	std::vector<int> fingers;
};

}

void MobileMovementJoystick::Describe(ClassInfo<MobileMovementJoystick> &c)
{
	c.Base<Component>();
	c.Fields<&MobileMovementJoystick::movementRange, &MobileMovementJoystick::useAxisX,
			 &MobileMovementJoystick::useAxisY, &MobileMovementJoystick::axisXName, &MobileMovementJoystick::axisYName,
			 &MobileMovementJoystick::fixControllerPosition, &MobileMovementJoystick::interactable,
			 &MobileMovementJoystick::setAsLastSiblingOnDrag, &MobileMovementJoystick::hideWhileIdle,
			 &MobileMovementJoystick::movementBackground, &MobileMovementJoystick::movementController>();
}

bool MobileMovementJoystick::IsJoystickTouch(int finger)
{
	const std::vector<int> &fingers = Application::Current().Get<JoystickTouches>().fingers;
	return std::find(fingers.begin(), fingers.end(), finger) != fingers.end();
}

void MobileMovementJoystick::OnPointerDown(const PointerEvent &event)
{
	if (!interactable || IsDragging() || !movementController)
		return;
	// Read here and not at the start: the layout places the parts only when they are first drawn.
	restingKnobPosition = movementController->LocalPosition();
	const Vector3 resting = movementController->Position();
	const Vector3 start = fixControllerPosition ? resting : Vector3(event.position, resting.z);
	if (movementBackground)
	{
		restingBackgroundPosition = movementBackground->LocalPosition();
		movementBackground->SetPosition(movementBackground->Position() + start - resting);
	}
	movementController->SetPosition(start);
	defaultSiblingIndex = Self().SiblingIndex();
	if (setAsLastSiblingOnDrag && Self().Parent())
		Self().SetSiblingIndex(static_cast<int>(Self().Parent()->Children().size()));

	startDragPosition = currentPosition = start;
	pointer = event.pointer;
	++dragCount;
	App().Get<JoystickTouches>().fingers.push_back(event.pointer);
	SetAxes({0.0f, 0.0f});
	UpdateOpacity();
}

void MobileMovementJoystick::OnPointerUp(const PointerEvent &event)
{
	if (pointer == event.pointer)
		EndDrag();
}

void MobileMovementJoystick::OnDrag(const PointerEvent &event)
{
	if (pointer != event.pointer || !movementController)
		return;
	currentPosition = event.position;
	const auto range = static_cast<float>(std::max(movementRange, 1));
	Vector2 offset = event.position - startDragPosition;
	if (const float length = glm::length(offset); length > range)
		offset *= range / length;
	offset *= Vector2(useAxisX, useAxisY);
	movementController->SetPosition({startDragPosition + offset, movementController->Position().z});
	SetAxes(offset / range);
}

void MobileMovementJoystick::OnStart()
{
	canvasGroup = &GetOrAdd<CanvasGroup>();
	defaultCanvasGroupAlpha = canvasGroup->Opacity();
	UpdateOpacity();
}

void MobileMovementJoystick::OnDisable()
{
	if (IsDragging())
		EndDrag();
}

void MobileMovementJoystick::EndDrag()
{
	std::erase(App().Get<JoystickTouches>().fingers, *pointer);
	pointer.reset();
	if (setAsLastSiblingOnDrag && !IsDestroyed())
		Self().SetSiblingIndex(defaultSiblingIndex);
	if (movementBackground)
		movementBackground->SetLocalPosition(restingBackgroundPosition);
	if (movementController)
		movementController->SetLocalPosition(restingKnobPosition);
	SetAxes({0.0f, 0.0f});
	UpdateOpacity();
}

void MobileMovementJoystick::SetAxes(Vector2 axes) const
{
	if (useAxisX)
		InputManager::SetAxis(axisXName, axes.x);
	if (useAxisY)
		InputManager::SetAxis(axisYName, axes.y);
}

void MobileMovementJoystick::UpdateOpacity() const
{
	if (canvasGroup)
		canvasGroup->SetOpacity(hideWhileIdle && !IsDragging() ? 0.0f : defaultCanvasGroupAlpha);
}

}
