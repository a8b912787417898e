#pragma once

#include "engine/core/async/Routine.h"
#include "engine/core/object/Event.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Makes a template one of which copies are kept ready: effects, missiles and the like, which come and go many times a
// second. Copies are taken from the PoolSystem and go back to it with PushBack.
class PoolDescriptor : public Component
{
public:
	static void Describe(ClassInfo<PoolDescriptor> &c);

	int poolSize = 30; // copies made ahead
	Event<> onInitPrefab;
	Event<> onGetInstance;

	// The template that this copy was made from; none for a template.
	PoolDescriptor *ObjectPrefab() const { return objectPrefab; }
	void SetObjectPrefab(PoolDescriptor *value) { objectPrefab = value; }
	virtual int PoolSize() const { return poolSize; }

	// On the template, before its first copy is made.
	virtual void InitPrefab() { onInitPrefab(); }
	// On a copy that is handed out: active and in its place.
	virtual void OnGetInstance() { onGetInstance(); }

	// Back to the pool, at once or after some seconds of game time.
	virtual void PushBack();
	virtual Routine PushBack(float delay);

protected:
	virtual void OnPushBack() {}

private:
	friend class PoolSystem;

	Ref<PoolDescriptor> objectPrefab;
	bool isWaiting = false; // in the pool
};

}
