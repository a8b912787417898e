#include "session/RegisterSession.h"

#include "core/game/DefaultAsset.h"
#include "engine/core/object/Describe.h"
#include "session/lan/WalkSession.h"
#include "session/saves/DefaultGameSaveSystem.h"
#include "session/saves/PlayCloudDataManager.h"

namespace Talvaro
{

void RegisterSession()
{
	RegisterClasses<DefaultGameSaveSystem, PlayCloudDataManager, WalkSession>();
	ProvideDefault<BaseGameSaveSystem, DefaultGameSaveSystem>("DefaultGameSaveSystem");
}

}
