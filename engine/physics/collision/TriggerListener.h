#pragma once

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"
#include "engine/core/scene/SceneObject.h"
#include "engine/physics/collision/Collider.h"
#include "engine/physics/collision/Layers.h"

// Physics callbacks. A component that implements one of these interfaces receives the events of the colliders on its
// object and, if the object has a rigid body, of all colliders attached to that body. Callbacks run on the main thread
// after each physics step, in 2D and 3D alike, and may change or destroy anything. Components that are not running
// receive exits only.
namespace Talvaro
{

// An overlap of two colliders, at least one of which is a trigger.
struct TriggerEvent
{
	Ref<Collider> own;
	Ref<Collider> other;
	Ref<SceneObject> object; // the other collider's object, not its body's; still comparable once destroyed
};

// Triggers detect static, kinematic and dynamic colliders and other triggers, except those of their own body or object.
class TriggerListener
{
public:
	virtual void OnTriggerEnter(const TriggerEvent &event) {}
	// Called once per enter: when the two separate, or either is destroyed, disabled or moved to a filtered layer.
	virtual void OnTriggerExit(const TriggerEvent &event) {}

	// The layers to detect. Other layers are never searched, so keep the mask narrow. Read when the collider or the
	// component is enabled.
	virtual LayerMask TriggerLayers() const { return AllLayers; }

protected:
	~TriggerListener() = default;
};

// Adds a callback for every step of an overlap; Component::DeltaTime is the step's length.
class TriggerStayListener : public TriggerListener
{
public:
	// Called once per physics step and overlapping collider, starting with the step of the enter.
	virtual void OnTriggerStay(const TriggerEvent &event) = 0;

protected:
	~TriggerStayListener() = default;
};

// A contact between a dynamic body and another solid collider.
struct Collision
{
	Ref<Collider> own;
	Ref<Collider> other;
	Ref<SceneObject> object; // the other collider's object
	Vector3 point = Zero;
	Vector3 normal = Zero;  // points away from the other collider
	Vector3 impulse = Zero; // received in this step; points up for a body that lands
	bool isNew = false;     // first step of the contact
};

class CollisionListener
{
public:
	// Called in every step of the contact, except while the bodies sleep.
	virtual void OnCollision(const Collision &collision) = 0;

protected:
	~CollisionListener() = default;
};

}
