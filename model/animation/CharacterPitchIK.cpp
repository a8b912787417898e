/*
 * Turns one joint of a skinned character towards its look pitch. OnStart finds the character, the
 * animator and the joint, then hooks Apply into the animator's inverse kinematics event. Each call
 * of Apply moves a remembered rotation closer to TargetRotation and writes it into the pose.
 */
#include "model/animation/CharacterPitchIK.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/animation/Animator.h"
#include "engine/visual/animation/SkinnedRenderer.h"
#include "entity/character/BaseCharacterEntity.h"

namespace Talvaro
{

void CharacterPitchIK::Describe(ClassInfo<CharacterPitchIK> &c)
{
	c.Base<Component>();
	c.Fields<&CharacterPitchIK::animator, &CharacterPitchIK::axis, &CharacterPitchIK::pitchBone,
			 &CharacterPitchIK::rotateOffset, &CharacterPitchIK::inversePitch, &CharacterPitchIK::lerpDamping,
			 &CharacterPitchIK::maxAngle>();
}

Quaternion CharacterPitchIK::TargetRotation(float pitch) const
{
	// Pitches from 180 up count as negative angles. With a limit of 60, 90 becomes 60 and 270
	// becomes 300, which is -60; 350 stays as it is. The limit is applied before the sign is
	// inverted.
	if (maxAngle > 0.0f)
		pitch = pitch >= 180.0f ? std::max(pitch, 360.0f - maxAngle) : std::min(pitch, maxAngle);
	const Vector3 direction = axis == Axis::X ? -Right : axis == Axis::Y ? Up : axis == Axis::Z ? Forward : Zero;
	return FromEuler(direction * (inversePitch ? -pitch : pitch)) * FromEuler(rotateOffset);
}

void CharacterPitchIK::OnStart()
{
	characterEntity = GetInParents<BaseCharacterEntity>();
	if (!animator)
		animator = GetInChildren<Animator>(true);
	const auto *renderer = animator ? animator->Get<SkinnedRenderer>() : nullptr;
	joint = renderer && renderer->rig ? renderer->rig->GetSkeleton().FindJoint(pitchBone) : -1;
	// Disabling comes before the hook is added, so Apply can rely on a valid joint index.
	if (!characterEntity || joint < 0)
		return SetEnabled(false);
	animator->onInverseKinematics.Add(this, &CharacterPitchIK::Apply);
}

// The smoothing runs here, not in an update of its own, so that it costs nothing where no poses are computed.
void CharacterPitchIK::Apply(Pose &pose)
{
	const double now = App().clock.Time();
	// The time is taken before the early return, so that a pause or death does not add up to one
	// large step afterwards.
	const auto seconds = static_cast<float>(now - std::exchange(appliedAt, now));
	if (!IsRunning() || !characterEntity || characterEntity->IsDead())
		return;
	// At a damping of 25 and a step of 0.02 seconds the factor is 0.5, which covers half of the
	// remaining turn.
	pitchRotation = Lerp(pitchRotation, TargetRotation(characterEntity->Pitch()), lerpDamping * seconds);
	pose.rotations[joint] = pitchRotation;
}

}
