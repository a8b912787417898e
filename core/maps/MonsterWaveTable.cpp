#include "core/maps/MonsterWaveTable.h"

#include "core/contracts/ICharacterEntity.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void SpawnMonsterCharacterEntitiy::Describe(ClassInfo<SpawnMonsterCharacterEntitiy> &c)
{
	c.Fields<&SpawnMonsterCharacterEntitiy::monster, &SpawnMonsterCharacterEntitiy::amount>();
}

void MonsterWaveTable::Describe(ClassInfo<MonsterWaveTable> &c)
{
	c.Base<Asset>();
	c.Fields<&MonsterWaveTable::waveMonsters>();
}

}
