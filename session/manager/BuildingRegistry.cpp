#include "session/manager/BuildingRegistry.h"

#include "character/records/BuildingSaveData.h"
#include "core/game/GameInstance.h"
#include "session/manager/BaseGameNetworkManager.h"

namespace Talvaro
{

BuildingEntity *BuildingRegistry::CreateBuildingEntity(const BuildingSaveData &saveData, bool)
{
	return nullptr;
}

void BuildingRegistry::DestroyBuildingEntity(const std::string &id)
{
	// Removed first: a building takes its children along, through this function.
	const auto entry = buildingEntities.extract(id);
	if (!entry)
		return;
	std::erase(creationOrder, entry.mapped());
}

void BuildingRegistry::Clear()
{
	buildingEntities.clear();
	creationOrder.clear();
}

std::vector<BuildingEntity *> BuildingRegistry::GetBuildingEntities() const
{
	std::vector<BuildingEntity *> buildings;
	buildings.reserve(creationOrder.size());
	for (BuildingEntity *building : creationOrder)
		if (building)
			buildings.push_back(building);
	return buildings;
}

}
