#include "core/items/Item.h"

#include "character/inventory/CharacterItem.h"
#include "character/inventory/Inventory.h"
#include "character/records/CharacterBuff.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "character/stats/CharacterDataCache.h"
#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/contracts/IPlayerController.h"
#include "core/game/GameDataConst.h"
#include "core/game/GameDataMigration.h"
#include "core/game/GameInstance.h"
#include "core/items/AmmoType.h"
#include "core/items/ArmorType.h"
#include "core/items/BaseWeaponAbility.h"
#include "core/items/EquipmentSet.h"
#include "core/items/PetItem.h"
#include "core/items/WeaponType.h"
#include "core/language/LanguageManager.h"
#include "core/rules/Attribute.h"
#include "core/rules/GameDataHelpers.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Item::Describe(ClassInfo<Item> &c)
{
	c.Base<BaseItem>();
	c.Fields<&Item::itemType, &Item::requirement, &Item::equipmentSet, &Item::maxDurability, &Item::destroyIfBroken,
			 &Item::maxSocket, &Item::armorType, &Item::armorAmount, &Item::weaponType, &Item::damageAmount,
			 &Item::harvestDamageAmount, &Item::moveSpeedRateWhileAttacking, &Item::ammoCapacity, &Item::weaponAbility,
			 &Item::crosshairSetting, &Item::increaseStats, &Item::increaseStatsRate, &Item::increaseAttributes,
			 &Item::increaseAttributesRate, &Item::increaseResistances, &Item::increaseArmors, &Item::increaseDamages,
			 &Item::increaseSkillLevels, &Item::fireType, &Item::fireStagger, &Item::fireSpread, &Item::equipmentModels,
			 &Item::subEquipmentModels, &Item::buff, &Item::ammoType, &Item::petEntity, &Item::socketEnhanceEffect,
			 &Item::mountEntity, &Item::attributeAmount, &Item::skillLevel>();
}

bool Item::Validate()
{
	const bool migratedArmor = GameDataMigration::MigrateArmor(increaseStats, increaseArmors);
	const bool migratedBuffArmor = GameDataMigration::MigrateBuffArmor(buff);
	return migratedArmor || migratedBuffArmor || BaseItem::Validate();
}

void Item::PrepareRelatesData()
{
	GameInstance::AddArmorTypes({armorType});
	GameInstance::AddWeaponTypes({weaponType});
	GameInstance::AddBuildingEntities({buildingEntity});
	GameInstance::AddCharacterEntities({petEntity});
	GameInstance::AddVehicleEntities({mountEntity});
	GameInstance::AddDamageElements(increaseDamages);
	GameInstance::AddDamageElements({damageAmount.damageElement});
	GameInstance::AddSkills(increaseSkillLevels);
	GameInstance::AddSkills({skillLevel.skill});
	if (equipmentSet)
	{
		equipmentSet->Validate();
		equipmentSet->PrepareRelatesData();
	}
}

ItemType Item::GetItemType() const
{
	switch (itemType)
	{
	case LegacyItemType::Armor:
	case LegacyItemType::Weapon:
	case LegacyItemType::Shield:
	case LegacyItemType::Potion:
	case LegacyItemType::Ammo:
	case LegacyItemType::Building:
	case LegacyItemType::Pet:
	case LegacyItemType::SocketEnhancer:
	case LegacyItemType::Mount:
		return static_cast<ItemType>(itemType); // the enumerations share these values
	case LegacyItemType::AttributeIncrease:
	case LegacyItemType::AttributeReset:
	case LegacyItemType::SkillLearn:
	case LegacyItemType::SkillReset:
		return ItemType::Potion;
	case LegacyItemType::Skill:
		return ItemType::Skill;
	case LegacyItemType::Junk:
		break;
	}
	return ItemType::Junk;
}

std::string Item::TypeTitle() const
{
	switch (itemType)
	{
	case LegacyItemType::Junk:
		return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_JUNK);
	case LegacyItemType::Armor:
		return GetArmorType() ? GetArmorType()->Title() : std::string();
	case LegacyItemType::Weapon:
		return GetWeaponType() ? GetWeaponType()->Title() : std::string();
	case LegacyItemType::Shield:
		return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_SHIELD);
	case LegacyItemType::Potion:
	case LegacyItemType::AttributeIncrease:
	case LegacyItemType::AttributeReset:
	case LegacyItemType::SkillLearn:
	case LegacyItemType::SkillReset:
		return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_POTION);
	case LegacyItemType::Ammo:
		return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_AMMO);
	case LegacyItemType::Building:
		return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_BUILDING);
	case LegacyItemType::Pet:
		return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_PET);
	case LegacyItemType::SocketEnhancer:
		return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_SOCKET_ENHANCER);
	case LegacyItemType::Mount:
		return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_MOUNT);
	case LegacyItemType::Skill:
		return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_SKILL);
	}
	return LanguageManager::GetUnknowTitle();
}

