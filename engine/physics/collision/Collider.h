#pragma once

#include <memory>

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

struct ColliderState;
class ColliderSpace;

// A box in the world whose sides follow the axes.
struct Bounds
{
	Vector3 min = Zero;
	Vector3 max = Zero;

	Vector3 Center() const { return (min + max) * 0.5f; }
	Vector3 Size() const { return max - min; }
};

// A shape that bodies bump into and queries find. A trigger lets everything pass and is noticed only by listeners
// (TriggerListener.h) and queries.
//
// It belongs to the nearest RigidBody on its object or above and moves with it; without one it counts as ground, wall
// or furniture: it may be moved, but navigation meshes are built from it. It takes part while it is running. What is
// changed here, its object's place, scale and layer included, holds for queries at once.
class Collider : public Component
{
public:
	static void Describe(ClassInfo<Collider> &c);
	Collider();
	~Collider() override;

	bool IsTrigger() const { return isTrigger; }
	void SetTrigger(bool value);

	// Where the shape lies in the world. Also for a collider that does not take part.
	Bounds WorldBounds() const;

	// The RigidBody or RigidBody2D that it belongs to; none for one that stands still.
	Component *Body() const;

protected:
	void OnEnable() override;
	void OnDisable() override;

	// For setters of shapes. Values that are no finite numbers or beyond reason are refused with a log line.
	void ShapeChanged();
	bool Accept(Vector3 value, float limit, const char *what) const;

private:
	friend class ColliderSpace;
	friend struct ColliderState;

	// The shape as it stands in the world now.
	virtual std::unique_ptr<ColliderState> MakeState() const = 0;
	virtual ColliderSpace &Space() const = 0;

	std::unique_ptr<ColliderState> state; // while it takes part
	bool isTrigger = false;
};

}
