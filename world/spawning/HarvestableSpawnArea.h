#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/async/Routine.h"
#include "world/spawning/GameArea.h"

namespace Talvaro
{

class HarvestableEntity;

// Server: populates its area with trees, rocks and plants when the world is spawned.
class HarvestableSpawnArea : public GameArea
{
public:
	static void Describe(ClassInfo<HarvestableSpawnArea> &c);

	std::vector<Ref<HarvestableEntity>> harvestableEntities; // templates
	std::int16_t amount = 1;                                 // of each

	void SpawnAll();
	// Spawns one harvestable after `delay` seconds of real time.
	Routine Spawn(float delay, Ref<HarvestableEntity> prefab);

protected:
	LayerMask GroundLayerMask() const override;
};

}
