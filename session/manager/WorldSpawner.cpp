#include "session/manager/WorldSpawner.h"

#include <algorithm>
#include <exception>

#include "core/game/GameInstance.h"
#include "core/language/LanguageManager.h"
#include "core/maps/BaseMapInfo.h"
#include "core/maps/NpcDatabase.h"
#include "core/maps/WarpPortalDatabase.h"
#include "core/scene/PoolSystem.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "session/manager/BaseGameNetworkManager.h"

namespace Talvaro
{

void WorldSpawner::SpawnEntities()
{
	isReadyToInstantiatePlayers = true;
}

void WorldSpawner::Reset()
{
	++currentRun;
	routine.Stop();
	readyToInstantiateObjectsStates.clear();
	isReadyToInstantiateObjects = isReadyToInstantiatePlayers = false;
}

void WorldSpawner::RegisterEntities() {}

bool WorldSpawner::IsReadyToInstantiateObjects()
{
	if (isReadyToInstantiateObjects)
		return true;
	readyToInstantiateObjectsStates[INSTANTIATES_OBJECTS_DELAY_STATE_KEY] =
		manager.App().clock.UnscaledTime() - serverSceneLoadedTime >= INSTANTIATES_OBJECTS_DELAY;
	BaseGameNetworkManager::updateReadyToInstantiateObjectsStatesHook(manager);
	isReadyToInstantiateObjects =
		std::ranges::all_of(readyToInstantiateObjectsStates, [](const auto &state) { return state.second; });
	return isReadyToInstantiateObjects;
}

Task<> WorldSpawner::WaitOneFrame()
{
	co_await NextFrame{};
}

}
