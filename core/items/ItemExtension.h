#pragma once

#include <cstdint>
#include <utility>

#include "character/stats/CharacterStats.h"
#include "core/game/GameMessage.h"
#include "core/items/IItem.h"
#include "core/rules/AmountMap.h"
#include "core/util/MinMaxFloat.h"

// Operations on item definitions of any class.
namespace Talvaro
{

class ICharacterData;

namespace ItemExtension
{

// The ItemType, not the class, decides which item interfaces apply.
inline bool IsJunk(const IItem &item)
{
	return item.GetItemType() == ItemType::Junk;
}
inline bool IsArmor(const IItem &item)
{
	return item.GetItemType() == ItemType::Armor;
}
inline bool IsWeapon(const IItem &item)
{
	return item.GetItemType() == ItemType::Weapon;
}
inline bool IsShield(const IItem &item)
{
	return item.GetItemType() == ItemType::Shield;
}
inline bool IsPotion(const IItem &item)
{
	return item.GetItemType() == ItemType::Potion;
}
inline bool IsAmmo(const IItem &item)
{
	return item.GetItemType() == ItemType::Ammo;
}
inline bool IsBuilding(const IItem &item)
{
	return item.GetItemType() == ItemType::Building;
}
inline bool IsPet(const IItem &item)
{
	return item.GetItemType() == ItemType::Pet;
}
inline bool IsSocketEnhancer(const IItem &item)
{
	return item.GetItemType() == ItemType::SocketEnhancer;
}
inline bool IsMount(const IItem &item)
{
	return item.GetItemType() == ItemType::Mount;
}
inline bool IsSkill(const IItem &item)
{
	return item.GetItemType() == ItemType::Skill;
}
bool IsDefendEquipment(const IItem &item);
bool IsEquipment(const IItem &item);
bool IsUsable(const IItem &item);
// True for any item that can be dismantled.
bool IsFish(const IItem &item);

// The following functions accept a null item.

bool TryGetWeaponItemEquipType(const IWeaponItem *weaponItem, WeaponItemEquipType &equipType);
// Whether the character has the ammo that the weapon requires, if any.
bool CanAttack(const IWeaponItem *item, ICharacterData *character);
// Attribute requirements include equipment bonuses but not buffs.
bool CanEquip(const IEquipmentItem *item, ICharacterData *character, short level, GameMessage &gameMessage);

// Equipment bonuses at an item level; empty for other item types.
CharacterStats GetIncreaseStats(const IEquipmentItem *item, short level);
CharacterStats GetIncreaseStatsRate(const IEquipmentItem *item, short level);
AttributeAmounts GetIncreaseAttributes(const IEquipmentItem *item, short level);
AttributeAmounts GetIncreaseAttributesRate(const IEquipmentItem *item, short level);
ElementAmounts GetIncreaseResistances(const IEquipmentItem *item, short level);
ElementAmounts GetIncreaseArmors(const IEquipmentItem *item, short level);
DamageAmounts GetIncreaseDamages(const IEquipmentItem *item, short level);
SkillLevels GetIncreaseSkills(const IEquipmentItem *item);
DamageAmounts GetIncreaseDamages(const IAmmoItem *item, short level);

// Bonus damage from the wielder's attributes.
float GetEffectivenessDamage(const IWeaponItem *item, ICharacterData *character);
std::pair<DamageElement *, MinMaxFloat> GetDamageAmount(const IWeaponItem *item, short itemLevel, float statsRate,
														ICharacterData *character);
std::pair<DamageElement *, float> GetArmorAmount(const IDefendEquipmentItem *item, short level, float rate);

}

}
