#pragma once

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"
#include "engine/core/scene/SceneObject.h"
#include "engine/physics/collision/Collider.h"
#include "engine/physics/collision/Layers.h"

// Notices of the physics reach components that take up one of these interfaces beside Component. They hear about the
// colliders of their own object and, on the object of a body, about all colliders of that body. Notices come between
// the physics steps, on the main loop, in 2D and 3D games alike; anything may be changed or destroyed inside them.
// Components that are not running hear of exits only.
namespace Talvaro
{

// Two colliders, of which at least one is a trigger, in each other.
struct TriggerTouch
{
	Ref<Collider> own;
	Ref<Collider> other;
	Ref<SceneObject>
		object; // the other collider's own, for a hit box the child; after its end still good for comparing
};

// Triggers meet everything but the colliders of their own body: triggers, solid colliders, moving or not.
class TriggerListener
{
public:
	virtual void OnTriggerEnter(const TriggerTouch &touch) {}
	// Once for each entering: when they part, and when one of the two is destroyed, deactivated or changes its layer.
	virtual void OnTriggerExit(const TriggerTouch &touch) {}

	// Only colliders on these layers are looked for: name few, and the others cost nothing. Asked when the collider or
	// the component begins to take part.
	virtual LayerMask TriggerLayers() const { return AllLayers; }

protected:
	~TriggerListener() = default;
};

// For those who also want to know each step; see Component::DeltaTime for its length.
class TriggerStayListener : public TriggerListener
{
public:
	// Once for each physics step and collider, from the step of the entering on.
	virtual void OnTriggerStay(const TriggerTouch &touch) = 0;

protected:
	~TriggerStayListener() = default;
};

// A body that is moved by forces against another solid collider.
struct Collision
{
	Ref<Collider> own;
	Ref<Collider> other;
	Ref<SceneObject> object; // the other collider's own
	Vector3 point = Zero;
	Vector3 normal = Zero;  // away from the other one
	Vector3 impulse = Zero; // what the other one gave in this step: a body that lands gets one that points up
	bool isNew = false;     // they did not touch in the step before
};

class CollisionListener
{
public:
	// In each step in which they touch. A pair at rest is silent while it sleeps.
	virtual void OnCollision(const Collision &collision) = 0;

protected:
	~CollisionListener() = default;
};

}
