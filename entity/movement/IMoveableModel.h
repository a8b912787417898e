#pragma once

#include "core/actors/MovementState.h"
#include "engine/core/math/Maths.h"

// What a model can show of its entity's movement.
namespace Talvaro
{

class IMoveableModel
{
public:
	virtual void SetMoveAnimationSpeedMultiplier(float multiplier) = 0;
	virtual void SetMovementState(MovementState movementState, ExtraMovementState extraMovementState,
								  Vector2 direction2D) = 0;

protected:
	~IMoveableModel() = default;
};

class IJumppableModel
{
public:
	virtual void PlayJumpAnimation() = 0;

protected:
	~IJumppableModel() = default;
};

}
