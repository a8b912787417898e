#pragma once

#include "character/stats/CharacterStats.h"
#include "core/rules/AmountMap.h"
#include "core/util/MinMaxFloat.h"

// Stat aggregation, recomputed from a character's records on every call. CharacterDataCacheManager::GetCaches caches
// the results.
//
// Base values come from the class at the character's level plus spent points. Equipment totals cover worn items, both
// hands and socketed enhancers; buff totals cover buffs and passive skills. Rate modifiers multiply the base values
// only, never the bonuses of equipment or buffs.
namespace Talvaro
{

class EquipmentSet;
class ICharacterData;

using EquipmentSetCounts = AmountMap<EquipmentSet, int>;

// A character's aggregated stats, attributes, skills and combat values.
struct StatTotals
{
	CharacterStats Stats;
	AttributeAmounts Attributes;
	SkillLevels Skills;
	ElementAmounts Resistances;
	ElementAmounts Armors;
	DamageAmounts IncreaseDamages;
	EquipmentSetCounts EquipmentSets; // equipped pieces per set, minus one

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

// Adds equipment set bonuses: the first tier at two pieces, one more tier per further piece. Piece counts already in
// `totals` are continued.
void GetEquipmentSetBonus(ICharacterData &data, StatTotals &totals);

// Computes all totals. Attributes are clamped to their maximum, but stats are derived from the unclamped values.
void GetAllStats(ICharacterData &data, StatTotals &totals);

}
