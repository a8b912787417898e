#include "world/RegisterWorld.h"

#include "engine/core/object/Describe.h"
#include "world/buildings/BuildingArea.h"
#include "world/buildings/BuildingMaterial.h"
#include "world/buildings/DoorEntity.h"
#include "world/buildings/StorageEntity.h"
#include "world/buildings/WorkbenchEntity.h"
#include "world/drops/ItemDropEntity.h"
#include "world/harvesting/HarvestableEntity.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"
#include "world/monsters/MonsterActivityComponent.h"
#include "world/monsters/MonsterAttackComponent.h"
#include "world/monsters/MonsterSkillComponent.h"
#include "world/npcs/NpcEntity.h"
#include "world/player/PlayerCharacterEntity.h"
#include "world/scenery/WaterSplashes.h"
#include "world/spawning/HarvestableSpawnArea.h"
#include "world/spawning/MonsterSpawnArea.h"
#include "world/travel/WarpPortalEntity.h"

namespace Talvaro
{

void RegisterWorld()
{
	RegisterClasses<MonsterCharacterEntity, MonsterActivityComponent, MonsterAttackComponent, MonsterSkillComponent>();

	RegisterClasses<ItemDropEntity>();

	RegisterClasses<BuildingArea, BuildingEntity, BuildingMaterial, DoorEntity, StorageEntity, WorkbenchEntity>();

	RegisterClasses<HarvestableEntity>();

	RegisterClasses<WaterSplashes>();

	RegisterClasses<PlayerCharacterEntity, PlayerCharacterEntity2D>();
	RegisterClasses<HarvestableSpawnArea, MonsterSpawnArea, NpcEntity, WarpPortalEntity>();
}

}
