/*
 * Joins the registrations that the cluster needs into one call: the database and character
 * appearance bring functions of their own, while the remaining classes are listed by type. A new
 * server class must join a list here.
 */
#include "server/mmo/RegisterCluster.h"

#include "engine/core/object/Describe.h"
#include "server/database/RegisterDatabase.h"
#include "server/mmo/central/CentralNetworkManager.h"
#include "server/mmo/central/CharacterAppearance.h"
#include "server/mmo/chat/ChatNetworkManager.h"
#include "server/mmo/instance/LogGUI.h"
#include "server/mmo/instance/MMOServerInstance.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "server/mmo/spawn/MapSpawnNetworkManager.h"

namespace Talvaro::MMO
{

void RegisterCluster()
{
	RegisterDatabase();
	RegisterCharacterAppearance();
	RegisterClasses<CentralNetworkManager, ChatNetworkManager, MapNetworkManager>();
	RegisterClasses<LogGUI, MMOServerInstance, MapSpawnNetworkManager>();
}

}
