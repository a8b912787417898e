/*
 * Describes the layer index as the struct's main field.
 */
#include "core/scene/PhysicsLayer.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void PhysicsLayer::Describe(ClassInfo<PhysicsLayer> &c)
{
	c.MainField<&PhysicsLayer::layerIndex>();
}

}
