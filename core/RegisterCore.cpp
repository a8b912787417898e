/*
 * Registers the core classes by type, so that content files can create them, and adds two logging
 * hooks to GameInstance. The registration calls run on each call of RegisterCore, while the hooks
 * are added on the first call only.
 */
#include "core/RegisterCore.h"

#include "core/actors/CharacterGender.h"
#include "core/actors/CharacterRace.h"
#include "core/actors/Faction.h"
#include "core/actors/Harvestable.h"
#include "core/actors/MonsterCharacter.h"
#include "core/actors/PlayerCharacter.h"
#include "core/actors/Quest.h"
#include "core/actors/VehicleType.h"
#include "core/game/GameDatabase.h"
#include "core/game/GameInstance.h"
#include "core/game/GameInstanceTools.h"
#include "core/game/NetworkSetting.h"
#include "core/game/NewCharacterSetting.h"
#include "core/game/ResourcesFolderGameDatabase.h"
#include "core/game/SocialSystemSetting.h"
#include "core/items/AmmoItem.h"
#include "core/items/AmmoType.h"
#include "core/items/ArmorItem.h"
#include "core/items/ArmorType.h"
#include "core/items/BuildingItem.h"
#include "core/items/CashShopItem.h"
#include "core/items/EquipmentSet.h"
#include "core/items/Item.h"
#include "core/items/ItemDrop.h"
#include "core/items/ItemRefine.h"
#include "core/items/ItemTables.h"
#include "core/items/JunkItem.h"
#include "core/items/MountItem.h"
#include "core/items/PetItem.h"
#include "core/items/PotionItem.h"
#include "core/items/ShieldItem.h"
#include "core/items/SkillItem.h"
#include "core/items/SocketEnhancerItem.h"
#include "core/items/WeaponItem.h"
#include "core/items/WeaponType.h"
#include "core/items/ZoomWeaponAbility.h"
#include "core/language/LanguageManager.h"
#include "core/language/TextTable.h"
#include "core/language/TipsData.h"
#include "core/maps/MapInfo.h"
#include "core/maps/MonsterWaveTable.h"
#include "core/maps/NpcDatabase.h"
#include "core/maps/WarpPortalDatabase.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/rules/DefaultGameplayRule.h"
#include "core/scene/ImpactEffects.h"
#include "core/scene/ItemCheck.h"
#include "core/scene/PoolDescriptor.h"
#include "core/scene/SimpleFade.h"
#include "core/scene/UtilsComponents.h"
#include "core/scene/Warp.h"
#include "core/skills/GuildSkill.h"
#include "core/skills/SimpleAreaAttackSkill.h"
#include "core/skills/SimpleAreaBuffSkill.h"
#include "core/skills/SimpleAreaFishingSkill.h"
#include "core/skills/SimpleResurrectionSkill.h"
#include "core/skills/Skill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

void RegisterCore()
{
	// The names in each list are sorted, which makes a missing or doubled class easy to spot.
	RegisterClasses<AutoPingPong, AutoRotate, Billboard, CollisionIgnore, Empty, FixRotation, FixScale, ItemCheck,
					LanguageManager, Rotate, SimpleFade, SortSpriteOrderY, Warp>();
	// A new class that content should create needs an include above and an entry here. Abstract
	// bases such as BaseCharacter are left out, since they can't be instantiated. Structs that are
	// only parts of another object, such as HarvestEffectiveness, have a Describe but no entry.
	// ItemListTable and SkillTable share one header, so not every entry has an include of its own
	// name.
	RegisterClasses<AmmoItem, AmmoType, ArmorItem, ArmorType, Attribute, BuildingItem, CashShopDatabase, CashShopItem,
					CharacterGender, CharacterRace, DamageElement, DefaultGameplayRule, EquipmentSet, Faction,
					GameDatabase, GameInstance, GameInstanceTools, GuildSkill, Harvestable, ImpactEffects, Item,
					ItemDropTable, ItemListTable, ItemRefine, JunkItem, MapInfo, MonsterCharacter, MonsterWaveTable,
					MountItem, NetworkSetting, NewCharacterSetting, NpcDatabase, PetItem, PlayerCharacter,
					PoolDescriptor, PotionItem, Quest, ResourcesFolderGameDatabase, ShieldItem, SimpleAreaAttackSkill,
					SimpleAreaBuffSkill, SimpleAreaFishingSkill, SimpleGameplayRule, SimpleResurrectionSkill, Skill,
					SkillItem, SkillTable, SocialSystemSetting, SocketEnhancerItem, VehicleType, WarpPortalDatabase,
					WeaponItem, WeaponType, ZoomWeaponAbility>();
	RegisterClasses<TextTable, TipsData>();

	// The initializer of a local static runs once, so calling RegisterCore again doesn't add the
	// hooks twice and double the log lines. The lambda returns a bool only to give the static a
	// value.
	static const bool hasHooks = []
	{
		// Both hooks ignore the instance they are given and just write a log line.
		GameInstance::awakeHook.Add([](GameInstance &) { LogInfo("[DevExt] GameInstance - Awake"); });
		GameInstance::loadedGameDataHook.Add([](GameInstance &) { LogInfo("[DevExt] GameInstance - LoadedGameData"); });
		return true;
	}();
	// Marks the variable as used, which avoids a compiler warning; its value has no meaning.
	static_cast<void>(hasHooks);
}

}
