#include "entity/movement/RigidBodyEntityMovement2D.h"

#include <algorithm>

#include <glm/geometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/net/replication/NetworkSetup.h"
#include "engine/net/replication/NetworkTransform.h"
#include "engine/physics/dynamics2d/RigidBody2D.h"

namespace Talvaro
{

namespace
{
constexpr Vector2 nowhere{0.0f, 0.0f};
constexpr float leastInput = 0.5f; // a stick rests a little beside its middle
}

void RigidBodyEntityMovement2D::Describe(ClassInfo<RigidBodyEntityMovement2D> &c)
{
	c.Base<BaseEntityMovement>();
	c.Field("stoppingDistance", &RigidBodyEntityMovement2D::stoppingDistance);
}

void RigidBodyEntityMovement2D::EntityAwake()
{
	BaseEntityMovement::EntityAwake();
	body = &Self().GetOrAdd<RigidBody2D>();
	body->SetGravityScale(0.0f);
	body->SetVelocity(nowhere);
}

void RigidBodyEntityMovement2D::EntityOnSetup(NetworkSetup &net)
{
	// Clients count these by position: add at the end only.
	net.Function(*this, RunsOn::Server, "NetFuncPointClickMovement",
				 &RigidBodyEntityMovement2D::NetFuncPointClickMovement);
	net.Function(*this, RunsOn::Server, "NetFuncKeyMovement", &RigidBodyEntityMovement2D::NetFuncKeyMovement);
	net.Function(*this, RunsOn::Server, "StopMove", &RigidBodyEntityMovement2D::StopMove);
}

void RigidBodyEntityMovement2D::ComponentOnEnable()
{
	BaseEntityMovement::ComponentOnEnable();
	body->SetFrozen(Freeze::Rotation);
}

void RigidBodyEntityMovement2D::ComponentOnDisable()
{
	BaseEntityMovement::ComponentOnDisable();
	body->SetFrozen(Freeze::Everything);
}

void RigidBodyEntityMovement2D::StopMove()
{
	currentDestination.reset();
	body->SetVelocity(nowhere);
	if (IsOwnerClient() && !IsServer())
		Call(&RigidBodyEntityMovement2D::StopMove);
}

void RigidBodyEntityMovement2D::KeyMovement(Vector3 moveDirection, MovementState)
{
	if (!CacheEntity().CanMove())
		return;
	const Vector2 direction(moveDirection);
	if (MustAskServer())
		Call(&RigidBodyEntityMovement2D::NetFuncKeyMovement, PackedDirection2D(direction));
	else
		TakeInput(direction);
}

void RigidBodyEntityMovement2D::NetFuncKeyMovement(PackedDirection2D direction)
{
	if (CacheEntity().CanMove())
		TakeInput(direction);
}

void RigidBodyEntityMovement2D::TakeInput(Vector2 direction)
{
	tempInputDirection = direction;
	if (direction != nowhere)
		currentDestination.reset();
}

void RigidBodyEntityMovement2D::PointClickMovement(Vector3 position)
{
	if (!CacheEntity().CanMove())
		return;
	if (MustAskServer())
		Call(&RigidBodyEntityMovement2D::NetFuncPointClickMovement, position);
	else
		NetFuncPointClickMovement(position);
}

void RigidBodyEntityMovement2D::NetFuncPointClickMovement(Vector3 position)
{
	if (CacheEntity().CanMove() && IsFinite(position))
		currentDestination = Vector2(position);
}

void RigidBodyEntityMovement2D::SetLookRotation(const Quaternion &rotation)
{
	lookRotation = rotation;
	CacheEntity().SetDirection2D(Vector2(rotation * Forward));
}

void RigidBodyEntityMovement2D::Teleport(Vector3 position)
{
	NetTransform().Teleport(position, NoRotation);
}

void RigidBodyEntityMovement2D::EntityFixedUpdate()
{
	const bool isSimulated = IsSimulatedHere();
	body->SetKinematic(!isSimulated);
	if (!isSimulated)
		return;
	BaseGameEntity &entity = CacheEntity();
	Vector2 direction = nowhere;
	const bool hasDestination = currentDestination.has_value();
	if (hasDestination)
	{
		const Vector2 way = *currentDestination - Vector2(Position());
		const float distance = glm::length(way);
		if (distance > 0.0f)
			direction = way / distance;
		if (distance < StoppingDistance())
			StopMove();
	}
	if (entity.CanMove())
	{
		if (glm::length(tempInputDirection) > leastInput)
			direction = tempInputDirection;
		if (const float length = glm::length(direction); length > 1.0f)
			direction /= length;
		if (hasDestination && direction != nowhere)
			entity.SetDirection2D(direction);
		// A last step that would go too far ends on the place.
		float speed = entity.GetMoveSpeed();
		if (currentDestination && direction != nowhere)
			speed = std::min(speed, glm::length(*currentDestination - Vector2(Position())) / DeltaTime());
		body->SetVelocity(direction * speed);
	}
	entity.SetMovement(body->Velocity() != nowhere ? MovementState::Forward | MovementState::IsGrounded
												   : MovementState::IsGrounded);
}

}
