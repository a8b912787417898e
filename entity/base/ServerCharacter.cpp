#include "entity/base/ServerCharacter.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/dynamics3d/RigidBody.h"
#include "engine/ui/input/Input.h"
#include "engine/visual/scene/Camera.h"

namespace Talvaro
{

void ServerCharacter::Describe(ClassInfo<ServerCharacter> &c)
{
	c.Base<Component>();
	c.Fields<&ServerCharacter::controlCamera, &ServerCharacter::groundingDistance, &ServerCharacter::jumpHeight,
			 &ServerCharacter::gravityRate, &ServerCharacter::angularSpeed, &ServerCharacter::moveSpeed>();
}

RigidBody &ServerCharacter::Body()
{
	return Self().GetOrAdd<RigidBody>();
}

void ServerCharacter::OnCreate()
{
	Body().SetGravity(false);
}

void ServerCharacter::OnUpdate()
{
	const Input &input = App().Get<Input>();
	moveDirection = Zero;
	if (const Camera *camera = controlCamera)
		moveDirection =
			camera->Self().Forward() * input.Axis("Vertical") + camera->Self().Right() * input.Axis("Horizontal");
	moveDirection.y = 0.0f;
	moveDirection = Normalized(moveDirection);
	if (moveDirection == Zero && isGrounded)
		Body().SetVelocity({0.0f, Body().Velocity().y, 0.0f});
	if (!isJumping)
		isJumping = isGrounded && input.WasButtonPressed("Jump");
}

void ServerCharacter::OnCollision(const Collision &collision)
{
	if (collision.impulse.y > 0.0f)
		isGrounded = true;
}

void ServerCharacter::OnPhysicsStep()
{
	RigidBody &body = Body();
	const Vector3 velocity = body.Velocity();
	const float gravity = App().Get<PhysicsWorld>().Gravity().y;
	if (moveDirection != Zero)
	{
		const Vector3 change =
			glm::clamp(moveDirection * moveSpeed - velocity, Vector3(-moveSpeed), Vector3(moveSpeed));
		body.AddVelocity({change.x, 0.0f, change.z});
		SetRotation(RotateTowards(Rotation(), LookRotation(moveDirection), angularSpeed * DeltaTime()));
	}
	if (isGrounded && isJumping)
	{
		const float speed = std::sqrt(gravityRate * -2.0f * jumpHeight * gravity);
		body.SetVelocity({velocity.x, speed, velocity.z});
		isJumping = false;
	}
	if (std::abs(velocity.y) > groundingDistance)
		isGrounded = false;
	body.AddForce({0.0f, gravity * body.Mass() * gravityRate, 0.0f});
}

}
