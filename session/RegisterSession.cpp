/*
 * Makes the session's classes known to the engine, names the defaults for saving and GM commands,
 * and adds the demo extensions.
 */
#include "session/RegisterSession.h"

#include <mutex>

#include "core/game/DefaultAsset.h"
#include "engine/core/object/Describe.h"
#include "session/lan/LanRpgNetworkManager.h"
#include "session/lan/QuickStart.h"
#include "session/saves/DefaultGameSaveSystem.h"
#include "session/saves/PlayCloudDataManager.h"
#include "session/social/DefaultGMCommands.h"

namespace Talvaro
{

void RegisterSession()
{
	RegisterClasses<DefaultGameSaveSystem, DefaultGMCommands, LanRpgNetworkManager, PlayCloudDataManager, QuickStart>();
	ProvideDefault<BaseGameSaveSystem, DefaultGameSaveSystem>("DefaultGameSaveSystem");
	ProvideDefault<BaseGMCommands, DefaultGMCommands>("DefaultGMCommands");
	// The registrations above run on each call, but the extensions are added once per process,
	// even if threads call this concurrently.
	static std::once_flag extensionsAdded;
	std::call_once(extensionsAdded, BaseGameNetworkManager::AddDemoExtensions);
}

}
