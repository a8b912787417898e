#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/content/Content.h"

namespace Talvaro
{

class IMonsterCharacterEntity;

struct SpawnMonsterCharacterEntitiy
{
	Ref<IMonsterCharacterEntity> monster; // template
	std::int16_t amount = 0;
	static void Describe(ClassInfo<SpawnMonsterCharacterEntitiy> &c);
};

// The monsters of one wave.
class MonsterWaveTable : public Asset
{
public:
	static void Describe(ClassInfo<MonsterWaveTable> &c);
	std::vector<SpawnMonsterCharacterEntitiy> waveMonsters;
};

}
