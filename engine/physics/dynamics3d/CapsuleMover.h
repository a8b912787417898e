#pragma once

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Moves its object by code, without forces, through a world of solid colliders: slides along walls, climbs steps and
// stops at steep slopes. Needs a CapsuleCollider beside it, which is added when missing.
class CapsuleMover : public Component
{
public:
	static void Describe(ClassInfo<CapsuleMover> &c);

	float maxSlope = 45.0f; // degrees
	float maxStep = 0.3f;

	// As far as the way is free; returns how far it came.
	Vector3 Move(Vector3 distance);

	// Whether the last move ended on the ground.
	bool IsGrounded() const { return isGrounded; }

protected:
	void OnCreate() override;

private:
	bool isGrounded = false;
};

}
