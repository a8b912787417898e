#pragma once

#include <deque>
#include <unordered_map>

#include "core/scene/PoolDescriptor.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

// Per-peer object pools, one per template. Getting an instance only positions and activates it. Pools never shrink;
// instances destroyed with their scene are recreated on demand.
class PoolSystem
{
public:
	// Creates and prewarms the template's pool unless it exists.
	static void InitPool(PoolDescriptor *prefab);

	// Returns a positioned, active instance; null if `prefab` is null or the instance is not a T.
	template <class T = PoolDescriptor>
	static T *GetInstance(PoolDescriptor *prefab, Vector3 position = Zero,
						  const Quaternion &rotation = IdentityRotation)
	{
		PoolDescriptor *instance = Acquire(prefab, position, rotation);
		return instance ? instance->Type().template Cast<T>(instance) : nullptr;
	}

	static void PushBack(PoolDescriptor &instance);

	// Destroys the pooled instances and removes all pools.
	static void Clear();

private:
	using Queue = std::deque<Ref<PoolDescriptor>>;

	static PoolSystem &Current();
	static PoolDescriptor *Acquire(PoolDescriptor *prefab, Vector3 position, const Quaternion &rotation);

	std::unordered_map<Ref<PoolDescriptor>, Queue> pools; // by template
};

}
