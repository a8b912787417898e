#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/core/async/Routine.h"
#include "world/spawning/GameArea.h"

namespace Talvaro
{

class HarvestableEntity;

// Server: populates its area with trees, rocks and plants when the world is spawned, and replaces each one that is
// harvested, at a new place.
class HarvestableSpawnArea : public GameArea
{
public:
	static void Describe(ClassInfo<HarvestableSpawnArea> &c);

	std::vector<Ref<HarvestableEntity>> harvestableEntities; // templates
	std::int16_t amount = 1;                                 // of each
	bool keepsShadows = false;                               // otherwise the server's copies cast none

	// The harvestables that are waiting for a free place.
	int Pending() const { return pending; }

	void RegisterAssets() override;
	void SpawnAll();
	// Spawns one harvestable after `delay` seconds of real time. If it finds no free place, it tries again after its
	// respawn delay.
	Routine Spawn(float delay, Ref<HarvestableEntity> prefab);

	bool NeedsLand() const override;

private:
	std::optional<Vector3> FindFreePosition(const HarvestableEntity &prefab) const;

	int pending = 0;
};

}
