#include "session/manager/BuildingRegistry.h"

#include "character/records/BuildingSaveData.h"
#include "core/game/GameInstance.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/buildings/BuildingEntity.h"

namespace Talvaro
{

BuildingEntity *BuildingRegistry::CreateBuildingEntity(const BuildingSaveData &saveData, bool)
{
	auto *prefab = dynamic_cast<BuildingEntity *>(GameInstance::BuildingEntities().Find(saveData.dataId).Get());
	if (!prefab)
		return nullptr;
	auto &building = *Instantiate(prefab->Self(), saveData.position, saveData.rotation).Get<BuildingEntity>();
	building.SetId(saveData.id);
	building.SetParentId(saveData.parentId);
	building.SetCurrentHp(saveData.currentHp);
	building.SetIsLocked(saveData.isLocked);
	building.SetLockPassword(saveData.lockPassword);
	building.SetCreatorId(saveData.creatorId);
	building.SetCreatorName(saveData.creatorName);
	building.SetProcessingTime(saveData.processingTime);
	building.SetFarmData(saveData.farmData);
	manager.Spawn(building.Self());

	Ref<BuildingEntity> &entry = buildingEntities[saveData.id];
	if (entry)
		std::erase(creationOrder, entry);
	entry = &building;
	creationOrder.push_back(entry);
	return &building;
}

void BuildingRegistry::DestroyBuildingEntity(const std::string &id)
{
	// Removed first: a building takes its children along, through this function.
	const auto entry = buildingEntities.extract(id);
	if (!entry)
		return;
	std::erase(creationOrder, entry.mapped());
	if (BuildingEntity *building = entry.mapped())
		building->Destroy();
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
