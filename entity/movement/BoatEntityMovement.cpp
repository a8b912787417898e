#include "entity/movement/BoatEntityMovement.h"

#include "engine/core/object/Describe.h"
#include "engine/physics/dynamics3d/RigidBody.h"

namespace Talvaro
{

void BoatEntityMovement::Describe(ClassInfo<BoatEntityMovement> &c)
{
	c.Base<RigidBodyEntityMovement>();
}

GroundState BoatEntityMovement::CheckGround()
{
	constexpr float strandedFraction = 0.1f; // of the capsule under water
	const GroundState state = RigidBodyEntityMovement::CheckGround();
	const bool isStranded = state == GroundState::OnGround && currentWaterThreshold < strandedFraction;
	return isStranded ? GroundState::BelowSteepGround : state; // it only slides back towards the water
}

void BoatEntityMovement::Move(Vector3 direction)
{
	RigidBodyEntityMovement::Move(direction);
	if (isUnderWater)
	{
		constexpr float floatSpeed = 1.0f; // after it has slid off the shore
		const Vector3 velocity = Body().Velocity();
		Body().SetVelocity({velocity.x, IsBelowSurface() ? floatSpeed : 0.0f, velocity.z});
	}
	if (IsGrounded())
		Body().SetDrag(30.0f);
}

}
