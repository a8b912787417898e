#include "session/manager/WorldSpawner.h"

#include <algorithm>
#include <exception>
#include <functional>

#include "core/game/GameInstance.h"
#include "core/language/LanguageManager.h"
#include "core/maps/BaseMapInfo.h"
#include "core/maps/NpcDatabase.h"
#include "core/maps/WarpPortalDatabase.h"
#include "core/scene/PoolSystem.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "model/effects/GameEffect.h"
#include "model/effects/ProjectileEffect.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/buildings/CampFireEntity.h"
#include "world/npcs/NpcEntity.h"
#include "world/spawning/HarvestableSpawnArea.h"
#include "world/spawning/MonsterSpawnArea.h"
#include "world/travel/WarpPortalEntity.h"

namespace Talvaro
{

namespace
{

// One kind of thing to spawn. Progress runs from `offset` over `span`; `end` is reported afterwards.
struct SpawnGroup
{
	const char *what;
	float offset, span, end;
	std::vector<std::function<void()>> steps; // one per frame
};

void SpawnPortal(BaseGameNetworkManager &manager, const WarpPortal &entry)
{
	const WarpPortalEntity *prefab = dynamic_cast<WarpPortalEntity *>(entry.entityPrefab.Get());
	if (const SceneObject *fallback = GameInstance::Singleton()->warpPortalEntityPrefab; !prefab && fallback)
		prefab = fallback->Get<WarpPortalEntity>();
	if (!prefab)
		return;
	WarpPortalEntity &portal = Instantiate(*prefab, entry.position);
	portal.type = entry.warpPortalType;
	portal.mapInfo = entry.warpToMapInfo;
	portal.position = entry.warpToPosition;
	manager.Spawn(portal.Self());
}

void SpawnNpc(BaseGameNetworkManager &manager, const Npc &entry)
{
	const auto *prefab = dynamic_cast<NpcEntity *>(entry.entityPrefab.Get());
	if (!prefab)
		return;
	NpcEntity &npc = Instantiate(*prefab, entry.position, FromEuler(entry.rotation));
	npc.SetTitle(entry.title);
	npc.startDialog = entry.startDialog;
	npc.graph = entry.graph;
	manager.Spawn(npc.Self());
}

template <class Area> void AddAreas(SpawnGroup &group, const Scenes &scenes)
{
	for (Area *found : scenes.All<Area>())
		group.steps.emplace_back(
			[area = Ref<Area>(found)]
			{
				if (area)
					area->SpawnAll();
			});
}

std::vector<SpawnGroup> PlanSpawn(BaseGameNetworkManager &manager)
{
	SpawnGroup portals{"warp portals", 0.0f, 0.1f, 0.1f}, npcs{"NPCs", 0.25f, 0.1f, 0.2f},
		monsters{"monsters", 0.2f, 0.3f, 0.5f}, harvestables{"harvestables", 0.6f, 0.4f, 0.95f};
	if (const BaseMapInfo *map = BaseGameNetworkManager::CurrentMapInfo())
	{
		for (const WarpPortal &entry : GameInstance::MapWarpPortals().Find(map->Id()))
			portals.steps.emplace_back([&manager, entry] { SpawnPortal(manager, entry); });
		for (const Npc &entry : GameInstance::MapNpcs().Find(map->Id()))
			npcs.steps.emplace_back([&manager, entry] { SpawnNpc(manager, entry); });
	}
	AddAreas<MonsterSpawnArea>(monsters, manager.App().scenes);
	AddAreas<HarvestableSpawnArea>(harvestables, manager.App().scenes);
	return {portals, npcs, monsters, harvestables};
}

}

void WorldSpawner::SpawnEntities()
{
	serverSceneLoadedTime = manager.App().clock.UnscaledTime();
	const unsigned run = currentRun;
	const Routine started = SpawnRoutine(&manager, run);
	if (run == currentRun)
		routine = started;
}

void WorldSpawner::Reset()
{
	++currentRun;
	routine.Stop();
	readyToInstantiateObjectsStates.clear();
	isReadyToInstantiateObjects = isReadyToInstantiatePlayers = false;
}

void WorldSpawner::RegisterEntities()
{
	CampFireEntity::RegisterCrops(manager);
	for (GameArea *area : manager.App().scenes.All<GameArea>())
		area->RegisterAssets();
	PoolSystem::Clear();
	for (PoolDescriptor *prefab : GameInstance::PoolingObjectPrefabs())
	{
		const bool isVisualOnly = dynamic_cast<GameEffect *>(prefab) || dynamic_cast<ProjectileEffect *>(prefab);
		if (manager.IsClient() || !isVisualOnly)
			PoolSystem::InitPool(prefab);
	}
}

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

Routine WorldSpawner::SpawnRoutine(BaseGameNetworkManager *session, unsigned run)
{
	BaseGameNetworkManager &manager = *session;
	WorldSpawner &spawner = manager.Spawner();
	try
	{
		while (!spawner.IsReadyToInstantiateObjects())
			co_await NextFrame{};
		const std::string sceneName = manager.App().scenes.ActiveName();
		// Returns false if a listener has ended the scene.
		const auto report = [&](const auto &event, float progress)
		{
			event(sceneName, true, progress);
			return run == spawner.currentRun;
		};
		if (!report(manager.onSpawnEntitiesStart, 0.0f))
			co_return;
		co_await manager.PreSpawnEntities();
		spawner.RegisterEntities();

		for (const SpawnGroup &group : PlanSpawn(manager))
		{
			LogDevelopment("[WorldSpawner] Spawning {}", group.what);
			for (std::size_t i = 0; i < group.steps.size(); ++i)
			{
				group.steps[i]();
				co_await NextFrame{};
				const float progress =
					group.offset + group.span * static_cast<float>(i) / static_cast<float>(group.steps.size());
				LogDevelopment("[WorldSpawner] Spawning {} {}", group.what, progress);
				if (!report(manager.onSpawnEntitiesProgress, progress))
					co_return;
			}
			co_await NextFrame{};
			if (!report(manager.onSpawnEntitiesProgress, group.end))
				co_return;
		}

		const GameInstance *game = GameInstance::Singleton();
		if (game && game->serverCharacterPrefab && !manager.IsClient() && manager.App().settings.hasGraphics)
		{
			LogDevelopment("[WorldSpawner] Spawning server character");
			const BaseMapInfo *shownMap = BaseGameNetworkManager::CurrentMapInfo();
			Instantiate(*game->serverCharacterPrefab, shownMap ? shownMap->StartPosition() : Zero);
		}
		co_await manager.PostSpawnEntities();
		if (!report(manager.onSpawnEntitiesFinish, 0.98f))
			co_return;
		spawner.isReadyToInstantiatePlayers = true;
		report(manager.onSpawnEntitiesFinish, 1.0f);
	}
	catch (const std::exception &error)
	{
		LogError("[WorldSpawner] The world spawn failed, so the session ends: {}", error.what());
		manager.Abort(LanguageManager::GetText("UI_ERROR_WORLD_SPAWN_FAILED") + "\n" + error.what());
	}
}
}
