#pragma once

#include <deque>
#include <unordered_map>

#include "core/scene/PoolDescriptor.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

// Keeps copies of templates ready, so that handing one out costs no more than moving and activating it. Each peer has
// its own pools. They never shrink; copies that went with their scene are made anew when they are needed.
class PoolSystem
{
public:
	// Makes the copies of a template, unless it has a pool.
	static void InitPool(PoolDescriptor *prefab);

	// A copy, active and in its place; none without a template, or when the copy is no T.
	template <class T = PoolDescriptor>
	static T *GetInstance(PoolDescriptor *prefab, Vector3 position = Zero, const Quaternion &rotation = NoRotation)
	{
		PoolDescriptor *instance = Take(prefab, position, rotation);
		return instance ? instance->Type().template Cast<T>(instance) : nullptr;
	}

	static void PushBack(PoolDescriptor &instance);

	// Destroys what waits in the pools and forgets them.
	static void Clear();

private:
	using Queue = std::deque<Ref<PoolDescriptor>>;

	static PoolSystem &Current();
	static PoolDescriptor *Take(PoolDescriptor *prefab, Vector3 position, const Quaternion &rotation);

	std::unordered_map<Ref<PoolDescriptor>, Queue> pools; // by template
};

}
