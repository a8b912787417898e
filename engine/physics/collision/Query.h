#pragma once

#include <limits>

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"
#include "engine/core/scene/SceneObject.h"
#include "engine/physics/collision/Collider.h"
#include "engine/physics/collision/Layers.h"

namespace Talvaro
{

inline constexpr float AnyDistance = std::numeric_limits<float>::infinity();

enum class Triggers
{
	Report,
	Ignore,
};

// What a query found.
struct Hit
{
	Ref<Collider> collider;
	Vector3 point = Zero; // on the collider; of an overlap the one nearest to the centre
	Vector3 normal = Zero;
	float distance = 0.0f; // along the ray, or from the centre to the point

	// The collider's own object, not its body's. None once the collider is gone.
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
