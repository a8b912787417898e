#include "core/items/ItemExtension.h"

#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "character/records/ICharacterData.h"
#include "character/stats/StatTotals.h"
#include "core/actors/PlayerCharacter.h"
#include "core/items/WeaponType.h"
#include "core/rules/GameDataHelpers.h"

namespace Talvaro::ItemExtension
{

bool IsDefendEquipment(const IItem &item)
{
	return IsArmor(item) || IsShield(item);
}

bool IsEquipment(const IItem &item)
{
	return IsDefendEquipment(item) || IsWeapon(item);
}

bool IsUsable(const IItem &item)
{
	return IsPotion(item) || IsBuilding(item) || IsPet(item) || IsMount(item) || IsSkill(item);
}

bool IsFish(const IItem &item)
{
	return !item.DismantleReturnItems().empty();
}

bool TryGetWeaponItemEquipType(const IWeaponItem *weaponItem, WeaponItemEquipType &equipType)
{
	equipType = WeaponItemEquipType::OneHand;
	if (!weaponItem || !IsWeapon(*weaponItem))
		return false;
	equipType = weaponItem->EquipType();
	return true;
}

bool CanAttack(const IWeaponItem *item, ICharacterData *character)
{
	if (!item || !IsWeapon(*item) || !character)
		return false;
	const WeaponType *weaponType = item->GetWeaponType();
	const AmmoType *ammoType = weaponType ? weaponType->RequireAmmoType() : nullptr;
	return !ammoType || IndexOfAmmoItem(*character, ammoType) >= 0;
}

bool CanEquip(const IEquipmentItem *item, ICharacterData *character, short level, GameMessage &gameMessage)
{
	gameMessage = GameMessage::None;
	if (!item || !IsEquipment(*item) || !character)
		return false;

	const AttributeAmounts attributes = GetAttributes(*character, true, false);
	for (const auto &[attribute, amount] : item->RequireAttributeAmounts())
	{
		const float *current = attributes.Find(attribute);
		if (current && *current >= amount)
			continue;
		gameMessage = GameMessage::NotEnoughAttributeAmounts;
		return false;
	}
	const EquipmentRequirement &requirement = item->Requirement();
	if (requirement.character && requirement.character != GetDatabase(*character))
	{
		gameMessage = GameMessage::NotMatchCharacterClass;
		return false;
	}
	if (character->Level() < requirement.level)
	{
		gameMessage = GameMessage::NotEnoughLevel;
		return false;
	}
	return true;
}

CharacterStats GetIncreaseStats(const IEquipmentItem *item, short level)
{
	return item && IsEquipment(*item) ? item->IncreaseStats().GetCharacterStats(level) : CharacterStats();
}

CharacterStats GetIncreaseStatsRate(const IEquipmentItem *item, short level)
{
	return item && IsEquipment(*item) ? item->IncreaseStatsRate().GetCharacterStats(level) : CharacterStats();
}

AttributeAmounts GetIncreaseAttributes(const IEquipmentItem *item, short level)
{
	AttributeAmounts result;
	if (item && IsEquipment(*item))
		GameDataHelpers::CombineAttributes(result, item->IncreaseAttributes(), level, 1.0f);
	return result;
}

AttributeAmounts GetIncreaseAttributesRate(const IEquipmentItem *item, short level)
{
	AttributeAmounts result;
	if (item && IsEquipment(*item))
		GameDataHelpers::CombineAttributes(result, item->IncreaseAttributesRate(), level, 1.0f);
	return result;
}

ElementAmounts GetIncreaseResistances(const IEquipmentItem *item, short level)
{
	ElementAmounts result;
	if (item && IsEquipment(*item))
		GameDataHelpers::CombineResistances(result, item->IncreaseResistances(), level, 1.0f);
	return result;
}

ElementAmounts GetIncreaseArmors(const IEquipmentItem *item, short level)
{
	ElementAmounts result;
	if (item && IsEquipment(*item))
		GameDataHelpers::CombineArmors(result, item->IncreaseArmors(), level, 1.0f);
	return result;
}

DamageAmounts GetIncreaseDamages(const IEquipmentItem *item, short level)
{
	DamageAmounts result;
	if (item && IsEquipment(*item))
		GameDataHelpers::CombineDamages(result, item->IncreaseDamages(), level, 1.0f);
	return result;
}

SkillLevels GetIncreaseSkills(const IEquipmentItem *item)
{
	SkillLevels result;
	if (item && IsEquipment(*item))
		GameDataHelpers::CombineSkills(result, item->IncreaseSkillLevels());
	return result;
}

DamageAmounts GetIncreaseDamages(const IAmmoItem *item, short level)
{
	DamageAmounts result;
	if (item && IsAmmo(*item))
		GameDataHelpers::CombineDamages(result, item->IncreaseDamages(), level, 1.0f);
	return result;
}

float GetEffectivenessDamage(const IWeaponItem *item, ICharacterData *character)
{
	if (!item || !IsWeapon(*item) || !item->GetWeaponType())
		return 0.0f;
	return GameDataHelpers::GetEffectivenessDamage(item->GetWeaponType()->CacheEffectivenessAttributes(), character);
}

std::pair<DamageElement *, MinMaxFloat> GetDamageAmount(const IWeaponItem *item, short itemLevel, float statsRate,
														ICharacterData *character)
{
	if (!item || !IsWeapon(*item))
		return {};
	return GameDataHelpers::MakeDamage(item->GetDamageAmount(), itemLevel, statsRate,
									   GetEffectivenessDamage(item, character));
}

std::pair<DamageElement *, float> GetArmorAmount(const IDefendEquipmentItem *item, short level, float rate)
{
	if (!item || !IsDefendEquipment(*item))
		return {};
	return GameDataHelpers::MakeArmor(item->GetArmorAmount(), level, rate);
}

}
