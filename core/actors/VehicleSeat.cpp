#include "core/actors/VehicleSeat.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void VehicleSeat::Describe(ClassInfo<VehicleSeat> &c)
{
	c.Field("passengingTransform", &VehicleSeat::passengingTransform);
	c.Field("exitTransform", &VehicleSeat::exitTransform);
	c.Field("canAttack", &VehicleSeat::canAttack);
	c.Field("canUseSkill", &VehicleSeat::canUseSkill);
	c.Field("cameraTarget", &VehicleSeat::cameraTarget);
}

}
