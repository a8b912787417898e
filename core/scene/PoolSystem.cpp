/*
 * Reuses instances through one queue per template. InitPool fills the queue, Acquire takes from
 * its front and PushBack returns to its back; isPooled records whether an instance is waiting
 * there.
 */
#include "core/scene/PoolSystem.h"

#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

PoolDescriptor &CreateInstance(PoolDescriptor &prefab)
{
	PoolDescriptor &instance = Instantiate(prefab);
	instance.SetObjectPrefab(&prefab);
	return instance;
}

void WarnCannotPushBack(const PoolDescriptor &instance, std::string_view reason)
{
	LogWarning("[PoolSystem] Cannot push back ({} (SceneObject)). {}", instance.Self().Name(), reason);
}

}

PoolSystem &PoolSystem::Current()
{
	return Application::Current().Get<PoolSystem>();
}

void PoolSystem::InitPool(PoolDescriptor *prefab)
{
	PoolSystem &system = Current();
	if (!prefab || system.pools.contains(prefab))
		return;
	// Runs before PoolSize is read and before anything is instantiated, so a template can prepare
	// itself first.
	prefab->InitPrefab();
	Queue queue;
	for (int i = 0; i < prefab->PoolSize(); ++i)
	{
		PoolDescriptor &instance = CreateInstance(*prefab);
		instance.Self().SetActive(false);
		instance.isPooled = true;
		queue.push_back(&instance);
	}
	system.pools.emplace(prefab, std::move(queue));
}

PoolDescriptor *PoolSystem::Acquire(PoolDescriptor *prefab, Vector3 position, const Quaternion &rotation)
{
	if (!prefab)
		return nullptr;
	InitPool(prefab);

	Queue &queue = Current().pools[prefab];
	Ref<PoolDescriptor> instance;
	while (!instance && !queue.empty())
	{
		instance = queue.front(); // null if it was destroyed with its scene
		queue.pop_front();
	}
	// When the queue runs dry the pool grows by one: with a pool size of 30, the 31st instance in
	// use at once is created here.
	if (!instance)
		instance = &CreateInstance(*prefab);

	// Cleared before OnGetInstance, so that a PushBack made from that callback is not ignored as a
	// duplicate.
	instance->isPooled = false;
	instance->Self().SetPositionAndRotation(position, rotation);
	instance->Self().SetActive(true);
	instance->OnGetInstance();
	return instance;
}

void PoolSystem::PushBack(PoolDescriptor &instance)
{
	PoolDescriptor *prefab = instance.ObjectPrefab();
	if (!prefab)
		return WarnCannotPushBack(instance, "The instance's prefab is empty");
	PoolSystem &system = Current();
	const auto pool = system.pools.find(prefab);
	if (pool == system.pools.end())
		return WarnCannotPushBack(instance, "The instance's prefab does not initailized yet.");
	if (instance.isPooled) // a double PushBack would hand the instance out twice
		return;
	instance.isPooled = true;
	instance.Self().SetActive(false);
	pool->second.push_back(&instance);
}

void PoolSystem::Clear()
{
	PoolSystem &system = Current();
	// Only waiting instances are destroyed. Those in use are in no queue and stay alive.
	for (auto &[prefab, queue] : system.pools)
		for (const Ref<PoolDescriptor> &instance : queue)
			if (instance)
				instance->Self().Destroy();
	system.pools.clear();
}

}
