#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "engine/core/async/Routine.h"
#include "world/player/PlayerComponent.h"

namespace Talvaro
{

class BuildingEntity;

// A player's requests that place, remove, lock and operate buildings. The server refuses them silently.
class PlayerBuilding : public PlayerComponent
{
public:
	static void Describe(ClassInfo<PlayerBuilding> &c);

	// --- Owning client. Each returns whether it sent the request.
	bool RequestBuild(std::int16_t itemIndex, Vector3 position, Quaternion rotation, ObjectId parentObjectId)
	{
		return Player().CanDoActions() &&
			   Call(&PlayerBuilding::NetFuncBuild, itemIndex, position, rotation, parentObjectId);
	}
	bool RequestDestroyBuilding(ObjectId id)
	{
		return Player().CanDoActions() && Call(&PlayerBuilding::NetFuncDestroyBuilding, id);
	}
	bool RequestOpenDoor(ObjectId id, const std::string &password)
	{
		return Call(&PlayerBuilding::NetFuncOpenDoor, id, password);
	}
	bool RequestCloseDoor(ObjectId id) { return Call(&PlayerBuilding::NetFuncCloseDoor, id); }
	bool RequestTurnOnCampFire(ObjectId id) { return Call(&PlayerBuilding::NetFuncTurnOnCampFire, id); }
	bool RequestTurnOffCampFire(ObjectId id) { return Call(&PlayerBuilding::NetFuncTurnOffCampFire, id); }
	bool RequestCraftItemByWorkbench(ObjectId id, std::int32_t dataId)
	{
		return Call(&PlayerBuilding::NetFuncCraftItemByWorkbench, id, dataId);
	}
	bool RequestSetBuildingPassword(ObjectId id, const std::string &password)
	{
		return Call(&PlayerBuilding::NetFuncSetBuildingPassword, id, password);
	}
	bool RequestLockBuilding(ObjectId id) { return Call(&PlayerBuilding::NetFuncLockBuilding, id); }
	bool RequestUnlockBuilding(ObjectId id) { return Call(&PlayerBuilding::NetFuncUnlockBuilding, id); }

	// --- Remote functions, registered by the entity. Any argument may come from a modified client.
	void NetFuncBuild(std::int16_t itemIndex, Vector3 position, Quaternion rotation, ObjectId parentObjectId);
	void NetFuncDestroyBuilding(ObjectId objectId);
	void NetFuncOpenDoor(ObjectId objectId, const std::string &password);
	void NetFuncCloseDoor(ObjectId objectId);
	void NetFuncTurnOnCampFire(ObjectId objectId);
	void NetFuncTurnOffCampFire(ObjectId objectId);
	void NetFuncCraftItemByWorkbench(ObjectId objectId, std::int32_t dataId);
	void NetFuncSetBuildingPassword(ObjectId objectId, const std::string &password);
	void NetFuncLockBuilding(ObjectId objectId);
	void NetFuncUnlockBuilding(ObjectId objectId);

	// Whether the player is near enough to use it, and no wall lies between.
	bool IsInReach(const BuildingEntity &building) const;

	// --- Server.
	// The standing building with this id, if the player may act and it is in reach.
	BuildingEntity *FindUsable(ObjectId objectId) const;
	template <class T> T *FindUsable(ObjectId objectId) const { return dynamic_cast<T *>(FindUsable(objectId)); }
	// Calls `use` at once if the building is not locked. Otherwise the code is checked on a worker thread, and `use` is
	// called later if it matches and the building is still usable. The player is told of a wrong code. After five of
	// them, they have one try a minute at this building.
	void WhenUnlocked(BuildingEntity &building, const std::string &code, std::function<void()> use);
	bool IsHashing() const { return !hashing.IsDone(); } // further codes are ignored meanwhile

private:
	BuildingEntity *FindOwnLock(ObjectId objectId) const;
	Routine VerifyCode(Ref<BuildingEntity> building, std::string code, std::function<void()> use);
	Routine StoreCode(Ref<BuildingEntity> building, std::string code);

	Routine hashing; // server: the running VerifyCode or StoreCode
};

}
