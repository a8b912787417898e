#include "world/spawning/WaveSpawnArea.h"

#include <algorithm>
#include <unordered_set>

#include "core/actors/MonsterCharacter.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/navigation/Navigation.h"
#include "entity/combat/SafeArea.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"
#include "world/survival/SunEntity.h"

namespace Talvaro
{

namespace
{

struct WaveAreas
{
	std::vector<WaveSpawnArea *> enabled;
};
}

void WaveSpawnArea::Describe(ClassInfo<WaveSpawnArea> &c)
{
	c.Base<GameArea>();
	c.Fields<&WaveSpawnArea::spawnMonsterTables>();
}

const std::vector<WaveSpawnArea *> &WaveSpawnArea::All(Application &app)
{
	return app.Get<WaveAreas>().enabled;
}

void WaveSpawnArea::RegisterAssets()
{
	std::unordered_set<const MonsterWaveTable *> registered; // hundreds of waves share a few tables
	for (const MonsterWaveTable *table : spawnMonsterTables)
		if (table && registered.insert(table).second)
			for (const SpawnMonsterCharacterEntitiy &entry : table->waveMonsters)
				GameInstance::AddCharacterEntities({entry.monster.Get()});
}

void WaveSpawnArea::SpawnAll(int chasu, Vector3 playerPosition, const std::string &characterId)
{
	const auto index = static_cast<std::size_t>(chasu);
	if (index >= spawnMonsterTables.size() || !spawnMonsterTables[index])
		return;
	int count = 0;
	for (const SpawnMonsterCharacterEntitiy &entry : spawnMonsterTables[index]->waveMonsters)
		for (int i = 0; entry.monster && i < entry.amount; ++i)
			Spawn(entry.monster, static_cast<float>(count++) * SpawnInterval, playerPosition, characterId);
}

Routine WaveSpawnArea::Spawn(Ref<IMonsterCharacterEntity> prefab, float delay, Vector3 playerPosition,
							 std::string characterId)
{
	co_await RealSeconds{delay};
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	if (!prefab || !session || !session->IsServer())
		co_return;
	// The rest of a wave that began late in the night would only drop dead.
	const MonsterCharacter *data = prefab->GetMonsterCharacter();
	if (const SunEntity *sun = SunEntity::Find(App()); sun && sun->isDay && data && data->iswaveMonster)
		co_return;

	const std::optional<Vector3> position = FindApproachPosition(playerPosition);
	if (!position)
		co_return;
	SceneObject &object = Instantiate(prefab->Entity()->Self(), *position, GetRandomRotation());
	if (auto *monster = object.Get<BaseMonsterCharacterEntity>())
	{
		monster->SetLevel(1);
		monster->useLootBag = false;
		monster->SetSpawnArea2(*this, *position);
		monster->waveTargetId = characterId;
	}
	session->Spawn(object);
}

void WaveSpawnArea::OnEnable()
{
	App().Get<WaveAreas>().enabled.push_back(this);
}

void WaveSpawnArea::OnDisable()
{
	std::erase(App().Get<WaveAreas>().enabled, this);
}

// A monster on a roof, on a cliff, beyond deep water or in a safe area would never arrive. The tries are few because a
// failed path search is expensive, and all of them fail when it is the player who is out of reach.
std::optional<Vector3> WaveSpawnArea::FindApproachPosition(Vector3 playerPosition) const
{
	constexpr int maxTries = 8;
	const Navigation &navigation = App().Get<Navigation>();
	std::vector<Vector3> path;
	std::optional<Vector3> position;
	for (int i = 0; i < maxTries; ++i)
	{
		const Vector3 candidate = GetRandomPosition_Wave(playerPosition);
		if (LiesInSafeArea(App(), candidate))
			continue;
		position = candidate;
		if (!navigation.HasMesh() ||
			navigation.FindPath(candidate, playerPosition, path, false) == PathStatus::Complete)
			break;
	}
	return position;
}

}
