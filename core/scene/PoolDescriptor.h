#pragma once

#include "engine/core/async/Routine.h"
#include "engine/core/object/Event.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Marks a template for object pooling: effects, missiles and other short-lived objects. Instances come from
// PoolSystem::GetInstance and are returned with PushBack.
class PoolDescriptor : public Component
{
public:
	static void Describe(ClassInfo<PoolDescriptor> &c);

	int poolSize = 30; // instances to prewarm
	Event<> onInitPrefab;
	Event<> onGetInstance;

	// The template of this instance; null on the template itself.
	PoolDescriptor *ObjectPrefab() const { return objectPrefab; }
	void SetObjectPrefab(PoolDescriptor *value) { objectPrefab = value; }
	virtual int PoolSize() const { return poolSize; }

	// Called on the template before its first instance is created.
	virtual void InitPrefab() { onInitPrefab(); }
	// Called on an instance taken from the pool, after it has been positioned and activated.
	virtual void OnGetInstance() { onGetInstance(); }

	// Returns the instance to its pool, immediately or after `delay` seconds of scaled time.
	virtual void PushBack();
	virtual Routine PushBack(float delay);

protected:
	virtual void OnPushBack() {}

private:
	friend class PoolSystem;

	Ref<PoolDescriptor> objectPrefab;
	bool isPooled = false; // inactive and available for reuse
};

}
