#include "world/buildings/PlayerBuilding.h"

#include "engine/core/object/Describe.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void PlayerBuilding::Describe(ClassInfo<PlayerBuilding> &c)
{
	c.Base<Component>();
}

bool PlayerBuilding::RequestBuild(std::int16_t itemIndex, Vector3 position, Quaternion rotation,
								  ObjectId parentObjectId)
{
	return Player().CanDoActions() &&
		   Call(&PlayerBuilding::NetFuncBuild, itemIndex, position, rotation, parentObjectId);
}

bool PlayerBuilding::RequestDestroyBuilding(ObjectId objectId)
{
	return Player().CanDoActions() && Call(&PlayerBuilding::NetFuncDestroyBuilding, objectId);
}

bool PlayerBuilding::RequestOpenDoor(ObjectId objectId, const std::string &password)
{
	return Call(&PlayerBuilding::NetFuncOpenDoor, objectId, password);
}

bool PlayerBuilding::RequestCloseDoor(ObjectId objectId)
{
	return Call(&PlayerBuilding::NetFuncCloseDoor, objectId);
}

bool PlayerBuilding::RequestTurnOnCampFire(ObjectId objectId)
{
	return Call(&PlayerBuilding::NetFuncTurnOnCampFire, objectId);
}

bool PlayerBuilding::RequestTurnOffCampFire(ObjectId objectId)
{
	return Call(&PlayerBuilding::NetFuncTurnOffCampFire, objectId);
}

bool PlayerBuilding::RequestCraftItemByWorkbench(ObjectId objectId, std::int32_t dataId)
{
	return Call(&PlayerBuilding::NetFuncCraftItemByWorkbench, objectId, dataId);
}

bool PlayerBuilding::RequestSetBuildingPassword(ObjectId objectId, const std::string &password)
{
	return Call(&PlayerBuilding::NetFuncSetBuildingPassword, objectId, password);
}

bool PlayerBuilding::RequestLockBuilding(ObjectId objectId)
{
	return Call(&PlayerBuilding::NetFuncLockBuilding, objectId);
}

bool PlayerBuilding::RequestUnlockBuilding(ObjectId objectId)
{
	return Call(&PlayerBuilding::NetFuncUnlockBuilding, objectId);
}

}
