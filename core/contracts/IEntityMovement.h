#pragma once

#include "core/actors/MovementState.h"
#include "core/contracts/IGameEntity.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

// The movement commands, implemented by entities, their movement components and vehicles.
class IEntityMovement : public virtual IGameEntity
{
public:
	virtual float StoppingDistance() const = 0; // a destination nearer than this counts as reached
	virtual void StopMove() = 0;
	virtual void KeyMovement(Vector3 moveDirection, MovementState movementState) = 0;
	virtual void PointClickMovement(Vector3 position) = 0;
	virtual void SetLookRotation(const Quaternion &rotation) = 0;
	virtual Quaternion GetLookRotation() const = 0;
	virtual void Teleport(Vector3 position) = 0;
	// The nearest ground position within `findDistance`, or `fromPosition` when none is found.
	virtual Vector3 FindGroundedPosition(Vector3 fromPosition, float findDistance) const = 0;
};

}
