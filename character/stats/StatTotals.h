#pragma once

#include "character/stats/CharacterStats.h"
#include "core/rules/AmountMap.h"
#include "core/util/MinMaxFloat.h"

// What a character has in total, worked out from its records at each call. CharacterDataCacheManager::GetCaches keeps
// the results between changes.
//
// The character part comes from its class at its level and its own points. Equipment adds what each worn piece and each
// hand gives, with the enhancers in its sockets; buffs what they and passive skills give. Rates scale the character
// part alone, never what equipment or buffs add.
namespace Talvaro
{

class EquipmentSet;
class ICharacterData;

using EquipmentSets = AmountMap<EquipmentSet, int>;

// Totals of all kinds.
struct StatTotals
{
	CharacterStats Stats;
	AttributeAmounts Attributes;
	SkillLevels Skills;
	ElementAmounts Resistances;
	ElementAmounts Armors;
	DamageAmounts IncreaseDamages;
	Talvaro::EquipmentSets EquipmentSets; // pieces worn of each set, less one

	void Clear();
};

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

// Adds what worn equipment sets give: their first step for two pieces, one more for each further piece. Counts that
// `totals` already has go on.
void GetEquipmentSetBonus(ICharacterData &data, StatTotals &totals);

// Everything together. Attributes end at their maximum; the stats still have what lies above it.
void GetAllStats(ICharacterData &data, StatTotals &totals);

}
