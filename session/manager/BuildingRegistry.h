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

// Server: the buildings that players have built on the current map, by building id.
class BuildingRegistry
{
public:
	explicit BuildingRegistry(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~BuildingRegistry() = default;

	// Spawns and registers a building. `initialize` is set for one that is restored from a save. Returns null if its
	// template is unknown.
	virtual BuildingEntity *CreateBuildingEntity(const BuildingSaveData &saveData, bool initialize);
	virtual void DestroyBuildingEntity(const std::string &id);
	// Forgets the buildings without destroying them.
	void Clear();

	// Null if there is none, or if it is not a T.
	template <class T = BuildingEntity> T *TryGetBuildingEntity(const std::string &id) const
	{
		const auto found = buildingEntities.find(id);
		return found == buildingEntities.end() ? nullptr : dynamic_cast<T *>(found->second.Get());
	}
	std::vector<BuildingEntity *> GetBuildingEntities() const; // in the order of creation

protected:
	BaseGameNetworkManager &manager;

private:
	std::unordered_map<std::string, Ref<BuildingEntity>> buildingEntities;
	std::vector<Ref<BuildingEntity>> creationOrder; // may hold expired references
};

}
