#pragma once

#include <memory>

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"
#include "engine/physics/collision/Layers.h"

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

// A rigid body made of the colliders on its object and its descendants. A dynamic body is moved by the solver. A
// kinematic body follows its object's transform and pushes dynamic ones; it is far cheaper, so anything this peer
// doesn't simulate should be kinematic. Setting the object's transform teleports a dynamic body and keeps its velocity.
//
// On a peer with graphics, dynamic bodies are interpolated for rendering: from the end of the frame steps until the
// next frame's input, the object lies between its last two simulated poses. Physics and frame steps see the simulated
// pose.
//
// A body at rest goes to sleep: its velocity is exactly zero until a contact or force wakes it. Values that are not
// finite or out of range are logged and rejected.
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
	// Damping per second: each step multiplies the velocity by max(0, 1 - drag * 0.02).
	float Drag() const { return drag; }
	void SetDrag(float value);
	float AngularDrag() const { return angularDrag; }
	// Without friction the body slides along whatever it touches.
	void SetFriction(bool value);
	bool HasFriction() const { return hasFriction; }

	// Layers that this dynamic body passes through although the collision matrix lets them collide.
	LayerMask IgnoredLayers() const { return ignoredLayers; }
	void SetIgnoredLayers(LayerMask value);

	// Units per second; zero for a kinematic body.
	Vector3 Velocity() const;
	void SetVelocity(Vector3 value);
	// Degrees per second about each axis.
	Vector3 AngularVelocity() const;
	void SetAngularVelocity(Vector3 value);

	// Impulses and forces are divided by the mass. Forces and torques apply to the next physics step only.
	void AddImpulse(Vector3 impulse);
	void AddVelocity(Vector3 change) { SetVelocity(Velocity() + change); }
	void AddForce(Vector3 force);
	void AddTorque(Vector3 torque);
	void AddRelativeTorque(Vector3 torque); // in local space

	// Zeroes the velocity and sleeps until a contact or force wakes it.
	void Sleep();
	void WakeUp();
	bool IsSleeping() const;

	// Whether the last physics step left the body in contact with one plane of this normal, and with nothing else.
	bool TouchesOnly(Vector3 normal) const;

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
	bool hasFriction = true;
	Freeze freeze = Freeze::Nothing;
	LayerMask ignoredLayers = 0;

	Vector3 velocity = Zero; // used while there is no solver body
	Vector3 angularVelocity = Zero;
	std::unique_ptr<BodyState> state; // null while not running
};

}
