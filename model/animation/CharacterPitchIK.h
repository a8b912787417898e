#pragma once

#include <string>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Animator;
class BaseCharacterEntity;
struct Pose;

// Bends one joint by the character's replicated look pitch, so that others see them aim up or down. It replaces the
// joint's animated rotation, so use a joint that clips leave alone.
class CharacterPitchIK : public Component
{
public:
	enum class Axis
	{
		X = 0,
		Y = 1,
		Z = 2,
	};

	static void Describe(ClassInfo<CharacterPitchIK> &c);

	Ref<Animator> animator; // default: the first on or below this object
	Axis axis = Axis::Z;
	std::string pitchBone = "UpperChest";
	Vector3 rotateOffset = Zero; // degrees, applied after the pitch
	bool inversePitch = true;
	float lerpDamping = 25.0f; // per second
	float maxAngle = 0.0f;     // degrees in either direction; 0: no limit

	// The rotation that the joint approaches at a pitch from 0 to 360 degrees.
	Quaternion TargetRotation(float pitch) const;

protected:
	void OnStart() override;

private:
	void Apply(Pose &pose);

	Ref<BaseCharacterEntity> characterEntity; // on this object or above
	Quaternion pitchRotation = IdentityRotation;
	double appliedAt = 0.0; // game time
	int joint = -1;
};

}
