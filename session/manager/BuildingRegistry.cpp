#include "session/manager/BuildingRegistry.h"

#include <fmt/format.h>

#include "character/records/BuildingSaveData.h"
#include "core/game/GameInstance.h"
#include "engine/core/math/Fnv1a.h"
#include "engine/core/scene/Application.h"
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
	if (!saveData.parentId.empty())
	{
		auto &siblings = children[saveData.parentId];
		std::erase(siblings, nullptr);
		siblings.push_back(entry);
	}
	return &building;
}

void BuildingRegistry::DestroyBuildingEntity(const std::string &id)
{
	// Removed first: Destroy comes back here as long as the building is registered.
	const auto entry = buildingEntities.extract(id);
	if (!entry)
		return;
	std::erase(creationOrder, entry.mapped());
	if (BuildingEntity *building = entry.mapped())
		building->Destroy();
}

void BuildingRegistry::Clear()
{
	std::erase_if(buildingEntities, [](const auto &entry)
				  { return !entry.second || !entry.second->GetNetworkIdentity().IsSceneObject(); });
	creationOrder.clear();
	children.clear();
}

void BuildingRegistry::RegisterSceneBuilding(BuildingEntity &building)
{
	std::string path = manager.App().scenes.ActiveName();
	for (const SceneObject *object = &building.Self(); object; object = object->Parent())
		path += '/' + object->Name();
	// Longer than the ids of the players' buildings, so it can't be one of them.
	building.SetId(fmt::format("{:016x}", Fnv1a(0xcbf29ce484222325ull, path.data(), path.size())));
	buildingEntities[building.Id()] = &building;
}

std::vector<Ref<BuildingEntity>> BuildingRegistry::TakeChildren(const std::string &parentId)
{
	auto entry = children.extract(parentId);
	return entry ? std::move(entry.mapped()) : std::vector<Ref<BuildingEntity>>();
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
