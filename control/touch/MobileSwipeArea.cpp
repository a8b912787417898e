#include "control/touch/MobileSwipeArea.h"

#include "control/input/InputManager.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void MobileSwipeArea::Describe(ClassInfo<MobileSwipeArea> &c)
{
	c.Base<MobileTouchArea>();
	c.Fields<&MobileSwipeArea::useAxisX, &MobileSwipeArea::useAxisY, &MobileSwipeArea::axisXName,
			 &MobileSwipeArea::axisYName, &MobileSwipeArea::xSensitivity, &MobileSwipeArea::ySensitivity>();
}

void MobileSwipeArea::OnUpdate()
{
	if (!App().settings.isMobile)
	{
		const std::optional<Vector2> mouse = HeldMousePosition(Key::MouseLeft);
		return mouse ? Swipe(*mouse) : EndSwipe();
	}
	const std::vector<Touch> &gathered = GatherTouches();
	if (gathered.size() != 1)
		return EndSwipe();
	const Touch &touch = gathered.front();
	if (touch.phase == TouchPhase::Began)
		previousTouchPosition.reset(); // another finger may have lifted in this very frame
	if (touch.phase == TouchPhase::Began || (IsDragging() && touch.phase != TouchPhase::Ended))
		Swipe(touch.position);
}

void MobileSwipeArea::Swipe(Vector2 position)
{
	const Vector2 delta = position - previousTouchPosition.value_or(position);
	previousTouchPosition = position;
	SetAxes(delta * Vector2(xSensitivity, ySensitivity) * AxisScale);
}

void MobileSwipeArea::EndSwipe()
{
	if (std::exchange(previousTouchPosition, std::nullopt))
		SetAxes({0.0f, 0.0f});
}

void MobileSwipeArea::SetAxes(Vector2 axes) const
{
	if (useAxisX)
		InputManager::SetAxis(axisXName, axes.x);
	if (useAxisY)
		InputManager::SetAxis(axisYName, axes.y);
}

}
