#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "engine/core/object/Object.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class BuildingEntity;
class BuildingSaveData;

// Server: the buildings that players have built on the current map, by building id. Every building is
// created and destroyed through this class, so a server that keeps them in a database overrides two functions.
class BuildingRegistry
{
public:
	explicit BuildingRegistry(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~BuildingRegistry() = default;

	// Server setting: how much ground a player may build on on a map, in square metres (PlayerBuilding.cpp). What stands
	// on other buildings takes none.
	int maxGround = 0; // 0: no limit

	// Spawns and registers a building. `initialize` is set for one that is restored from a save. Returns null if its
	// template is unknown.
	virtual BuildingEntity *CreateBuildingEntity(const BuildingSaveData &saveData, bool initialize);
	virtual void DestroyBuildingEntity(const std::string &id);
	// Forgets the players' buildings without destroying them.
	void Clear();

	// Gives a building that is part of the scene an id, the same in every run, so that its storage can be saved. The
	// building itself is not saved.
	void RegisterSceneBuilding(BuildingEntity &building);
	// Returns and forgets the buildings that stand on this one, whichever of them was created first.
	std::vector<Ref<BuildingEntity>> TakeChildren(const std::string &parentId);

	// Null if there is none, or if it is not a T.
	template <class T = BuildingEntity> T *TryGetBuildingEntity(const std::string &id) const
	{
		const auto found = buildingEntities.find(id);
		return found == buildingEntities.end() ? nullptr : dynamic_cast<T *>(found->second.Get());
	}
	std::vector<BuildingEntity *> GetBuildingEntities() const; // the players', in the order of creation

protected:
	BaseGameNetworkManager &manager;

private:
	std::unordered_map<std::string, Ref<BuildingEntity>> buildingEntities;
	std::vector<Ref<BuildingEntity>> creationOrder;                             // may hold expired references
	std::unordered_map<std::string, std::vector<Ref<BuildingEntity>>> children; // by parent id
};

}
