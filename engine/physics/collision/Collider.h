#pragma once

#include <memory>

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

struct ColliderState;
class ColliderSpace;

// An axis-aligned bounding box (AABB).
struct Aabb
{
	Vector3 min = Zero;
	Vector3 max = Zero;

	Vector3 Center() const { return (min + max) * 0.5f; }
	Vector3 Size() const { return max - min; }
};

// Base class of all collision shapes. Solid colliders block rigid bodies; triggers block nothing and are only seen by
// listeners (TriggerListener.h) and queries.
//
// A collider is attached to the nearest RigidBody on its object or an ancestor. Without one it is static geometry: it
// may still be moved, but navmeshes are built from it. It is in the physics world while the component is running.
// Changes to its shape and to its object's transform or layer are visible to queries immediately.
class Collider : public Component
{
public:
	static void Describe(ClassInfo<Collider> &c);
	Collider();
	~Collider() override;

	bool IsTrigger() const { return isTrigger; }
	void SetTrigger(bool value);

	// The world-space AABB. Also works while the collider is disabled.
	Aabb WorldBounds() const;

	// The RigidBody or RigidBody2D it is attached to; null for a static collider.
	Component *Body() const;

protected:
	void OnEnable() override;
	void OnDisable() override;

	// For the setters of derived classes. Validate logs and rejects values that are not finite or exceed `limit`.
	void ShapeChanged();
	bool Validate(Vector3 value, float limit, const char *what) const;

private:
	friend class ColliderSpace;
	friend struct ColliderState;

	// Creates the runtime state that holds the world-space shape.
	virtual std::unique_ptr<ColliderState> MakeState() const = 0;
	virtual ColliderSpace &Space() const = 0;

	std::unique_ptr<ColliderState> state; // null while not running
	bool isTrigger = false;
};

}
