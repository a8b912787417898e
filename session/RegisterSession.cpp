#include "session/RegisterSession.h"

#include "core/DefaultAsset.h"
#include "engine/core/Describe.h"
#include "session/DefaultGameSaveSystem.h"
#include "session/PlayCloudDataManager.h"

namespace Talvaro
{

void RegisterSession()
{
	RegisterClasses<DefaultGameSaveSystem, PlayCloudDataManager>();
	ProvideDefault<BaseGameSaveSystem, DefaultGameSaveSystem>("DefaultGameSaveSystem");
}

}
