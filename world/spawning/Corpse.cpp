/*
 * Counts down the time until a dead entity despawns, and brings scene objects back later. Begin
 * arms the countdown, the entity's calls to Update run it down, and Cancel disarms it and stops
 * the replacement routine.
 */
#include "world/spawning/Corpse.h"

#include <algorithm>

#include "engine/net/replication/NetworkGameManager.h"
#include "entity/combat/DamageableEntity.h"
#include "world/spawning/GameArea.h"

namespace Talvaro
{

void Corpse::Begin(float destroyDelay, bool waitsForLooters)
{
	exists = true;
	remaining = destroyDelay;
	isWaitingForLooters = waitsForLooters;
}

void Corpse::Cancel()
{
	exists = false;
	replacement.Stop();
}

bool Corpse::Update(DamageableEntity &entity)
{
	if (!exists)
		return false;
	if (isWaitingForLooters && entity.LootBag().IsEmpty())
	{
		isWaitingForLooters = false;
		// An emptied bag can only shorten the wait: 30 seconds left become 3, but 2 stay 2.
		remaining = std::min(remaining, EmptyLootBagDestroyDelay);
		return true;
	}
	if ((remaining -= entity.DeltaTime()) <= 0.0f)
	{
		exists = false;
		entity.NetworkDestroy();
	}
	return false;
}

Routine RespawnSceneObject(Ref<DamageableEntity> entity, double delay, Vector3 position, std::function<void()> restore)
{
	co_await RealSeconds{delay};
	// The despawn runs on game time, which may be slower.
	while (entity && entity->GetNetworkIdentity().IsSpawned())
		co_await NextFrame{};
	// Tested after the waits, during which the entity may have been destroyed.
	if (!entity || !entity->IsServer())
		co_return;
	entity->ClearLootBag();
	restore();
	entity->Manager()->SpawnSceneObject(entity->GetObjectId(), position, RandomSpawnRotation(entity->App()));
}

}
