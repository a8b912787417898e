#pragma once

#include <limits>

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"
#include "engine/core/scene/SceneObject.h"
#include "engine/physics/collision/Collider.h"
#include "engine/physics/collision/Layers.h"

namespace Talvaro
{

inline constexpr float InfiniteDistance = std::numeric_limits<float>::infinity();

enum class Triggers
{
	Report,
	Ignore,
};

// One result of a raycast, sweep or overlap query.
struct QueryHit
{
	Ref<Collider> collider;
	Vector3 point = Zero; // on the collider; for an overlap, the point closest to the query's centre
	Vector3 normal = Zero;
	float distance = 0.0f; // along the ray or sweep; for an overlap, from the centre to `point`

	// The collider's object, not its rigid body's. Null once the collider is destroyed.
	SceneObject *Object() const
	{
		const Collider *found = collider;
		return found ? &found->Self() : nullptr;
	}
	bool IsTrigger() const
	{
		const Collider *found = collider;
		return found && found->IsTrigger();
	}
};

}
