#pragma once

#include "session/manager/BuildingRegistry.h"

namespace Talvaro::MMO
{

class MapNetworkManager;

// A map server's buildings. One that is put up or torn down enters the next save, which starts at once, together with
// the inventory that its kit came from. Restoring a building writes nothing.
class MapBuildingRegistry : public BuildingRegistry
{
public:
	explicit MapBuildingRegistry(MapNetworkManager &owner);

	BuildingEntity *CreateBuildingEntity(const BuildingSaveData &saveData, bool initialize) override;
	void DestroyBuildingEntity(const std::string &id) override;

private:
	MapNetworkManager &map;
};

}
