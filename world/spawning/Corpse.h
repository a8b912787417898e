#pragma once

#include <functional>

#include "engine/core/async/Routine.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

class DamageableEntity;

// Server: the time between the death of a monster or harvestable and its replacement. The entity updates it, so its
// timers cannot outlast the death that set them.
class Corpse
{
public:
	static constexpr float EmptyLootBagDestroyDelay = 3.0f; // seconds

	bool Exists() const { return exists; }
	// The entity despawns after `destroyDelay` seconds of game time. If it waits for looters, it also despawns shortly
	// after its loot bag has been emptied.
	void Begin(float destroyDelay, bool waitsForLooters);
	// The routine that will spawn the replacement.
	void SetReplacement(Routine routine) { replacement = std::move(routine); }
	// The entity was revived: it neither despawns nor is replaced.
	void Cancel();
	// Returns true, once, when the loot bag has become empty.
	bool Update(DamageableEntity &entity);

private:
	Routine replacement;
	float remaining = 0.0f;
	bool exists = false;
	bool isWaitingForLooters = false;
};

// Spawns an entity that is part of the scene again, with an empty loot bag and a random yaw, after `delay` seconds of
// real time. `restore` is called right before. The peer owns the routine, since the entity's own end with its despawn.
Routine RespawnSceneObject(Ref<DamageableEntity> entity, double delay, Vector3 position, std::function<void()> restore);

}
