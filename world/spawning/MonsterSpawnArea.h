#pragma once

#include <vector>

#include "core/maps/MonsterWaveTable.h"
#include "engine/core/async/Routine.h"
#include "world/spawning/GameArea.h"

namespace Talvaro
{

// Server: populates its area with monsters when the world is spawned, and replaces each one that dies. Fish are put
// under water, all others on dry land.
class MonsterSpawnArea : public GameArea
{
public:
	static void Describe(ClassInfo<MonsterSpawnArea> &c);

	std::vector<Ref<IMonsterCharacterEntity>> monsterCharacterEntities; // templates
	float amountSingle = 0.0f;                                          // of each of those, rounded up
	std::vector<SpawnMonsterCharacterEntitiy> spawnMonsters;
	std::vector<MonsterWaveTable *> spawnMonsterTables;

	void RegisterAssets() override;
	virtual void SpawnAll();
	// Spawns one monster at level 1 after `delay` seconds of real time.
	virtual Routine Spawn(Ref<IMonsterCharacterEntity> prefab, float delay);

	bool NeedsLand() const override;
	bool NeedsWater() const override;

private:
	std::vector<SpawnMonsterCharacterEntitiy> Population() const; // all three lists, without empty templates
};

}
