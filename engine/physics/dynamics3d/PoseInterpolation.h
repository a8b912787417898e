#pragma once

#include <utility>

#include "engine/core/scene/SceneObject.h"

namespace Talvaro
{

// Render interpolation: moves a body's object between the poses of its last two fixed steps, so that motion is smooth
// at any frame rate. Internal to engine/physics.
class PoseInterpolation
{
public:
	// Call Step after each physics step, and Teleport for a new body and after an outside move, which must not be
	// interpolated.
	void Step(const SceneObject &object) { previous = std::exchange(current, PoseOf(object)); }
	void Teleport(const SceneObject &object) { previous = current = PoseOf(object); }

	// Applies the interpolated pose. `rotates`: the body also drives the rotation.
	void Begin(SceneObject &object, float fraction, bool rotates)
	{
		if (object.Position() != current.position || previous.position == current.position)
			return; // teleported, or at rest
		isActive = true;
		const bool interpolatesRotation = rotates && object.Rotation() == current.rotation;
		object.SetPositionAndRotation(Lerp(previous.position, current.position, fraction),
									  interpolatesRotation ? Slerp(previous.rotation, current.rotation, fraction)
														   : object.Rotation());
		interpolated = PoseOf(object); // read back, since a parent transform adds rounding
	}

	// Restores the simulated pose, but keeps a position or rotation that other code set since Begin.
	void End(SceneObject &object, bool rotates)
	{
		if (!std::exchange(isActive, false))
			return;
		if (object.Position() == interpolated.position)
			object.SetPosition(current.position);
		if (rotates && object.Rotation() == interpolated.rotation)
			object.SetRotation(current.rotation);
	}

	bool IsActive() const { return isActive; }

private:
	struct BodyPose
	{
		Vector3 position = Zero;
		Quaternion rotation = IdentityRotation;
	};
	static BodyPose PoseOf(const SceneObject &object) { return {object.Position(), object.Rotation()}; }

	BodyPose previous, current, interpolated;
	bool isActive = false;
};

}
