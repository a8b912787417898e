#pragma once

#include "entity/movement/RigidBodyEntityMovement.h"

namespace Talvaro
{

// The movement of a boat. It floats on water of any depth, and can't be driven ashore.
class BoatEntityMovement : public RigidBodyEntityMovement
{
public:
	static void Describe(ClassInfo<BoatEntityMovement> &c);

protected:
	GroundState CheckGround() override;
	void Move(Vector3 direction) override;
	bool IsSwimming() const override { return false; }
};

}
