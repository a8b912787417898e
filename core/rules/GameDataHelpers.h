/*
 * Declares the helpers that turn content entries into maps of totals and then evaluate those maps.
 * A typical path starts with an empty map, adds each source with a Combine overload, optionally
 * scales the attributes with MultiplyAttributes, and ends in GetStatsFromAttributes or
 * GetSumDamages. Combine calls add to what the map already holds, so the caller must start from a
 * fresh map to avoid counting a source twice. Multiplying belongs after the sources it should
 * affect, because amounts added later are not scaled.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "core/rules/AmountMap.h"
#include "core/rules/Amounts.h"

// Sums the amounts from skills, equipment, classes and buffs by attribute, damage element, skill or item.
namespace Talvaro
{

// Declarations are enough here, as these types appear only in function signatures. Code that calls
// GetStatsFromAttributes needs the full CharacterStats definition.
class ICharacterData;
struct CharacterStats;
struct MonsterSkill;

namespace GameDataHelpers
{

using DamagePair = std::pair<DamageElement *, MinMaxFloat>;
using ElementPair = std::pair<DamageElement *, float>;
using AttributePair = std::pair<Attribute *, float>;
using SkillPair = std::pair<BaseSkill *, std::int16_t>;
using ItemPair = std::pair<BaseItem *, std::int16_t>;

// Convert an asset entry to a (key, amount) pair. A null damage element becomes the default element; any other null key
// gives an empty pair.
DamagePair MakeDamage(const DamageAmount &entry, float rate, float effectiveness);
// Incremental entries hold an amount that depends on `level`, while the plain entries have one
// fixed amount. The rate applies to the amount but not to `effectiveness`.
DamagePair MakeDamage(const DamageIncremental &entry, short level, float rate, float effectiveness);
ElementPair MakeDamageInfliction(const DamageInflictionAmount &entry);
ElementPair MakeDamageInfliction(const DamageInflictionIncremental &entry, short level);
AttributePair MakeAttribute(const AttributeAmount &entry, float rate);
AttributePair MakeAttribute(const AttributeIncremental &entry, short level, float rate);
ElementPair MakeResistance(const ResistanceAmount &entry, float rate);
ElementPair MakeResistance(const ResistanceIncremental &entry, short level, float rate);
ElementPair MakeArmor(const ArmorAmount &entry, float rate);
ElementPair MakeArmor(const ArmorIncremental &entry, short level, float rate);
// Skill and item amounts are whole numbers and take no rate.
SkillPair MakeSkill(const SkillLevel &entry);
SkillPair MakeSkill(const MonsterSkill &entry);
ItemPair MakeItem(const ItemAmount &entry);

// Add to `target`. Pairs with a null key are skipped, except damage, which goes to the default element.
void CombineDamages(DamageAmounts &target, const DamagePair &pair);
// Infliction pairs with a null element also go to the default element.
void CombineDamageInflictions(ElementAmounts &target, const ElementPair &pair);
void CombineAttributes(AttributeAmounts &target, const AttributePair &pair);
// To have a null element count as the default, build the pair with MakeResistance or MakeArmor
// first.
void CombineResistances(ElementAmounts &target, const ElementPair &pair);
void CombineArmors(ElementAmounts &target, const ElementPair &pair);
void CombineSkills(SkillLevels &target, const SkillPair &pair);
void CombineItems(ItemAmounts &target, const ItemPair &pair);

// These overloads merge whole maps key by key and leave `other` unchanged. Null keys are skipped,
// for damage as well.
void CombineDamages(DamageAmounts &target, const DamageAmounts &other);
void CombineDamageInflictions(ElementAmounts &target, const ElementAmounts &other);
void CombineAttributes(AttributeAmounts &target, const AttributeAmounts &other);
void CombineResistances(ElementAmounts &target, const ElementAmounts &other);
void CombineArmors(ElementAmounts &target, const ElementAmounts &other);
void CombineSkills(SkillLevels &target, const SkillLevels &other);
void CombineItems(ItemAmounts &target, const ItemAmounts &other);

// These overloads convert each entry and add it, so several entries with the same key are summed.
// Pass a rate of 1 to add the amounts unscaled.
void CombineDamages(DamageAmounts &target, const std::vector<DamageAmount> &entries, float rate);
void CombineDamages(DamageAmounts &target, const std::vector<DamageIncremental> &entries, short level, float rate);
void CombineDamageInflictions(ElementAmounts &target, const std::vector<DamageInflictionIncremental> &entries,
							  short level);
void CombineAttributes(AttributeAmounts &target, const std::vector<AttributeAmount> &entries, float rate);
void CombineAttributes(AttributeAmounts &target, const std::vector<AttributeIncremental> &entries, short level,
					   float rate);
void CombineResistances(ElementAmounts &target, const std::vector<ResistanceAmount> &entries, float rate);
void CombineResistances(ElementAmounts &target, const std::vector<ResistanceIncremental> &entries, short level,
						float rate);
void CombineArmors(ElementAmounts &target, const std::vector<ArmorAmount> &entries, float rate);
void CombineArmors(ElementAmounts &target, const std::vector<ArmorIncremental> &entries, short level, float rate);
void CombineSkills(SkillLevels &target, const std::vector<SkillLevel> &entries);
void CombineSkills(SkillLevels &target, const std::vector<MonsterSkill> &entries);
// Adds the same `level` for each listed skill, where CombineSkills reads the level from each
// entry.
void CombineSkills2(SkillLevels &target, const std::vector<BaseSkill *> &skills, short level);
void CombineItems(ItemAmounts &target, const std::vector<ItemAmount> &entries);
// Sums the effectiveness per attribute, giving the map that GetEffectivenessDamage expects.
void CombineDamageEffectivenessAttributes(AttributeAmounts &target,
										  const std::vector<DamageEffectivenessAttribute> &entries);
// The combined entries. They are combined once; `cache` keeps them.
const AttributeAmounts &CacheEffectivenessAttributes(std::optional<AttributeAmounts> &cache,
													 const std::vector<DamageEffectivenessAttribute> &entries);

// Multiplies the attribute if `target` contains it.
void MultiplyAttributes(AttributeAmounts &target, const AttributePair &pair);
// Multiplies per attribute and removes those that `multipliers` lacks.
void MultiplyAttributes(AttributeAmounts &target, const AttributeAmounts &multipliers);

// Bonus damage from the character's attributes.
float GetEffectivenessDamage(const AttributeAmounts &effectivenessAttributes, ICharacterData *character);
// Entries with a null attribute are ignored, and an empty map gives default stats.
CharacterStats GetStatsFromAttributes(const AttributeAmounts &attributeAmounts);
// Adds up the damage of all elements without regard to resistances.
MinMaxFloat GetSumDamages(const DamageAmounts &damages);

}

}
