#pragma once

#include "core/actors/MovementState.h"
#include "model/animation/AnimationSets.h"

namespace Talvaro
{

struct MovementInputs
{
	bool isDead;
	float speedMultiplier;
	MovementState state;
	ExtraMovementState extraState;
};

// How a model plays its clips: through an Animator or through an AnimationPlayer. The model decides what plays and for
// how long.
class AnimationBackend
{
public:
	virtual ~AnimationBackend() = default;

	// Replaces the locomotion clips and rates. Unset ones are already resolved.
	virtual void SetClips(const CommonAnimations &animations) = 0;
	virtual void PlayMove(const MovementInputs &inputs) = 0;
	virtual void PlayHurt() = 0;
	virtual void PlayJump() = 0;

	// Whether actions, casts, flinches and jumps begin one frame after the request.
	virtual bool StartsNextFrame() const = 0;
	virtual void BeginAction(const AnimationClip &clip, float speed, bool isOnAllLayers) = 0;
	// Changes the speed of the playing action. False if the back end plays actions at normal speed only.
	virtual bool SetActionSpeed(float) { return false; }
	virtual void EndAction() = 0;
	virtual void BeginCast(const AnimationClip *clip, bool isOnAllLayers) = 0;
	virtual void EndCast() = 0;
};

}
