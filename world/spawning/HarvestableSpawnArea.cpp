#include "world/spawning/HarvestableSpawnArea.h"

#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/harvesting/HarvestableEntity.h"

namespace Talvaro
{

void HarvestableSpawnArea::Describe(ClassInfo<HarvestableSpawnArea> &c)
{
	c.Base<GameArea>();
	c.Field("harvestableEntities", &HarvestableSpawnArea::harvestableEntities);
	c.Field("amount", &HarvestableSpawnArea::amount);
}

void HarvestableSpawnArea::SpawnAll()
{
	for (const auto &prefab : harvestableEntities)
		for (int i = 0; i < amount; ++i)
			Spawn(0.0f, prefab);
}

Routine HarvestableSpawnArea::Spawn(float delay, Ref<HarvestableEntity> prefab)
{
	co_await RealSeconds{delay};
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	if (prefab && session && session->IsServer())
		session->Spawn(Instantiate(prefab->Self(), GetRandomPosition_GroundOnly(), GetRandomRotation()));
}

LayerMask HarvestableSpawnArea::GroundLayerMask() const
{
	return static_cast<LayerMask>(GameInstance::Singleton()->GetHarvestableSpawnGroundDetectionLayerMask());
}

}
