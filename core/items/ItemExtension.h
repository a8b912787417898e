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
class IPlayerCharacterData;

namespace ItemExtension
{

// What an item reports as its type decides which set of properties it is asked for.
inline bool IsJunk(const IItem &item)
{
	return item.ItemType() == ItemType::Junk;
}
inline bool IsArmor(const IItem &item)
{
	return item.ItemType() == ItemType::Armor;
}
inline bool IsWeapon(const IItem &item)
{
	return item.ItemType() == ItemType::Weapon;
}
inline bool IsShield(const IItem &item)
{
	return item.ItemType() == ItemType::Shield;
}
inline bool IsPotion(const IItem &item)
{
	return item.ItemType() == ItemType::Potion;
}
inline bool IsAmmo(const IItem &item)
{
	return item.ItemType() == ItemType::Ammo;
}
inline bool IsBuilding(const IItem &item)
{
	return item.ItemType() == ItemType::Building;
}
inline bool IsPet(const IItem &item)
{
	return item.ItemType() == ItemType::Pet;
}
inline bool IsSocketEnhancer(const IItem &item)
{
	return item.ItemType() == ItemType::SocketEnhancer;
}
inline bool IsMount(const IItem &item)
{
	return item.ItemType() == ItemType::Mount;
}
inline bool IsSkill(const IItem &item)
{
	return item.ItemType() == ItemType::Skill;
}
bool IsDefendEquipment(const IItem &item);
bool IsEquipment(const IItem &item);
bool IsUsable(const IItem &item);
// Whatever can be dismantled.
bool IsFish(const IItem &item);

// What follows bears a missing item.

bool TryGetWeaponItemEquipType(const IWeaponItem *weaponItem, WeaponItemEquipType &equipType);
// Whether there is ammunition for it, if it needs any.
bool CanAttack(const IWeaponItem *item, ICharacterData *character);
// Attributes count with what other equipment adds, but without buffs.
bool CanEquip(const IEquipmentItem *item, ICharacterData *character, short level, GameMessage &gameMessage);

// What equipment adds at its level. Nothing for other items.
CharacterStats GetIncreaseStats(const IEquipmentItem *item, short level);
CharacterStats GetIncreaseStatsRate(const IEquipmentItem *item, short level);
AttributeAmounts GetIncreaseAttributes(const IEquipmentItem *item, short level);
AttributeAmounts GetIncreaseAttributesRate(const IEquipmentItem *item, short level);
ElementAmounts GetIncreaseResistances(const IEquipmentItem *item, short level);
ElementAmounts GetIncreaseArmors(const IEquipmentItem *item, short level);
DamageAmounts GetIncreaseDamages(const IEquipmentItem *item, short level);
SkillLevels GetIncreaseSkills(const IEquipmentItem *item);
DamageAmounts GetIncreaseDamages(const IAmmoItem *item, short level);

// Damage that the attributes of its wielder add.
float GetEffectivenessDamage(const IWeaponItem *item, ICharacterData *character);
std::pair<DamageElement *, MinMaxFloat> GetDamageAmount(const IWeaponItem *item, short itemLevel, float statsRate,
														ICharacterData *character);
std::pair<DamageElement *, float> GetArmorAmount(const IDefendEquipmentItem *item, short level, float rate);

}

}
