#pragma once

#include <memory>

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

class PhysicsWorld;
struct BodyState;

enum class Freeze
{
	Nothing,
	Rotation,
	Everything,
};

// Moves its object, with all colliders on it and below, by forces. A kinematic one is moved by its object's place alone
// and pushes others aside; it costs a small part of a free one, so whatever this peer does not simulate itself should
// be kinematic. Setting the place of the object moves a free body there at once and keeps its velocity.
//
// On a peer with graphics a free body glides from step to step: from the end of the frame steps until the next frame's
// input its object is shown between its last two places. All physics, and the frame steps, see it where it is.
//
// A body that comes to rest falls asleep: its velocity is exactly zero until something touches or pushes it. Values
// that are no finite numbers, or beyond all reason, are refused with a log line.
class RigidBody : public Component
{
public:
	static void Describe(ClassInfo<RigidBody> &c);
	RigidBody();
	~RigidBody() override;

	float Mass() const { return mass; }
	void SetMass(float value);
	bool HasGravity() const { return useGravity; }
	void SetGravity(bool value);
	bool IsKinematic() const { return isKinematic; }
	void SetKinematic(bool value);
	Freeze Frozen() const { return freeze; }
	void SetFrozen(Freeze value);
	// Part of the velocity lost per second: each step multiplies it by 1 - drag * 0.02, never below 0.
	float Drag() const { return drag; }
	void SetDrag(float value);
	float AngularDrag() const { return angularDrag; }
	void SetAngularDrag(float value);

	// Units per second; zero for a kinematic one.
	Vector3 Velocity() const;
	void SetVelocity(Vector3 value);
	// Degrees per second about each axis.
	Vector3 AngularVelocity() const;
	void SetAngularVelocity(Vector3 value);

	// Mass counts for impulses and forces. Forces and torques hold for the next physics step only.
	void AddImpulse(Vector3 impulse);
	void AddVelocity(Vector3 change) { SetVelocity(Velocity() + change); }
	void AddForce(Vector3 force);
	void AddTorque(Vector3 torque);
	void AddRelativeTorque(Vector3 torque); // about the axes of the object

	// Rests, with a velocity of zero, until something touches or pushes it.
	void Sleep();
	void WakeUp();
	bool IsSleeping() const;

protected:
	void OnEnable() override;
	void OnDisable() override;

private:
	friend class PhysicsWorld;
	friend struct BodyState;

	float mass = 1.0f;
	float drag = 0.0f;
	float angularDrag = 0.05f;
	bool useGravity = true;
	bool isKinematic = false;
	Freeze freeze = Freeze::Nothing;

	Vector3 velocity = Zero; // while it takes no part
	Vector3 angularVelocity = Zero;
	std::unique_ptr<BodyState> state; // while it takes part
};

}
