#include "world/spawning/MonsterSpawnArea.h"

#include <cmath>

#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "entity/base/BaseGameEntity.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"

namespace Talvaro
{

void MonsterSpawnArea::Describe(ClassInfo<MonsterSpawnArea> &c)
{
	c.Base<GameArea>();
	c.Field("monsterCharacterEntities", &MonsterSpawnArea::monsterCharacterEntities);
	c.Field("amountSingle", &MonsterSpawnArea::amountSingle);
	c.Field("spawnMonsters", &MonsterSpawnArea::spawnMonsters);
	c.Field("spawnMonsterTables", &MonsterSpawnArea::spawnMonsterTables);
}

void MonsterSpawnArea::SpawnAll()
{
	const auto spawn = [this](const Ref<IMonsterCharacterEntity> &prefab, int count)
	{
		for (int i = 0; i < count; ++i)
			Spawn(prefab, 0.0f);
	};
	for (const auto &prefab : monsterCharacterEntities)
		spawn(prefab, static_cast<int>(std::ceil(amountSingle)));
	for (const SpawnMonsterCharacterEntitiy &entry : spawnMonsters)
		spawn(entry.monster, entry.amount);
	for (const MonsterWaveTable *table : spawnMonsterTables)
		if (table)
			for (const SpawnMonsterCharacterEntitiy &entry : table->waveMonsters)
				spawn(entry.monster, entry.amount);
}

Routine MonsterSpawnArea::Spawn(Ref<IMonsterCharacterEntity> prefab, float delay)
{
	co_await RealSeconds{delay};
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	if (!prefab || !session || !session->IsServer())
		co_return;
	SceneObject &object = Instantiate(prefab->Entity()->Self(), GetRandomPosition_GroundOnly(), GetRandomRotation());
	if (auto *monster = object.Get<BaseMonsterCharacterEntity>())
	{
		monster->SetLevel(1);
		monster->SetSpawnArea(*this, object.Position());
	}
	session->Spawn(object);
}

LayerMask MonsterSpawnArea::GroundLayerMask() const
{
	return static_cast<LayerMask>(GameInstance::Singleton()->GetMonsterSpawnGroundDetectionLayerMask());
}

}
