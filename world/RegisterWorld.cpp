#include "world/RegisterWorld.h"

#include "engine/core/object/Describe.h"
#include "world/buildings/BuildingArea.h"
#include "world/buildings/BuildingEffects.h"
#include "world/buildings/BuildingMaterial.h"
#include "world/buildings/CampFireEntity.h"
#include "world/buildings/DoorEntity.h"
#include "world/buildings/Hinge.h"
#include "world/buildings/ObjectSwitch.h"
#include "world/buildings/StorageEntity.h"
#include "world/buildings/WorkbenchEntity.h"
#include "world/drops/ItemDropEntity.h"
#include "world/harvesting/Fishing_Main.h"
#include "world/harvesting/Fishing_Water.h"
#include "world/harvesting/HarvestableEntity.h"
#include "world/harvesting/HarvestableModel.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"
#include "world/monsters/MonsterActivityComponent.h"
#include "world/monsters/MonsterAttackComponent.h"
#include "world/monsters/MonsterEventLog.h"
#include "world/monsters/MonsterSkillComponent.h"
#include "world/npcs/NpcDialog.h"
#include "world/npcs/NpcDialogGraph.h"
#include "world/npcs/NpcEntity.h"
#include "world/npcs/NpcQuestIndicator.h"
#include "world/player/PlayerCharacterEntity.h"
#include "world/scenery/LandscapeMeshSource.h"
#include "world/scenery/ShapeMeshSource.h"
#include "world/scenery/WaterSplashes.h"
#include "world/spawning/HarvestableSpawnArea.h"
#include "world/spawning/MonsterSpawnArea.h"
#include "world/spawning/WaveSpawnArea.h"
#include "world/survival/AreaDamage.h"
#include "world/survival/ItemChecker_UI.h"
#include "world/survival/Sun.h"
#include "world/survival/SunEntity.h"
#include "world/travel/WarpPortalEntity.h"

namespace Talvaro
{

void RegisterWorld()
{
	RegisterClasses<BuildingArea, BuildingEffects, BuildingEntity, BuildingMaterial, CampFireEntity, DoorEntity, Hinge,
					ObjectSwitch, StorageEntity, WorkbenchEntity>();
	RegisterClasses<Fishing_Main, Fishing_Water, HarvestableEntity, HarvestableModel, ItemDropEntity>();
	RegisterClasses<MonsterActivityComponent, MonsterActivityComponent2D, MonsterAttackComponent,
					MonsterCharacterEntity, MonsterCharacterEntity2D, MonsterEventLog, MonsterSkillComponent>();
	RegisterClasses<NpcDialog, NpcDialogConditions, NpcDialogGraph, NpcEntity, NpcQuestIndicator>();
	RegisterClasses<PlayerCharacterEntity, PlayerCharacterEntity2D, WarpPortalEntity>();
	RegisterClasses<LandscapeMeshSource, ShapeMeshSource, WaterSplashes>();
	RegisterClasses<HarvestableSpawnArea, MonsterSpawnArea, WaveSpawnArea>();
	RegisterClasses<AreaDamage, ItemChecker_UI, ItemChecker_Woori, Sun, SunEntity>();
}

}
