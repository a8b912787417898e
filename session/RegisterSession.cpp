#include "session/RegisterSession.h"

#include <mutex>

#include "core/game/DefaultAsset.h"
#include "engine/core/object/Describe.h"
#include "session/lan/LanRpgNetworkManager.h"
#include "session/lan/QuickStart.h"
#include "session/lan/WalkSession.h"
#include "session/saves/DefaultGameSaveSystem.h"
#include "session/saves/PlayCloudDataManager.h"

namespace Talvaro
{

void RegisterSession()
{
	RegisterClasses<DefaultGameSaveSystem, LanRpgNetworkManager, PlayCloudDataManager, QuickStart, WalkSession>();
	ProvideDefault<BaseGameSaveSystem, DefaultGameSaveSystem>("DefaultGameSaveSystem");
	static std::once_flag extensionsAdded;
	std::call_once(extensionsAdded, LanRpgNetworkManager::AddDemoExtensions);
}

}
