/*
 * Connects a collider component to the ColliderSpace that tracks it. Shape changes are only
 * marked; WorldBounds and Body update the space first, so they include changes that are still
 * queued.
 */
#include "engine/physics/collision/Collider.h"

#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/physics/collision/ColliderSpace.h"

namespace Talvaro
{

void Collider::Describe(ClassInfo<Collider> &c)
{
	c.Base<Component>();
	c.Fields<&Collider::isTrigger>();
}

// Defined here because destroying the unique_ptr needs the complete ColliderState.
Collider::Collider() = default;
Collider::~Collider() = default;

void Collider::SetTrigger(bool value)
{
	if (isTrigger == value)
		return;
	isTrigger = value;
	ShapeChanged();
}

Aabb Collider::WorldBounds() const
{
	if (state)
	{
		state->space->Update();
		return state->bounds;
	}
	// Without a state, the bounds come from a temporary one. If that is invalid, the box shrinks
	// to the object's position.
	const std::unique_ptr<ColliderState> now = ColliderSpace::Snapshot(*this);
	return now ? now->bounds : Aabb{Position(), Position()};
}

Component *Collider::Body() const
{
	if (!state)
		return nullptr;
	state->space->Update();
	return state->body;
}

void Collider::OnEnable()
{
	Space().Add(*this);
}

void Collider::OnDisable()
{
	if (state)
		state->space->Remove(*this);
}

void Collider::ShapeChanged()
{
	if (state)
		state->space->MarkShapeChanged(*state);
}

bool Collider::Validate(Vector3 value, float limit, const char *what) const
{
	if (IsWithin(value, limit))
		return true;
	LogWarning("[{}] {} has an invalid {} ({}, {}, {}): the value is ignored", Type().Name(), DisplayName(), what,
			   value.x, value.y, value.z);
	return false;
}

}
