/*
 * Checks and stores a body's settings and passes commands on to its solver body. The fields hold
 * the settings whether or not the body runs, while `state` exists only when it does, and setters
 * push changes through it to the simulation. Commands ask GetSolverBody for the Bullet body, which
 * first works off pending collider and pose changes. Velocities set before the body runs wait in
 * fields until the solver body is created. Angles are in degrees here and in radians in Bullet.
 */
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

// Returns whether the value may be used. Scalars are checked as the x of a vector with zeros, so
// one function serves both.
bool Validate(const RigidBody &body, Vector3 value, float limit, const char *what)
{
	if (IsWithin(value, limit))
		return true;
	LogWarning("[RigidBody] \"{}\" has an invalid {} ({}, {}, {}): the value is ignored", body.DisplayName(), what,
			   value.x, value.y, value.z);
	return false;
}

constexpr float maxForce = 1.0e9f;

}

void RigidBody::Describe(ClassInfo<RigidBody> &c)
{
	c.Base<Component>();
	c.Fields<&RigidBody::mass, &RigidBody::drag, &RigidBody::angularDrag, &RigidBody::useGravity,
			 &RigidBody::isKinematic, &RigidBody::freeze>();
}

RigidBody::RigidBody() = default;
RigidBody::~RigidBody() = default;

void RigidBody::OnEnable()
{
	App().Get<PhysicsWorld>().GetImpl().AddBody(*this);
}

void RigidBody::OnDisable()
{
	if (state)
		state->world.RemoveBody(*this);
}

void RigidBody::SetMass(float value)
{
	// The comparison comes first, so setting the same mass again costs nothing and logs nothing.
	if (value == mass || !Validate(*this, {value, 0.0f, 0.0f}, maxForce, "mass"))
		return;
	// The floor keeps the division in AddImpulse finite: a mass of 0 is stored as 0.001.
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
	// Without this a sleeping body would hang in the air after its gravity is switched on, as
	// Bullet doesn't integrate sleeping bodies.
	if (value)
		WakeUp();
}

