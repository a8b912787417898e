#include "engine/physics/dynamics3d/RigidBody.h"

#include <BulletDynamics/Dynamics/btRigidBody.h>
#include <glm/trigonometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/physics/dynamics3d/Simulation.h"

namespace Talvaro
{

namespace
{

bool Accept(const RigidBody &body, Vector3 value, float limit, const char *what)
{
	if (IsWithin(value, limit))
		return true;
	LogWarning("[RigidBody] \"{}\" can't have a {} of {}, {}, {}: nothing changes", body.DisplayName(), what, value.x,
			   value.y, value.z);
	return false;
}

constexpr float LargestForce = 1.0e9f;

}

void RigidBody::Describe(ClassInfo<RigidBody> &c)
{
	c.Base<Component>();
	c.Field("mass", &RigidBody::mass);
	c.Field("drag", &RigidBody::drag);
	c.Field("angularDrag", &RigidBody::angularDrag);
	c.Field("useGravity", &RigidBody::useGravity);
	c.Field("isKinematic", &RigidBody::isKinematic);
	c.Field("freeze", &RigidBody::freeze);
}

RigidBody::RigidBody() = default;
RigidBody::~RigidBody() = default;

void RigidBody::OnEnable()
{
	App().Get<PhysicsWorld>().GetInner().AddBody(*this);
}

void RigidBody::OnDisable()
{
	if (state)
		state->world.RemoveBody(*this);
}

void RigidBody::SetMass(float value)
{
	if (value == mass || !Accept(*this, {value, 0.0f, 0.0f}, LargestForce, "mass"))
		return;
	mass = std::max(value, 1.0e-3f);
	if (state)
		state->world.ApplySettings(*state);
}

void RigidBody::SetGravity(bool value)
{
	if (useGravity == value)
		return;
	useGravity = value;
	if (state)
		state->world.ApplySettings(*state);
	if (value)
		WakeUp();
}

void RigidBody::SetKinematic(bool value)
{
	if (isKinematic == value)
		return;
	isKinematic = value;
	if (state)
		state->world.ChangeKind(*state);
}

void RigidBody::SetFrozen(Freeze value)
{
	if (freeze == value)
		return;
	freeze = value;
	if (state)
		state->world.ApplySettings(*state);
	WakeUp();
}

void RigidBody::SetDrag(float value)
{
	if (Accept(*this, {value, 0.0f, 0.0f}, LargestForce, "drag"))
		drag = value;
}

void RigidBody::SetAngularDrag(float value)
{
	if (Accept(*this, {value, 0.0f, 0.0f}, LargestForce, "angular drag"))
		angularDrag = value;
}

Vector3 RigidBody::Velocity() const
{
	if (isKinematic)
		return Zero;
	return state && state->solver ? Detail::FromBullet(state->solver->getLinearVelocity()) : velocity;
}

void RigidBody::SetVelocity(Vector3 value)
{
	if (isKinematic || freeze == Freeze::Everything || !Accept(*this, value, LargestSpeed, "velocity"))
		return;
	btRigidBody *solver = state ? state->world.SolverOf(*this) : nullptr;
	if (!solver)
	{
		velocity = value;
		return;
	}
	if (value != Zero)
		solver->activate(true);
	solver->setLinearVelocity(Detail::ToBullet(value));
}

Vector3 RigidBody::AngularVelocity() const
{
	if (isKinematic)
		return Zero;
	return state && state->solver ? glm::degrees(Detail::FromBullet(state->solver->getAngularVelocity()))
								  : angularVelocity;
}

void RigidBody::SetAngularVelocity(Vector3 value)
{
	if (isKinematic || freeze != Freeze::Nothing || !Accept(*this, value, LargestSpeed * 57.0f, "turning speed"))
		return;
	btRigidBody *solver = state ? state->world.SolverOf(*this) : nullptr;
	if (!solver)
	{
		angularVelocity = value;
		return;
	}
	if (value != Zero)
		solver->activate(true);
	solver->setAngularVelocity(Detail::ToBullet(glm::radians(value)));
}

void RigidBody::AddImpulse(Vector3 impulse)
{
	if (Accept(*this, impulse, LargestForce, "impulse"))
		AddVelocity(impulse / mass);
}

void RigidBody::AddForce(Vector3 force)
{
	if (!Accept(*this, force, LargestForce, "force"))
		return;
	if (btRigidBody *solver = state ? state->world.SolverOf(*this) : nullptr)
	{
		solver->activate(true);
		solver->applyCentralForce(Detail::ToBullet(force));
	}
}

void RigidBody::AddTorque(Vector3 torque)
{
	if (!Accept(*this, torque, LargestForce, "torque"))
		return;
	if (btRigidBody *solver = state ? state->world.SolverOf(*this) : nullptr)
	{
		solver->activate(true);
		solver->applyTorque(Detail::ToBullet(torque));
	}
}

void RigidBody::AddRelativeTorque(Vector3 torque)
{
	AddTorque(Rotation() * torque);
}

void RigidBody::Sleep()
{
	btRigidBody *solver = state ? state->world.SolverOf(*this) : nullptr;
	if (!solver)
		return;
	solver->setLinearVelocity({0, 0, 0});
	solver->setAngularVelocity({0, 0, 0});
	solver->clearForces();
	solver->forceActivationState(ISLAND_SLEEPING);
}

void RigidBody::WakeUp()
{
	if (btRigidBody *solver = state ? state->world.SolverOf(*this) : nullptr)
		solver->activate(true);
}

bool RigidBody::IsSleeping() const
{
	return !isKinematic && state && state->solver && !state->solver->isActive();
}

}
