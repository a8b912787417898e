#include "model/base/VehicleParts.h"

#include <algorithm>
#include <cmath>

#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"

namespace Talvaro
{

void RollingWheel::Describe(ClassInfo<RollingWheel> &c)
{
	c.Base<Component>();
	c.MainField<&RollingWheel::radius>();
}

void RollingWheel::OnEnable()
{
	lastPosition = Position();
}

void RollingWheel::OnLateUpdate()
{
	const Vector3 travelled = Position() - std::exchange(lastPosition, Position());
	if (travelled == Zero || !Self().Parent() || radius <= 0.0f)
		return;
	angle = std::fmod(angle + glm::degrees(glm::dot(travelled, Self().Parent()->Forward()) / radius), 360.0f);
	Self().SetLocalRotation(FromEuler({angle, 0.0f, 0.0f}));
}

void GroundAlignment::Describe(ClassInfo<GroundAlignment> &c)
{
	c.Base<Component>();
	c.Fields<&GroundAlignment::halfExtents, &GroundAlignment::reach>();
}

void GroundAlignment::OnCreate()
{
	restPosition = Self().LocalPosition();
}

void GroundAlignment::OnLateUpdate()
{
	if (!Self().Parent())
		return;
	const float front = GroundOffset(Forward * halfExtents.y), back = GroundOffset(Forward * -halfExtents.y);
	const float right = GroundOffset(Right * halfExtents.x), left = GroundOffset(Right * -halfExtents.x);
	const auto tilt = [](float rise, float halfRun) { return glm::degrees(std::atan2(rise, 2.0f * halfRun)); };
	const Quaternion rotation = FromEuler({tilt(back - front, halfExtents.y), 0.0f, tilt(right - left, halfExtents.x)});
	const float smoothing = 1.0f - std::exp(-14.0f * DeltaTime());
	Self().SetLocalRotation(Slerp(Self().LocalRotation(), rotation, smoothing));
	Self().SetLocalPosition(Lerp(Self().LocalPosition(), restPosition + Up * (0.5f * (left + right)), smoothing));
}

float GroundAlignment::GroundOffset(Vector3 offset) const
{
	// From the body outwards in steps, or what stands in front of a wall would stand on its top.
	constexpr float maxStep = 0.9f;
	const float steps = std::ceil(reach / maxStep), step = reach / steps;
	float height = 0.0f;
	for (float i = 1.0f; i <= steps; ++i)
	{
		const Vector3 place = Self().Parent()->ToWorld((restPosition + offset) * (i / steps)) + Up * (height + step);
		const auto hit = App().Get<PhysicsWorld>().Raycast(place, -Up, 2.0f * step, MaskOf(0), Triggers::Ignore);
		if (!hit || hit->Object()->IsDescendantOf(*Self().Parent()))
			return 0.0f;
		height += step - hit->distance;
	}
	return height;
}

}
