#pragma once

#include <cstdint>
#include <string>

#include "world/player/PlayerComponent.h"

namespace Talvaro
{

// A player's requests that place, remove, lock and operate buildings.
class PlayerBuilding : public PlayerComponent
{
public:
	static void Describe(ClassInfo<PlayerBuilding> &c);

	// --- Owning client. Each returns whether it sent the request.
	bool RequestBuild(std::int16_t itemIndex, Vector3 position, Quaternion rotation, ObjectId parentObjectId);
	bool RequestDestroyBuilding(ObjectId objectId);
	bool RequestOpenDoor(ObjectId objectId, const std::string &password);
	bool RequestCloseDoor(ObjectId objectId);
	bool RequestTurnOnCampFire(ObjectId objectId);
	bool RequestTurnOffCampFire(ObjectId objectId);
	bool RequestCraftItemByWorkbench(ObjectId objectId, std::int32_t dataId);
	bool RequestSetBuildingPassword(ObjectId objectId, const std::string &password);
	bool RequestLockBuilding(ObjectId objectId);
	bool RequestUnlockBuilding(ObjectId objectId);

	// --- Remote functions, registered by the entity. Any argument may come from a modified client.
	// TODO: these server handlers are not implemented yet.
	void NetFuncBuild(std::int16_t itemIndex, Vector3 position, Quaternion rotation, ObjectId parentObjectId) {}
	void NetFuncDestroyBuilding(ObjectId objectId) {}
	void NetFuncOpenDoor(ObjectId objectId, const std::string &password) {}
	void NetFuncCloseDoor(ObjectId objectId) {}
	void NetFuncTurnOnCampFire(ObjectId objectId) {}
	void NetFuncTurnOffCampFire(ObjectId objectId) {}
	void NetFuncCraftItemByWorkbench(ObjectId objectId, std::int32_t dataId) {}
	void NetFuncSetBuildingPassword(ObjectId objectId, const std::string &password) {}
	void NetFuncLockBuilding(ObjectId objectId) {}
	void NetFuncUnlockBuilding(ObjectId objectId) {}
};

}
