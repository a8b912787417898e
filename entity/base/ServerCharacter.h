#pragma once

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/TriggerListener.h"

namespace Talvaro
{

class Camera;
class RigidBody;

// A keyboard-controlled spectator for the operator of a server with a window. It is local and never replicated.
class ServerCharacter : public Component, public CollisionListener
{
public:
	static void Describe(ClassInfo<ServerCharacter> &c);

	Ref<Camera> controlCamera; // movement input is relative to this camera
	float groundingDistance = 0.1f;
	float jumpHeight = 2.0f;
	float gravityRate = 1.0f;
	float angularSpeed = 120.0f; // degrees per second
	float moveSpeed = 8.0f;

	void OnCollision(const Collision &collision) override;

protected:
	void OnCreate() override;
	void OnUpdate() override;
	void OnPhysicsStep() override;

private:
	RigidBody &Body();

	Vector3 moveDirection = Zero;
	bool isJumping = false;
	bool isGrounded = false;
};

}
