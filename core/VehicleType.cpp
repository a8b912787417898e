/*
 * Describes a vehicle type as game data without extra fields.
 */
#include "core/VehicleType.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void VehicleType::Describe(ClassInfo<VehicleType> &c)
{
	c.Base<BaseGameData>();
}

}