void RigidBody::SetKinematic(bool value)
{
	if (isKinematic == value)
		return;
	isKinematic = value;
	if (state)
		state->world.OnMotionTypeChanged(*state);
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

void RigidBody::SetFriction(bool value)
{
	// exchange stores the new value and yields the old one, so the solver is touched only on a
	// real change.
	if (std::exchange(hasFriction, value) != value && state)
		state->world.ApplySettings(*state);
}

void RigidBody::SetIgnoredLayers(LayerMask value)
{
	// The layer mask is written by RebuildShape, which also drops the pairs that the new mask
	// excludes; hence a dirty shape and not just ApplySettings.
	if (std::exchange(ignoredLayers, value) != value && state)
		state->world.MarkShapeDirty(*state);
}

void RigidBody::SetDrag(float value)
{
	if (Validate(*this, {value, 0.0f, 0.0f}, maxForce, "drag"))
		drag = value;
}

Vector3 RigidBody::Velocity() const
{
	if (isKinematic)
		return Zero;
	// Reads the solver body as it is, without GetSolverBody, so asking for the velocity triggers
	// no rebuild.
	return state && state->solverBody ? Detail::FromBullet(state->solverBody->getLinearVelocity()) : velocity;
}

void RigidBody::SetVelocity(Vector3 value)
{
	// A fully frozen body refuses velocity, because Bullet's linear factor scales impulses but
	// doesn't stop a velocity that is already there.
	if (isKinematic || freeze == Freeze::Everything || !Validate(*this, value, MaxSpeed, "velocity"))
		return;
	btRigidBody *solverBody = state ? state->world.GetSolverBody(*this) : nullptr;
	if (!solverBody)
	{
		velocity = value;
		return;
	}
	// Setting zero doesn't wake a sleeping body, so code may do it in each frame and still let the
	// body rest.
	if (value != Zero)
		solverBody->activate(true);
	solverBody->setLinearVelocity(Detail::ToBullet(value));
}

Vector3 RigidBody::AngularVelocity() const
{
	if (isKinematic)
		return Zero;
	return state && state->solverBody ? glm::degrees(Detail::FromBullet(state->solverBody->getAngularVelocity()))
									  : angularVelocity;
}

void RigidBody::SetAngularVelocity(Vector3 value)
{
	// 57 is just under 180 / pi, so an accepted value in degrees stays within about MaxSpeed in
	// radians. Any freeze stops rotation, hence the stricter test than in SetVelocity.
	if (isKinematic || freeze != Freeze::Nothing || !Validate(*this, value, MaxSpeed * 57.0f, "angular velocity"))
		return;
	btRigidBody *solverBody = state ? state->world.GetSolverBody(*this) : nullptr;
	if (!solverBody)
	{
		angularVelocity = value;
		return;
	}
	if (value != Zero)
		solverBody->activate(true);
	solverBody->setAngularVelocity(Detail::ToBullet(glm::radians(value)));
}

void RigidBody::AddImpulse(Vector3 impulse)
{
	if (Validate(*this, impulse, maxForce, "impulse"))
		AddVelocity(impulse / mass);
}

void RigidBody::AddForce(Vector3 force)
{
	if (!Validate(*this, force, maxForce, "force"))
		return;
	// A force on a body that isn't running or is kinematic is dropped, not kept for later as a
	// velocity is.
	if (btRigidBody *solverBody = state ? state->world.GetSolverBody(*this) : nullptr)
	{
		// Bullet doesn't integrate a sleeping body, so it has to be awake for the force to act.
		solverBody->activate(true);
		solverBody->applyCentralForce(Detail::ToBullet(force));
	}
}

void RigidBody::AddTorque(Vector3 torque)
{
	if (!Validate(*this, torque, maxForce, "torque"))
		return;
	if (btRigidBody *solverBody = state ? state->world.GetSolverBody(*this) : nullptr)
	{
		solverBody->activate(true);
		solverBody->applyTorque(Detail::ToBullet(torque));
	}
}

void RigidBody::AddRelativeTorque(Vector3 torque)
{
	AddTorque(Rotation() * torque);
}

void RigidBody::Sleep()
{
	btRigidBody *solverBody = state ? state->world.GetSolverBody(*this) : nullptr;
	if (!solverBody)
		return;
	// Velocities and forces are cleared by hand because UpdateSleepState does so only after the
	// next step.
	solverBody->setLinearVelocity({0, 0, 0});
	solverBody->setAngularVelocity({0, 0, 0});
	solverBody->clearForces();
	// Bullet's step updates the bounds of awake bodies only, and this one may be new or have been moved since.
	btBroadphaseProxy &proxy = *solverBody->getBroadphaseHandle();
	solverBody->getAabb(proxy.m_aabbMin, proxy.m_aabbMax);
	solverBody->forceActivationState(ISLAND_SLEEPING);
}

void RigidBody::WakeUp()
{
	if (btRigidBody *solverBody = state ? state->world.GetSolverBody(*this) : nullptr)
		solverBody->activate(true);
}

bool RigidBody::IsSleeping() const
{
	// A kinematic body or one without a solver body counts as not sleeping.
	return !isKinematic && state && state->solverBody && !state->solverBody->isActive();
}

bool RigidBody::TouchesOnly(Vector3 normal) const
{
	// hasContact implies a solver body, since DestroySolverBody clears it, so the access below is
	// valid.
	if (!state || !state->hasContact || state->hasSeveralNormals || !IsSamePlane(state->contactNormal, normal))
		return false;
	constexpr float tolerance = 0.01f;
	const Vector3 center = Self().Position() + Self().Rotation() * state->offset;
	// The contacts belong to the pose of the last step. If the object was moved by 0.01 or more
	// since then, they no longer describe it.
	return Distance(center, Detail::FromBullet(state->solverBody->getWorldTransform().getOrigin())) < tolerance;
}

}