ArmorType *Item::GetArmorType() const
{
	if (!armorType)
		if (const GameInstance *game = GameInstance::Singleton())
			armorType = game->DefaultArmorType();
	return armorType;
}

std::string Item::EquipPosition() const
{
	return GetArmorType() ? GetArmorType()->Id() : std::string();
}

WeaponType *Item::GetWeaponType() const
{
	if (!weaponType)
		if (const GameInstance *game = GameInstance::Singleton())
			weaponType = game->DefaultWeaponType();
	return weaponType;
}

WeaponItemEquipType Item::EquipType() const
{
	return GetWeaponType() ? GetWeaponType()->EquipType() : WeaponItemEquipType::OneHand;
}

const AttributeAmounts &Item::RequireAttributeAmounts() const
{
	if (!requireAttributeAmounts)
		GameDataHelpers::CombineAttributes(requireAttributeAmounts.emplace(), requirement.attributeAmounts, 1.0f);
	return *requireAttributeAmounts;
}

void Item::UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem)
{
	if (!character.CanUseItem())
		return;
	const std::int16_t level = characterItem.level; // copied: consuming the item may destroy the record
	switch (itemType)
	{
	case LegacyItemType::Potion:
		if (level > 0 && DecreaseItemsByIndex(character, itemIndex, 1))
			character.ApplyBuff(DataId(), BuffType::PotionBuff, level, &character);
		break;
	case LegacyItemType::Pet:
	{
		static const int petId = MakeDataId("Pet");
		const AttributeAmounts &attributes = CharacterDataCacheManager::GetCaches(character).Attributes;
		PetItem::SummonPet(character, itemIndex, characterItem, attributes.Get(GameInstance::Attributes().Find(petId)));
		break;
	}
	case LegacyItemType::Mount:
		if (level > 0)
			character.Mount(mountEntity);
		break;
	case LegacyItemType::AttributeIncrease:
	case LegacyItemType::AttributeReset:
	case LegacyItemType::SkillLearn:
	case LegacyItemType::SkillReset:
		UseOnPlayer(character, itemIndex);
		break;
	default:
		break;
	}
}

void Item::UseOnPlayer(ICharacterEntity &character, std::int16_t itemIndex)
{
	auto *player = dynamic_cast<IPlayerCharacterEntity *>(&character);
	if (!player)
		return;
	GameMessage gameMessage = GameMessage::None;
	bool succeeded = true;
	if (itemType == LegacyItemType::AttributeReset)
		ResetAttributes(*player, itemIndex);
	else if (itemType == LegacyItemType::SkillReset)
		ResetSkills(*player, itemIndex);
	else if (itemType == LegacyItemType::AttributeIncrease && attributeAmount.attribute)
		succeeded = AddAttribute(*player, gameMessage, attributeAmount.attribute->DataId(),
								 static_cast<std::int16_t>(attributeAmount.amount), itemIndex);
	else if (itemType == LegacyItemType::SkillLearn && skillLevel.skill)
	{
		succeeded = AddSkill(*player, gameMessage, skillLevel.skill->DataId(), skillLevel.level, itemIndex);
		if (!succeeded && gameMessage == GameMessage::None)
			gameMessage = GameMessage::NotMatchCharacterClass;
	}
	if (!succeeded)
		player->SendGameMessage(gameMessage);
}

bool Item::HasCustomAimControls() const
{
	return itemType == LegacyItemType::Skill && skillLevel.skill && skillLevel.skill->HasCustomAimControls();
}

std::optional<Vector3> Item::UpdateAimControls(Vector2 aimAxes, short)
{
	if (itemType != LegacyItemType::Skill || !skillLevel.skill)
		return {};
	return skillLevel.skill->UpdateAimControls(aimAxes, skillLevel.level);
}

void Item::FinishAimControls(bool isCancel)
{
	if (itemType == LegacyItemType::Skill && skillLevel.skill)
		skillLevel.skill->FinishAimControls(isCancel);
	else if (itemType == LegacyItemType::Building)
		if (IPlayerController *controller = IPlayerController::Current())
			controller->FinishBuildAimControls(isCancel);
}

Item &Item::GenerateDefaultItem(WeaponType *type)
{
	SetName(GameDataConst::DEFAULT_WEAPON_ID);
	title = GameDataConst::DEFAULT_WEAPON_TITLE;
	itemType = LegacyItemType::Weapon;
	weaponType = type;
	damageAmount.amount.baseAmount = {1.0f, 1.0f};
	harvestDamageAmount.baseAmount = {1.0f, 1.0f};
	return *this;
}

}
