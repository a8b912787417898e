#include "core/RegisterCore.h"

#include "core/AmmoItem.h"
#include "core/AmmoType.h"
#include "core/ArmorItem.h"
#include "core/ArmorType.h"
#include "core/Attribute.h"
#include "core/BuildingItem.h"
#include "core/CashShopItem.h"
#include "core/CharacterGender.h"
#include "core/CharacterRace.h"
#include "core/DamageElement.h"
#include "core/DefaultGameplayRule.h"
#include "core/EquipmentSet.h"
#include "core/Faction.h"
#include "core/GameDatabase.h"
#include "core/GameInstance.h"
#include "core/GuildSkill.h"
#include "core/Harvestable.h"
#include "core/ImpactEffects.h"
#include "core/Item.h"
#include "core/ItemDrop.h"
#include "core/ItemRefine.h"
#include "core/ItemTables.h"
#include "core/JunkItem.h"
#include "core/MapInfo.h"
#include "core/MonsterCharacter.h"
#include "core/MonsterWaveTable.h"
#include "core/MountItem.h"
#include "core/NetworkSetting.h"
#include "core/NewCharacterSetting.h"
#include "core/NpcDatabase.h"
#include "core/PetItem.h"
#include "core/PlayerCharacter.h"
#include "core/PoolDescriptor.h"
#include "core/PotionItem.h"
#include "core/Quest.h"
#include "core/ResourcesFolderGameDatabase.h"
#include "core/ShieldItem.h"
#include "core/SimpleAreaAttackSkill.h"
#include "core/SimpleAreaBuffSkill.h"
#include "core/SimpleAreaFishingSkill.h"
#include "core/SimpleFade.h"
#include "core/SimpleResurrectionSkill.h"
#include "core/Skill.h"
#include "core/SkillItem.h"
#include "core/SocialSystemSetting.h"
#include "core/SocketEnhancerItem.h"
#include "core/UtilsComponents.h"
#include "core/VehicleType.h"
#include "core/Warp.h"
#include "core/WarpPortalDatabase.h"
#include "core/WeaponItem.h"
#include "core/WeaponType.h"
#include "core/ZoomWeaponAbility.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"

namespace Talvaro
{

void RegisterCore()
{
	RegisterClasses<AutoPingPong, AutoRotate, Billboard, CollisionIgnore, FixRotation, FixScale, Rotate, SimpleFade,
					SortSpriteOrderY, Warp>();
	RegisterClasses<AmmoItem, AmmoType, ArmorItem, ArmorType, Attribute, BuildingItem, CashShopDatabase, CashShopItem,
					CharacterGender, CharacterRace, DamageElement, DefaultGameplayRule, EquipmentSet, Faction,
					GameDatabase, GameInstance, GuildSkill, Harvestable, ImpactEffects, Item, ItemDropTable,
					ItemListTable, ItemRefine, JunkItem, MapInfo, MonsterCharacter, MonsterWaveTable, MountItem,
					NetworkSetting, NewCharacterSetting, NpcDatabase, PetItem, PlayerCharacter, PoolDescriptor,
					PotionItem, Quest, ResourcesFolderGameDatabase, ShieldItem, SimpleAreaAttackSkill,
					SimpleAreaBuffSkill, SimpleAreaFishingSkill, SimpleGameplayRule, SimpleResurrectionSkill, Skill,
					SkillItem, SkillTable, SocialSystemSetting, SocketEnhancerItem, VehicleType, WarpPortalDatabase,
					WeaponItem, WeaponType, ZoomWeaponAbility>();

	static const bool hasHooks = []
	{
		GameInstance::awakeHook.Add([](GameInstance &) { LogInfo("[DevExt] GameInstance - Awake"); });
		GameInstance::loadedGameDataHook.Add([](GameInstance &) { LogInfo("[DevExt] GameInstance - LoadedGameData"); });
		return true;
	}();
	static_cast<void>(hasHooks);
}

}
