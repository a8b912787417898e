#pragma once

#include "character/CharacterDataCache.h"
#include "character/CharacterStats.h"
#include "core/AmountMap.h"
#include "core/MinMaxFloat.h"

// What a character has in total, worked out from its records at each call. CharacterDataCacheManager::GetCaches keeps
// the results between changes.
//
// The character part comes from its class at its level and its own points. Equipment adds what each worn piece and each
// hand gives, with the enhancers in its sockets; buffs what they and passive skills give. Rates scale the character
// part alone, never what equipment or buffs add.
namespace Talvaro
{

class ICharacterData;

CharacterStats GetCharacterStats(ICharacterData &data);
CharacterStats GetEquipmentStats(ICharacterData &data, const CharacterStats &baseStats,
								 const AttributeAmounts &baseAttributes);
CharacterStats GetBuffStats(ICharacterData &data, const CharacterStats &baseStats,
							const AttributeAmounts &baseAttributes);
CharacterStats GetStats(ICharacterData &data, bool sumWithEquipments, bool sumWithBuffs);

AttributeAmounts GetCharacterAttributes(ICharacterData &data);
AttributeAmounts GetEquipmentAttributes(ICharacterData &data, const AttributeAmounts &baseAttributes);
AttributeAmounts GetBuffAttributes(ICharacterData &data, const AttributeAmounts &baseAttributes);
AttributeAmounts GetAttributes(ICharacterData &data, bool sumWithEquipments, bool sumWithBuffs);

// Without a class a character has no skills.
SkillLevels GetCharacterSkills(ICharacterData &data);
SkillLevels GetEquipmentSkills(ICharacterData &data);
SkillLevels GetSkills(ICharacterData &data, bool sumWithEquipments);

ElementAmounts GetCharacterResistances(ICharacterData &data);
ElementAmounts GetEquipmentResistances(ICharacterData &data);
ElementAmounts GetBuffResistances(ICharacterData &data);
ElementAmounts GetResistances(ICharacterData &data, bool sumWithEquipments, bool sumWithBuffs);

ElementAmounts GetCharacterArmors(ICharacterData &data);
ElementAmounts GetEquipmentArmors(ICharacterData &data);
ElementAmounts GetBuffArmors(ICharacterData &data);
ElementAmounts GetArmors(ICharacterData &data, bool sumWithEquipments, bool sumWithBuffs);

DamageAmounts GetEquipmentIncreaseDamages(ICharacterData &data);
DamageAmounts GetBuffIncreaseDamages(ICharacterData &data);
DamageAmounts GetIncreaseDamages(ICharacterData &data, bool sumWithEquipments, bool sumWithBuffs);

// What worn sets add. `equipmentSets` counts the pieces of each set, less one.
struct StatBonus
{
	CharacterStats stats;
	AttributeAmounts attributes;
	ElementAmounts resistances;
	ElementAmounts armors;
	DamageAmounts damages;
	SkillLevels skills;
	EquipmentSets equipmentSets;
};
// With `combine` the bonus is added to what is there, and the counts go on.
void GetEquipmentSetBonus(ICharacterData &data, StatBonus &bonus, bool combine);

}
