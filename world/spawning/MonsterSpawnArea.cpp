/*
 * Fills an area with monsters from three configured lists, which Population merges into one list
 * of templates and amounts. Registration, SpawnAll and the land and water queries all work from
 * that list, so they agree on what the area holds. Spawn waits, picks water or land by the
 * template's isfish flag, prepares the monster and passes it to the session.
 */
#include "world/spawning/MonsterSpawnArea.h"

#include <algorithm>
#include <cmath>

#include "core/actors/MonsterCharacter.h"
#include "core/game/GameInstance.h"
#include "core/util/Saturate.h"
#include "engine/core/object/Describe.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"

namespace Talvaro
{

namespace
{

// `prefab` must not be empty: Population drops empty ones, and Spawn returns before it gets here.
// A template without character data counts as no fish.
bool IsFishTemplate(const Ref<IMonsterCharacterEntity> &prefab)
{
	const MonsterCharacter *data = prefab->GetMonsterCharacter();
	return data && data->isfish;
}

}

void MonsterSpawnArea::Describe(ClassInfo<MonsterSpawnArea> &c)
{
	c.Base<GameArea>();
	c.Fields<&MonsterSpawnArea::monsterCharacterEntities, &MonsterSpawnArea::amountSingle,
			 &MonsterSpawnArea::spawnMonsters, &MonsterSpawnArea::spawnMonsterTables>();
}

void MonsterSpawnArea::RegisterAssets()
{
	for (const SpawnMonsterCharacterEntitiy &entry : Population())
		GameInstance::AddCharacterEntities({entry.monster.Get()});
}

void MonsterSpawnArea::SpawnAll()
{
	for (const SpawnMonsterCharacterEntitiy &entry : Population())
		for (int i = 0; i < entry.amount; ++i)
			Spawn(entry.monster, 0.0f);
}

Routine MonsterSpawnArea::Spawn(Ref<IMonsterCharacterEntity> prefab, float delay)
{
	co_await RealSeconds{delay};
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	// Tested after the delay, because the session may have ended meanwhile.
	if (!prefab || !session || !session->IsServer())
		co_return;
	const Vector3 position = IsFishTemplate(prefab) ? GetRandomPosition_WaterOnly() : GetRandomPosition_GroundOnly();
	SceneObject &object = Instantiate(prefab->Entity()->Self(), position, GetRandomRotation());
	// An object without this component is still spawned, but gets neither a level nor a link to
	// this area.
	if (auto *monster = object.Get<BaseMonsterCharacterEntity>())
	{
		monster->SetLevel(1);
		monster->SetSpawnArea(*this, position);
	}
	session->Spawn(object);
}

bool MonsterSpawnArea::NeedsLand() const
{
	// all_of holds for an empty list, so an area without monsters needs no land.
	return !std::ranges::all_of(Population(), IsFishTemplate, &SpawnMonsterCharacterEntitiy::monster);
}

bool MonsterSpawnArea::NeedsWater() const
{
	return std::ranges::any_of(Population(), IsFishTemplate, &SpawnMonsterCharacterEntitiy::monster);
}

std::vector<SpawnMonsterCharacterEntitiy> MonsterSpawnArea::Population() const
{
	std::vector<SpawnMonsterCharacterEntitiy> entries;
	entries.reserve(monsterCharacterEntities.size() + spawnMonsters.size());
	// An amountSingle of 2.1 gives 3 of each template, and 40000 is capped at 32767, the most a
	// 16-bit amount can hold. With 0, the entries stay in the list: nothing spawns from them, but
	// they are registered.
	for (const auto &prefab : monsterCharacterEntities)
		entries.push_back({prefab, Saturate<std::int16_t>(TruncateToInt(std::ceil(amountSingle)))});
	// Entries aren't merged: a monster listed here and in a table is spawned for both amounts.
	entries.insert(entries.end(), spawnMonsters.begin(), spawnMonsters.end());
	for (const MonsterWaveTable *table : spawnMonsterTables)
		if (table)
			entries.insert(entries.end(), table->waveMonsters.begin(), table->waveMonsters.end());
	// Comes last so that it covers the entries of all three lists.
	std::erase_if(entries, [](const SpawnMonsterCharacterEntitiy &entry) { return !entry.monster; });
	return entries;
}
}
