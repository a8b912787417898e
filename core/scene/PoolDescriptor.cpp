/*
 * Describes the pooling settings and hands instances back to PoolSystem.
 */
#include "core/scene/PoolDescriptor.h"

#include "core/scene/PoolSystem.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void PoolDescriptor::Describe(ClassInfo<PoolDescriptor> &c)
{
	c.Base<Component>();
	c.Fields<&PoolDescriptor::poolSize, &PoolDescriptor::onInitPrefab, &PoolDescriptor::onGetInstance>();
	// PushBack is overloaded, so the cast selects the delayed version.
	c.Method("PushBack", static_cast<Routine (PoolDescriptor::*)(float)>(&PoolDescriptor::PushBack));
}

void PoolDescriptor::PushBack()
{
	// Runs before the pool deactivates the instance, even if the pool then refuses it.
	OnPushBack();
	PoolSystem::PushBack(*this);
}

Routine PoolDescriptor::PushBack(float delay)
{
	co_await Seconds{delay};
	PushBack();
}

}
