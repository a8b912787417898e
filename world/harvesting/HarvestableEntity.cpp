#include "world/harvesting/HarvestableEntity.h"

#include "core/actors/Harvestable.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void HarvestableEntity::Describe(ClassInfo<HarvestableEntity> &c)
{
	c.Base<DamageableEntity>();
	c.Field("harvestable", &HarvestableEntity::harvestable);
	c.Field("maxHp", &HarvestableEntity::maxHp);
}

std::string HarvestableEntity::Title() const
{
	return harvestable ? harvestable->Title() : std::string();
}

void HarvestableEntity::InitStats()
{
	if (harvestable)
		maxHp = harvestable->maxHp;
	if (IsServer())
		currentHp = maxHp;
}

void HarvestableEntity::EntityAwake()
{
	DamageableEntity::EntityAwake();
	if (const GameInstance *instance = CurrentGameInstance())
	{
		Self().SetTag(instance->harvestableTag);
		Self().SetLayer(instance->harvestableLayer);
	}
}

void HarvestableEntity::SetupNetwork(NetworkSetup &net)
{
	DamageableEntity::SetupNetwork(net);
	InitStats();
}

}
