/*
 * Lists a seat's fields for its class description: both transforms, the two permissions and the
 * camera target.
 */
#include "core/actors/VehicleSeat.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void VehicleSeat::Describe(ClassInfo<VehicleSeat> &c)
{
	c.Fields<&VehicleSeat::passengingTransform, &VehicleSeat::exitTransform, &VehicleSeat::canAttack,
			 &VehicleSeat::canUseSkill, &VehicleSeat::cameraTarget>();
}

}
