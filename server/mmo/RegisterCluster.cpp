#include "server/mmo/RegisterCluster.h"

#include <mutex>

#include "engine/core/object/Describe.h"
#include "server/database/RegisterDatabase.h"
#include "server/mmo/central/CentralNetworkManager.h"
#include "server/mmo/chat/ChatNetworkManager.h"
#include "server/mmo/map/MapNetworkManager.h"

namespace Talvaro::MMO
{

void RegisterCluster()
{
	RegisterDatabase();
	RegisterClasses<CentralNetworkManager, ChatNetworkManager, MapNetworkManager>();
	static std::once_flag extensionsAdded;
	std::call_once(extensionsAdded, MapNetworkManager::AddDemoExtensions);
}

}
