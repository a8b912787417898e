#pragma once

#include "core/actors/MovementState.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

// A model that animates its entity's locomotion. The entity updates it every frame on clients.
class IMoveableModel
{
public:
	virtual void SetMoveAnimationSpeedMultiplier(float multiplier) = 0;
	virtual void SetMovementState(MovementState movementState, ExtraMovementState extraMovementState,
								  Vector2 direction2D) = 0;

protected:
	~IMoveableModel() = default;
};

// A model with a jump animation.
class IJumppableModel
{
public:
	virtual void PlayJumpAnimation() = 0;

protected:
	~IJumppableModel() = default;
};

}
