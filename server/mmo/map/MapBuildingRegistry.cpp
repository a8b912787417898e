/*
 * Hands creation and destruction to the base registry first and then tells the map's saver, which
 * hears of a creation only if the base call yielded an entity, and of a removal by id.
 */
#include "server/mmo/map/MapBuildingRegistry.h"

#include "server/mmo/map/MapNetworkManager.h"
#include "server/mmo/map/MapSaver.h"

namespace Talvaro::MMO
{

MapBuildingRegistry::MapBuildingRegistry(MapNetworkManager &owner) : BuildingRegistry(owner), map(owner) {}

BuildingEntity *MapBuildingRegistry::CreateBuildingEntity(const BuildingSaveData &saveData, bool initialize)
{
	BuildingEntity *building = BuildingRegistry::CreateBuildingEntity(saveData, initialize);
	if (building)
		map.Saves().AddBuilding(*building, initialize);
	return building;
}

void MapBuildingRegistry::DestroyBuildingEntity(const std::string &id)
{
	BuildingRegistry::DestroyBuildingEntity(id);
	map.Saves().RemoveBuilding(id);
}

}
