#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/maps/MonsterWaveTable.h"
#include "engine/core/async/Routine.h"
#include "world/spawning/GameArea.h"

namespace Talvaro
{

// Server: sends the night waves towards a player, one monster at a time. They are not replaced.
class WaveSpawnArea : public GameArea
{
public:
	static void Describe(ClassInfo<WaveSpawnArea> &c);
	static constexpr float SpawnInterval = 10.0f; // seconds of real time

	// The enabled wave areas of the peer's scene.
	static const std::vector<WaveSpawnArea *> &All(Application &app);

	std::vector<MonsterWaveTable *> spawnMonsterTables; // by wave index

	void RegisterAssets() override;
	// `chasu` is the wave's number. One without a table spawns nothing.
	virtual void SpawnAll(int chasu, Vector3 playerPosition, const std::string &characterId);
	// Spawns one monster at level 1, without a loot bag, after `delay` seconds of real time.
	virtual Routine Spawn(Ref<IMonsterCharacterEntity> prefab, float delay, Vector3 playerPosition,
						  std::string characterId);

protected:
	void OnEnable() override;
	void OnDisable() override;

private:
	// None if all tries lie in a safe area.
	std::optional<Vector3> FindApproachPosition(Vector3 playerPosition) const;
};

}
