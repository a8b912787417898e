#include "control/touch/MobileSwipeArea.h"

#include "control/input/InputManager.h"
#include "control/touch/MobileInputButton.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Ui.h"

namespace Talvaro
{

void MobileSwipeArea::Describe(ClassInfo<MobileSwipeArea> &c)
{
	c.Base<MobileTouchArea>();
	c.Fields<&MobileSwipeArea::useAxisX, &MobileSwipeArea::useAxisY, &MobileSwipeArea::axisXName,
			 &MobileSwipeArea::axisYName, &MobileSwipeArea::xSensitivity, &MobileSwipeArea::ySensitivity,
			 &MobileSwipeArea::startButtons>();
}

void MobileSwipeArea::OnUpdate()
{
	if (!App().settings.isMobile)
	{
		const std::optional<Vector2> mouse = HeldMousePosition(Key::MouseLeft);
		return mouse ? Swipe(*mouse) : EndSwipe();
	}
	const std::vector<Touch> &gathered = GatherTouches();
	const Touch *fromButton = gathered.empty() ? TouchOnStartButton() : nullptr;
	if (gathered.size() != 1 && !fromButton)
		return EndSwipe();
	const Touch &touch = fromButton ? *fromButton : gathered.front();
	if (auto *ownButton = Get<MobileInputButton>(); fromButton && ownButton && !std::exchange(isFromButton, true))
		InputManager::SetButtonDown(ownButton->keyName);
	if (touch.phase == TouchPhase::Began || finger != touch.finger)
		previousTouchPosition.reset(); // another finger may have lifted in this very frame
	finger = touch.finger;
	if (touch.phase == TouchPhase::Began || ((IsDragging() || fromButton) && touch.phase != TouchPhase::Ended))
		Swipe(touch.position);
}

void MobileSwipeArea::Swipe(Vector2 position)
{
	const Vector2 delta = position - previousTouchPosition.value_or(position);
	previousTouchPosition = position;
	SetAxes(delta * Vector2(xSensitivity, ySensitivity) * AxisScale);
}

const Touch *MobileSwipeArea::TouchOnStartButton() const
{
	for (const Touch &touch : App().Get<Input>().Touches())
		for (const SceneObject *hit : App().Get<Ui>().HitTest(touch.position))
			if (std::ranges::any_of(startButtons, [&](const Ref<SceneObject> &button)
									{ return button && hit->IsDescendantOf(*button); }))
				return &touch;
	return nullptr;
}

void MobileSwipeArea::EndSwipe()
{
	if (std::exchange(isFromButton, false))
		InputManager::SetButtonUp(Get<MobileInputButton>()->keyName);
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
