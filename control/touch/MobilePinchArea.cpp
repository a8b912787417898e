#include "control/touch/MobilePinchArea.h"

#include <glm/geometric.hpp>

#include "control/input/InputManager.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void MobilePinchArea::Describe(ClassInfo<MobilePinchArea> &c)
{
	c.Base<MobileTouchArea>();
	c.Fields<&MobilePinchArea::axisName, &MobilePinchArea::sensitivity>();
}

void MobilePinchArea::OnUpdate()
{
	if (!App().settings.isMobile)
	{
		const std::optional<Vector2> mouse = HeldMousePosition(Key::MouseRight);
		return mouse ? Pinch(*mouse, -*mouse) : EndPinch();
	}
	const std::vector<Touch> &gathered = GatherTouches();
	if (gathered.size() < 2)
		return EndPinch();
	const Touch &first = gathered[0], &second = gathered[1];
	if (IsZooming()) // from the deltas, since a third finger may have taken the place of one of the two
		previousSpan = glm::distance(first.position - first.delta, second.position - second.delta);
	if (IsZooming() || second.phase == TouchPhase::Began)
		Pinch(first.position, second.position);
}

void MobilePinchArea::Pinch(Vector2 first, Vector2 second)
{
	const float span = glm::distance(first, second);
	InputManager::SetAxis(axisName, (previousSpan.value_or(span) - span) * sensitivity * AxisScale);
	previousSpan = span;
}

void MobilePinchArea::EndPinch()
{
	if (std::exchange(previousSpan, std::nullopt))
		InputManager::SetAxisZero(axisName);
}

}
