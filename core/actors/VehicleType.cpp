/*
 * Describes the vehicle category, which adds no fields to BaseGameData.
 */
#include "core/actors/VehicleType.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void VehicleType::Describe(ClassInfo<VehicleType> &c)
{
	c.Base<BaseGameData>();
}

}
