/*
 * Describes a physics layer by its single main field.
 */
#include "core/PhysicsLayer.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void PhysicsLayer::Describe(ClassInfo<PhysicsLayer> &c)
{
	c.MainField("layerIndex", &PhysicsLayer::layerIndex);
}

}
