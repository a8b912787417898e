/*
 * Describes an asset that lists the monsters of waves, and the small struct that pairs a monster
 * with the amount to spawn.
 */
#include "core/MonsterWaveTable.h"

#include "core/ICharacterEntity.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void SpawnMonsterCharacterEntitiy::Describe(ClassInfo<SpawnMonsterCharacterEntitiy> &c)
{
	c.Field("monster", &SpawnMonsterCharacterEntitiy::monster);
	c.Field("amount", &SpawnMonsterCharacterEntitiy::amount);
}

void MonsterWaveTable::Describe(ClassInfo<MonsterWaveTable> &c)
{
	c.Base<Asset>();
	c.Field("waveMonsters", &MonsterWaveTable::waveMonsters);
}

}
