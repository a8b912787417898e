/*
 * Computes a character's stats, attributes, skills, resistances, armors and damage bonuses from
 * its class, equipment, buffs, passive skills and equipment sets. The base attributes are found
 * first and the base stats follow from them; both are then handed to each source, so that rate
 * modifiers multiply the base and not the running total. GetAllStats gathers everything into one
 * StatTotals, while the smaller getters compute single parts from the same helpers and leave out
 * set bonuses and attribute limits.
 */
#include "character/stats/StatTotals.h"

#include "character/inventory/CharacterItem.h"
#include "character/inventory/EquipWeapons.h"
#include "character/records/CharacterAttribute.h"
#include "character/records/CharacterBuff.h"
#include "character/records/CharacterLookups.h"
#include "character/records/CharacterSkill.h"
#include "character/records/ICharacterData.h"
#include "character/stats/StatValues.h"
#include "core/actors/BaseCharacter.h"
#include "core/items/EquipmentSet.h"
#include "core/items/IItem.h"
#include "core/rules/Attribute.h"
#include "core/rules/GameDataHelpers.h"
#include "core/skills/BaseSkill.h"

namespace Talvaro
{

using namespace GameDataHelpers;

namespace
{

// The base values that rate modifiers multiply.
struct BaseTotals
{
	// These are references, so a BaseTotals must not outlive the values it was built from.
	const CharacterStats &stats;
	const AttributeAmounts &attributes;
};

// Inline, because most sources have no amounts of a given kind.
template <class Key, class Value> void AddAmounts(AmountMap<Key, Value> &total, const AmountMap<Key, Value> &added)
{
	for (const auto &[key, amount] : added)
		total[key] += amount;
}

// Adds the attributes that have a rate, multiplied by it.
void AddAttributeRates(StatTotals &totals, const AttributeAmounts &base, const AttributeAmounts &rates)
{
	// Works on a copy, so that the base stays intact for the next source. A base of 20 with a rate
	// of 0.1 adds 2 to the attribute, plus the stats those 2 points yield.
	AttributeAmounts scaled = base;
	MultiplyAttributes(scaled, rates);
	totals.Stats += GetStatsFromAttributes(scaled);
	AddAmounts(totals.Attributes, scaled);
}

// Accumulates `sources` in a fixed order: flat stats before rates, one modifier type at a time.
template <std::size_t Count>
void AddStatsAndAttributes(StatTotals &totals, const BaseTotals &base, const StatValues *const (&sources)[Count])
{
	// Float sums depend on the order of addition, so changing the order of these passes can change
	// the last digits of a total.
	for (const StatValues *values : sources)
		if (values->hasStats)
			totals.Stats += values->increaseStats;
	// An attribute bonus enters the totals both as the stats it yields and as the attribute
	// amount.
	for (const StatValues *values : sources)
		if (!values->increaseAttributes.IsEmpty())
		{
			totals.Stats += values->statsFromAttributes;
			AddAmounts(totals.Attributes, values->increaseAttributes);
		}
	// Rates do not compound: with 100 base hp, two sources of 0.1 add 10 each and give 120, not
	// 121.
	for (const StatValues *values : sources)
		if (values->hasStatsRate)
			totals.Stats += base.stats * values->increaseStatsRate;
	for (const StatValues *values : sources)
		if (!values->increaseAttributesRate.IsEmpty())
			AddAttributeRates(totals, base.attributes, values->increaseAttributesRate);
}

// The flag isInHand lets a hand item's increaseArmors count even if it has no armor of its own. An
// item without equipment values adds nothing.
void AddItem(StatTotals &totals, const BaseTotals &base, const CharacterItem &item, bool isInHand)
{
	const EquipmentValues *values = item.GetEquipmentValues();
	if (!values)
		return;
	const StatValues *const sources[] = {&values->fromItem, &values->fromSockets};
	AddStatsAndAttributes(totals, base, sources);

	// A worn item that is neither armor nor a shield contributes no armor.
	if (values->armor)
		CombineArmors(totals.Armors, item.GetArmorAmount());
	for (const StatValues *source : sources)
	{
		AddAmounts(totals.Skills, source->increaseSkills);
		AddAmounts(totals.Resistances, source->increaseResistances);
		AddAmounts(totals.IncreaseDamages, source->increaseDamages);
		if (values->armor || isInHand)
			AddAmounts(totals.Armors, source->increaseArmors);
	}
}

// Returns only the share that worn and held items add, not the base itself. Set bonuses are left
// out, because they depend on all pieces together; AddSetBonus handles them.
StatTotals EquipmentTotals(ICharacterData &data, const CharacterStats &baseStats,
						   const AttributeAmounts &baseAttributes)
{
	StatTotals totals;
	const BaseTotals base{baseStats, baseAttributes};
	for (const auto &item : data.EquipItems())
		if (!IsEmptySlot(item))
			AddItem(totals, base, *item, false);
	const auto &weapons = data.GetEquipWeapons();
	for (const auto *hand : {&weapons->rightHand, &weapons->leftHand})
		if (!IsEmptySlot(*hand))
			AddItem(totals, base, **hand, true);
	return totals;
}

// Leaves totals.Skills alone, so the buff share of the skills stays empty.
void AddBuff(StatTotals &totals, const BaseTotals &base, const BuffValues &values)
{
	AddStatsAndAttributes(totals, base, {&values});
	AddAmounts(totals.Resistances, values.increaseResistances);
	AddAmounts(totals.Armors, values.increaseArmors);
	AddAmounts(totals.IncreaseDamages, values.increaseDamages);
}

StatTotals BuffTotals(ICharacterData &data, const CharacterStats &baseStats, const AttributeAmounts &baseAttributes)
{
	StatTotals totals;
	const BaseTotals base{baseStats, baseAttributes};
	for (const auto &buff : data.Buffs())
		AddBuff(totals, base, buff->GetValues());
	// A passive counts only from level 1. The level is the one in the character's own record, so
	// skill levels granted by equipment do not strengthen passives here.
	for (const auto &skill : data.Skills())
		if (skill->level >= 1)
			AddBuff(totals, base, skill->GetPassiveBuff());
	return totals;
}

// For callers that read only skills, resistances, armors or damage bonuses, none of which use the
// base. With an empty base the rate modifiers add nothing, so Stats and Attributes from this
// overload hold flat bonuses only.
StatTotals EquipmentTotals(ICharacterData &data)
{
	return EquipmentTotals(data, CharacterStats::Empty, {});
}

// Leaves out rate modifiers in the same way, which does not affect the resistances, armors and
// damage bonuses its callers take.
StatTotals BuffTotals(ICharacterData &data)
{
	return BuffTotals(data, CharacterStats::Empty, {});
}

// Sums the class's attributes at the current level and the character's own points. Without a class
// only the points count, and a record whose attribute cannot be found is skipped.
AttributeAmounts AttributesOf(ICharacterData &data, const BaseCharacter *database)
{
	AttributeAmounts result;
	if (database)
		CombineAttributes(result, database->GetCharacterAttributes(data.Level()));
	for (const auto &record : data.Attributes())
		if (Attribute *attribute = record->GetAttribute())
			result[attribute] += record->amount;
	return result;
}

// Expects the result of AttributesOf for the same character, because the stats those attributes
// yield are part of the base that rates multiply.
CharacterStats StatsOf(ICharacterData &data, const BaseCharacter *database, const AttributeAmounts &attributes)
{
	CharacterStats result;
	if (database)
		result += database->GetCharacterStats(data.Level());
	return result + GetStatsFromAttributes(attributes);
}

SkillLevels SkillsOf(ICharacterData &data, const BaseCharacter *database)
{
	// Without a class the result is empty, even if the character has skill records.
	if (!database)
		return {};
	// The result is a separate object, so merging the character's levels does not alter the
	// class's own list.
	SkillLevels result = database->CacheSkillLevels();
	for (const auto &record : data.Skills())
		if (BaseSkill *skill = record->GetSkill())
			CombineSkills(result, {skill, record->level});
	return result;
}

// EquipmentSets is not merged: the equipment and buff parts never fill it, and AddSetBonus counts
// straight into the final totals.
void CombineTotals(StatTotals &totals, const StatTotals &part)
{
	totals.Stats += part.Stats;
	CombineAttributes(totals.Attributes, part.Attributes);
	CombineResistances(totals.Resistances, part.Resistances);
	CombineArmors(totals.Armors, part.Armors);
	CombineDamages(totals.IncreaseDamages, part.IncreaseDamages);
	CombineSkills(totals.Skills, part.Skills);
}

void CountPiece(EquipmentSetCounts &sets, const IEquipmentItem *equipment)
{
	EquipmentSet *set = equipment ? equipment->GetEquipmentSet() : nullptr;
	if (!set)
		return;
	// The first piece stores 0 and each further one adds 1, so the count is the number of pieces
	// beyond the first: three pieces give 2.
	if (int *count = sets.Find(set))
		++*count;
	else
		sets[set] = 0;
}

// Counts into totals.EquipmentSets, which must be empty on entry, or earlier counts would be added
// to the new ones. All pieces have to be counted before the first effect is applied.
void AddSetBonus(ICharacterData &data, const BaseTotals &base, StatTotals &totals)
{
	for (const auto &item : data.EquipItems())
		CountPiece(totals.EquipmentSets, item ? item->GetEquipmentItem() : nullptr);
	const auto &weapons = data.GetEquipWeapons();
	CountPiece(totals.EquipmentSets, weapons->GetRightHandEquipmentItem());
	CountPiece(totals.EquipmentSets, weapons->GetLeftHandEquipmentItem());

	// The effects add up, one for each piece beyond the first: three pieces apply effects 0 and 1.
	// The second limit stops at the end of the list when a set has more pieces than effects.
	for (const auto &[set, count] : totals.EquipmentSets)
		for (std::size_t i = 0; static_cast<int>(i) < count && i < set->effects.size(); ++i)
		{
			StatValues effect;
			effect.Add(set->effects[i]);
			// A fresh total for each effect isolates what it adds, so its attributes can be merged
			// through the same helper as the other parts.
			StatTotals added;
			AddStatsAndAttributes(added, base, {&effect});
			totals.Stats += added.Stats;
			CombineAttributes(totals.Attributes, added.Attributes);
			CombineResistances(totals.Resistances, effect.increaseResistances);
			CombineArmors(totals.Armors, effect.increaseArmors);
			CombineDamages(totals.IncreaseDamages, effect.increaseDamages);
			CombineSkills(totals.Skills, effect.increaseSkills);
		}
}

}

CharacterStats GetCharacterStats(ICharacterData &data)
{
	const BaseCharacter *database = GetDatabase(data);
	return StatsOf(data, database, AttributesOf(data, database));
}

CharacterStats GetEquipmentStats(ICharacterData &data, const CharacterStats &baseStats,
								 const AttributeAmounts &baseAttributes)
{
	return EquipmentTotals(data, baseStats, baseAttributes).Stats;
}

CharacterStats GetBuffStats(ICharacterData &data, const CharacterStats &baseStats,
							const AttributeAmounts &baseAttributes)
{
	return BuffTotals(data, baseStats, baseAttributes).Stats;
}

// Both shares are computed from the same base, so a buff's rate does not multiply equipment
// bonuses: 100 base hp, 50 from an item and a buff rate of 0.1 give 160, not 165.
CharacterStats GetStats(ICharacterData &data, bool sumWithEquipments, bool sumWithBuffs)
{
	const BaseCharacter *database = GetDatabase(data);
	const AttributeAmounts baseAttributes = AttributesOf(data, database);
	const CharacterStats baseStats = StatsOf(data, database, baseAttributes);
	CharacterStats result = baseStats;
	if (sumWithEquipments)
		result += GetEquipmentStats(data, baseStats, baseAttributes);
	if (sumWithBuffs)
		result += GetBuffStats(data, baseStats, baseAttributes);
	return result;
}

AttributeAmounts GetCharacterAttributes(ICharacterData &data)
{
	return AttributesOf(data, GetDatabase(data));
}

AttributeAmounts GetEquipmentAttributes(ICharacterData &data, const AttributeAmounts &baseAttributes)
{
	// Only Attributes is read, so the stats base may be empty; the attribute base must be real,
	// because attribute rates multiply it.
	return EquipmentTotals(data, CharacterStats::Empty, baseAttributes).Attributes;
}

AttributeAmounts GetBuffAttributes(ICharacterData &data, const AttributeAmounts &baseAttributes)
{
	return BuffTotals(data, CharacterStats::Empty, baseAttributes).Attributes;
}

// The result is not clamped to maxAmount, unlike the attributes from GetAllStats.
AttributeAmounts GetAttributes(ICharacterData &data, bool sumWithEquipments, bool sumWithBuffs)
{
	const AttributeAmounts baseAttributes = GetCharacterAttributes(data);
	AttributeAmounts result = baseAttributes;
	if (sumWithEquipments)
		CombineAttributes(result, GetEquipmentAttributes(data, baseAttributes));
	if (sumWithBuffs)
		CombineAttributes(result, GetBuffAttributes(data, baseAttributes));
	return result;
}

SkillLevels GetCharacterSkills(ICharacterData &data)
{
	return SkillsOf(data, GetDatabase(data));
}

SkillLevels GetEquipmentSkills(ICharacterData &data)
{
	return EquipmentTotals(data).Skills;
}

SkillLevels GetSkills(ICharacterData &data, bool sumWithEquipments)
{
	SkillLevels result = GetCharacterSkills(data);
	if (sumWithEquipments)
		CombineSkills(result, GetEquipmentSkills(data));
	return result;
}

ElementAmounts GetCharacterResistances(ICharacterData &data)
{
	// A character without a class has no resistances of its own, but equipment and buffs can still
	// add some in GetResistances.
	const BaseCharacter *database = GetDatabase(data);
	return database ? database->GetCharacterResistances(data.Level()) : ElementAmounts{};
}

ElementAmounts GetEquipmentResistances(ICharacterData &data)
{
	return EquipmentTotals(data).Resistances;
}

ElementAmounts GetBuffResistances(ICharacterData &data)
{
	return BuffTotals(data).Resistances;
}

ElementAmounts GetResistances(ICharacterData &data, bool sumWithEquipments, bool sumWithBuffs)
{
	ElementAmounts result = GetCharacterResistances(data);
	if (sumWithEquipments)
		CombineResistances(result, GetEquipmentResistances(data));
	if (sumWithBuffs)
		CombineResistances(result, GetBuffResistances(data));
	return result;
}

ElementAmounts GetCharacterArmors(ICharacterData &data)
{
	const BaseCharacter *database = GetDatabase(data);
	return database ? database->GetCharacterArmors(data.Level()) : ElementAmounts{};
}

ElementAmounts GetEquipmentArmors(ICharacterData &data)
{
	return EquipmentTotals(data).Armors;
}

ElementAmounts GetBuffArmors(ICharacterData &data)
{
	return BuffTotals(data).Armors;
}

ElementAmounts GetArmors(ICharacterData &data, bool sumWithEquipments, bool sumWithBuffs)
{
	ElementAmounts result = GetCharacterArmors(data);
	if (sumWithEquipments)
		CombineArmors(result, GetEquipmentArmors(data));
	if (sumWithBuffs)
		CombineArmors(result, GetBuffArmors(data));
	return result;
}

DamageAmounts GetEquipmentIncreaseDamages(ICharacterData &data)
{
	return EquipmentTotals(data).IncreaseDamages;
}

DamageAmounts GetBuffIncreaseDamages(ICharacterData &data)
{
	return BuffTotals(data).IncreaseDamages;
}

DamageAmounts GetIncreaseDamages(ICharacterData &data, bool sumWithEquipments, bool sumWithBuffs)
{
	// Starts empty, because the class contributes no damage bonus.
	DamageAmounts result;
	if (sumWithEquipments)
		CombineDamages(result, GetEquipmentIncreaseDamages(data));
	if (sumWithBuffs)
		CombineDamages(result, GetBuffIncreaseDamages(data));
	return result;
}

// The cache reuses one object for every rebuild and GetAllStats adds to it, so a member added to
// StatTotals must be reset here too, or its old amounts would pile up.
void StatTotals::Clear()
{
	Stats = CharacterStats::Empty;
	Attributes.Clear();
	Skills.Clear();
	Resistances.Clear();
	Armors.Clear();
	IncreaseDamages.Clear();
	EquipmentSets.Clear();
}

// Adds to the totals without clearing them, so pass an object whose EquipmentSets is still empty.
void GetEquipmentSetBonus(ICharacterData &data, StatTotals &totals)
{
	const BaseCharacter *database = GetDatabase(data);
	const AttributeAmounts baseAttributes = AttributesOf(data, database);
	const CharacterStats baseStats = StatsOf(data, database, baseAttributes);
	AddSetBonus(data, {baseStats, baseAttributes}, totals);
}

// Computes the base once and shares it with every part, which is cheaper than calling the single
// getters and keeps the parts consistent.
void GetAllStats(ICharacterData &data, StatTotals &totals)
{
	const BaseCharacter *database = GetDatabase(data);
	const AttributeAmounts baseAttributes = AttributesOf(data, database);
	const CharacterStats baseStats = StatsOf(data, database, baseAttributes);

	totals.Clear();
	totals.Stats = baseStats;
	CombineAttributes(totals.Attributes, baseAttributes);
	if (database)
	{
		CombineResistances(totals.Resistances, database->GetCharacterResistances(data.Level()));
		CombineArmors(totals.Armors, database->GetCharacterArmors(data.Level()));
	}
	totals.Skills = SkillsOf(data, database);
	CombineTotals(totals, EquipmentTotals(data, baseStats, baseAttributes));
	CombineTotals(totals, BuffTotals(data, baseStats, baseAttributes));
	// Must follow Clear, since it counts the pieces into the totals' own set list.
	AddSetBonus(data, {baseStats, baseAttributes}, totals);

	// Runs last, so that the limit applies to the sum from all sources: 60 with a maximum of 50
	// becomes 50. A maximum below 1 means no limit. Stats is already summed here and does not
	// change.
	for (auto &[attribute, amount] : totals.Attributes)
		if (attribute->maxAmount >= 1 && amount > attribute->maxAmount)
			amount = attribute->maxAmount;
}

}
