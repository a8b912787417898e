#include "server/mmo/RegisterCluster.h"

#include "engine/core/object/Describe.h"
#include "server/database/RegisterDatabase.h"
#include "server/mmo/central/CentralNetworkManager.h"
#include "server/mmo/chat/ChatNetworkManager.h"

namespace Talvaro::MMO
{

void RegisterCluster()
{
	RegisterDatabase();
	RegisterClasses<CentralNetworkManager, ChatNetworkManager>();
}

}
