/*
 * Fills an area with copies of harvestable templates. SpawnAll starts one Spawn routine per copy;
 * each waits, asks FindFreePosition for an unoccupied spot, then instantiates the template and
 * hands it to the network session. A copy without a spot keeps its routine alive and counts as
 * pending until one turns up.
 */
#include "world/spawning/HarvestableSpawnArea.h"

#include <algorithm>

#include "core/actors/Harvestable.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/visual/scene/Renderer.h"
#include "entity/combat/CombatQueries.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/harvesting/HarvestableEntity.h"

namespace Talvaro
{

void HarvestableSpawnArea::Describe(ClassInfo<HarvestableSpawnArea> &c)
{
	c.Base<GameArea>();
	c.Fields<&HarvestableSpawnArea::harvestableEntities, &HarvestableSpawnArea::amount,
			 &HarvestableSpawnArea::keepsShadows>();
}

void HarvestableSpawnArea::RegisterAssets()
{
	for (const HarvestableEntity *prefab : harvestableEntities)
		if (prefab && prefab->harvestable)
			for (const ItemDrop &drop : prefab->harvestable->CacheRandomItems())
				GameInstance::AddItems({drop.item});
}

void HarvestableSpawnArea::SpawnAll()
{
	// Three templates with an amount of 4 start 12 routines. Each retries by itself, so one that
	// finds no place doesn't hold up the others.
	for (const auto &prefab : harvestableEntities)
		for (int i = 0; i < amount; ++i)
			Spawn(0.0f, prefab);
}

Routine HarvestableSpawnArea::Spawn(float delay, Ref<HarvestableEntity> prefab)
{
	// Keeps a template whose destroyRespawnDelay is 0 from searching again without a pause. A
	// delay of 30 is left as it is.
	constexpr float minRetryDelay = 1.0f;
	co_await RealSeconds{delay};
	if (!prefab)
		co_return;
	std::optional<Vector3> position = FindFreePosition(*prefab);
	if (!position)
	{
		// Counted once per waiting harvestable, not once per failed try; the warning isn't
		// repeated either.
		++pending;
		LogWarning("[{}] Cannot spawn harvestable it is collided to another entities, pending harvestable amount {}",
				   Self().Name(), pending);
		while (!position)
		{
			co_await RealSeconds{std::max(prefab->destroyRespawnDelay, minRetryDelay)};
			position = FindFreePosition(*prefab);
		}
		--pending;
	}

	// Looked up only after the waits, since the session may have ended during them.
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	if (!session || !session->IsServer())
		co_return;
	HarvestableEntity &harvestable = Instantiate(*prefab, *position, GetRandomRotation());
	if (!keepsShadows)
		for (Renderer *renderer : harvestable.Self().GetAllInChildren<Renderer>(true))
			renderer->SetCastsShadows(false);
	// Set before the session spawns the object, so that the entity already knows its area by then.
	harvestable.SetSpawnArea(*this, *position);
	session->Spawn(harvestable.Self());
}

bool HarvestableSpawnArea::NeedsLand() const
{
	// One template that isn't waterSpawnable is enough to need land. The others accept land or
	// water, so they ask for neither.
	return std::ranges::any_of(harvestableEntities,
							   [](const HarvestableEntity *prefab) { return prefab && !prefab->waterSpawnable; });
}

// Several draws, or a well-filled grove would take minutes to grow.
std::optional<Vector3> HarvestableSpawnArea::FindFreePosition(const HarvestableEntity &prefab) const
{
	constexpr int maxTries = 16;
	const GameInstance &game = *GameInstance::Singleton();
	const auto occupants = static_cast<LayerMask>(game.characterLayer.Mask() | game.itemDropLayer.Mask() |
												  game.buildingLayer.Mask() | game.harvestableLayer.Mask());
	for (int i = 0; i < maxTries; ++i)
	{
		const Vector3 position = prefab.waterSpawnable ? GetRandomPosition() : GetRandomPosition_GroundOnly();
		// A position is free if nothing on the four occupant layers is found within the template's
		// own detection radius.
		if (OverlapObjects(App(), position, prefab.colliderDetectionRadius, occupants).Count() == 0)
			return position;
	}
	return {};
}

}
