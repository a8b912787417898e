#pragma once

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// A kinematic character controller using collide-and-slide: it slides along walls, climbs steps and stops at steep
// slopes, without forces. Uses the CapsuleCollider on its object, and adds one if there is none.
class CapsuleController : public Component
{
public:
	static void Describe(ClassInfo<CapsuleController> &c);

	float maxSlope = 45.0f; // degrees
	float maxStep = 0.3f;

	// Moves as far as collisions allow and returns the actual displacement.
	Vector3 Move(Vector3 distance);

	// Whether the last move ended on the ground.
	bool IsGrounded() const { return isGrounded; }

protected:
	void OnCreate() override;

private:
	bool isGrounded = false;
};

}
