#include "engine/physics/dynamics2d/RigidBody2D.h"

#include <algorithm>

#include <glm/trigonometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/physics/dynamics2d/Simulation2D.h"

namespace Talvaro
{

namespace
{

constexpr float maxForce = 1.0e9f;

bool Validate(const RigidBody2D &body, Vector2 value, float limit, const char *what)
{
	if (IsWithin({value, 0.0f}, limit))
		return true;
	LogWarning("[RigidBody2D] \"{}\" has an invalid {} ({}, {}): the value is ignored", body.DisplayName(), what,
			   value.x, value.y);
	return false;
}

}

void RigidBody2D::Describe(ClassInfo<RigidBody2D> &c)
{
	c.Base<Component>();
	c.Fields<&RigidBody2D::mass, &RigidBody2D::drag, &RigidBody2D::angularDrag, &RigidBody2D::gravityScale,
			 &RigidBody2D::isKinematic, &RigidBody2D::freeze>();
}

RigidBody2D::RigidBody2D() = default;
RigidBody2D::~RigidBody2D() = default;

void RigidBody2D::OnEnable()
{
	App().Get<PhysicsWorld2D>().GetImpl().AddBody(*this);
}

void RigidBody2D::OnDisable()
{
	if (state)
		state->world.RemoveBody(*this);
}

void RigidBody2D::SetMass(float value)
{
	if (value == mass || !Validate(*this, {value, 0.0f}, maxForce, "mass"))
		return;
	mass = std::max(value, 1.0e-3f);
	if (state)
		state->world.ApplySettings(*state);
}

void RigidBody2D::SetGravityScale(float value)
{
	if (value == gravityScale || !Validate(*this, {value, 0.0f}, MaxSpeed, "gravity scale"))
		return;
	gravityScale = value;
	if (state)
		state->world.ApplySettings(*state);
	WakeUp();
}

void RigidBody2D::SetKinematic(bool value)
{
	if (isKinematic == value)
		return;
	isKinematic = value;
	if (state)
		state->world.OnMotionTypeChanged(*state);
}

void RigidBody2D::SetFrozen(Freeze value)
{
	if (freeze == value)
		return;
	freeze = value;
	if (state)
		state->world.ApplySettings(*state);
	WakeUp();
}

void RigidBody2D::SetDrag(float value)
{
	if (Validate(*this, {value, 0.0f}, maxForce, "drag"))
		drag = value;
}

Vector2 RigidBody2D::Velocity() const
{
	if (isKinematic)
		return {0.0f, 0.0f};
	if (!state || !state->solverBody)
		return velocity;
	const b2Vec2 value = state->solverBody->GetLinearVelocity();
	return {value.x, value.y};
}

void RigidBody2D::SetVelocity(Vector2 value)
{
	if (isKinematic || freeze == Freeze::Everything || !Validate(*this, value, MaxSpeed, "velocity"))
		return;
	if (b2Body *solverBody = state ? state->world.GetSolverBody(*this) : nullptr)
		solverBody->SetLinearVelocity({value.x, value.y}); // wakes it unless the value is zero
	else
		velocity = value;
}

float RigidBody2D::AngularVelocity() const
{
	if (isKinematic)
		return 0.0f;
	return state && state->solverBody ? glm::degrees(state->solverBody->GetAngularVelocity()) : angularVelocity;
}

void RigidBody2D::SetAngularVelocity(float value)
{
	if (isKinematic || freeze != Freeze::Nothing ||
		!Validate(*this, {value, 0.0f}, MaxSpeed * 57.0f, "angular velocity"))
		return;
	if (b2Body *solverBody = state ? state->world.GetSolverBody(*this) : nullptr)
		solverBody->SetAngularVelocity(glm::radians(value));
	else
		angularVelocity = value;
}

void RigidBody2D::AddImpulse(Vector2 impulse)
{
	if (Validate(*this, impulse, maxForce, "impulse"))
		AddVelocity(impulse / mass);
}

void RigidBody2D::AddForce(Vector2 force)
{
	if (!Validate(*this, force, maxForce, "force"))
		return;
	if (b2Body *solverBody = state ? state->world.GetSolverBody(*this) : nullptr)
		solverBody->ApplyForceToCenter({force.x, force.y}, true);
}

void RigidBody2D::AddTorque(float torque)
{
	if (!Validate(*this, {torque, 0.0f}, maxForce, "torque"))
		return;
	if (b2Body *solverBody = state ? state->world.GetSolverBody(*this) : nullptr)
		solverBody->ApplyTorque(torque, true);
}

void RigidBody2D::Sleep()
{
	if (b2Body *solverBody = state ? state->world.GetSolverBody(*this) : nullptr)
		solverBody->SetAwake(false); // also zeroes the velocity
}

void RigidBody2D::WakeUp()
{
	if (b2Body *solverBody = state ? state->world.GetSolverBody(*this) : nullptr)
		solverBody->SetAwake(true);
}

bool RigidBody2D::IsSleeping() const
{
	return !isKinematic && state && state->solverBody && !state->solverBody->IsAwake();
}

}
