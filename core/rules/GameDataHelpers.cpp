/*
 * Turns asset entries into key and amount pairs and sums them in maps. The Make functions scale an
 * entry by level and rate and settle what a null key means; the Combine functions pass the
 * resulting pairs to AddPair, the one place where amounts are added. Since a null key adds nothing
 * there, Make functions can return an empty pair for an incomplete entry and callers need no
 * check. The functions at the end read finished maps to get bonus damage, character stats or a
 * damage total.
 */
#include "core/rules/GameDataHelpers.h"

#include "character/stats/CharacterDataCache.h"
#include "character/stats/CharacterStats.h"
#include "core/game/GameInstance.h"
#include "core/rules/Attribute.h"
#include "core/skills/MonsterSkill.h"

namespace Talvaro::GameDataHelpers
{

namespace
{

// Still returns null when there is no GameInstance or it has no default element. AddPair then
// drops the entry instead of storing it under a null key.
DamageElement *OrDefault(DamageElement *element)
{
	if (element)
		return element;
	const GameInstance *game = GameInstance::Singleton();
	return game ? game->DefaultDamageElement() : nullptr;
}

// Adds to the amount already stored, so repeated keys accumulate. For skills and items the sum is
// computed as int and cast back to 16 bits without clamping, so totals have to stay within 32767.
template <class Key, class Value> void AddPair(AmountMap<Key, Value> &target, const std::pair<Key *, Value> &pair)
{
	if (!pair.first)
		return;
	Value &value = target[pair.first];
	value = static_cast<Value>(value + pair.second);
}

// Takes the keys as they stand: no default element is substituted here, and null keys are skipped.
template <class Key, class Value> void AddAll(AmountMap<Key, Value> &target, const AmountMap<Key, Value> &other)
{
	for (const auto &pair : other)
		AddPair(target, pair);
}

}

// Effectiveness is added after scaling, so the rate does not affect it: a base amount of 10 with
// rate 1.5 and effectiveness 5 gives 20, not 22.5.
DamagePair MakeDamage(const DamageAmount &entry, float rate, float effectiveness)
{
	return {OrDefault(entry.damageElement), entry.amount * rate + effectiveness};
}

DamagePair MakeDamage(const DamageIncremental &entry, short level, float rate, float effectiveness)
{
	// The amount is resolved for the level first, and only that result is scaled by the rate.
	return {OrDefault(entry.damageElement), entry.amount.GetAmount(level) * rate + effectiveness};
}

// Infliction is itself a rate, so unlike the other element entries it takes no further multiplier.
ElementPair MakeDamageInfliction(const DamageInflictionAmount &entry)
{
	return {OrDefault(entry.damageElement), entry.rate};
}

ElementPair MakeDamageInfliction(const DamageInflictionIncremental &entry, short level)
{
	return {OrDefault(entry.damageElement), entry.rate.GetAmount(level)};
}

AttributePair MakeAttribute(const AttributeAmount &entry, float rate)
{
	// An empty pair has a null key, which AddPair ignores. There is no default attribute to fall
	// back on, unlike with damage elements.
	return entry.attribute ? AttributePair{entry.attribute, entry.amount * rate} : AttributePair{};
}

AttributePair MakeAttribute(const AttributeIncremental &entry, short level, float rate)
{
	return entry.attribute ? AttributePair{entry.attribute, entry.amount.GetAmount(level) * rate} : AttributePair{};
}

ElementPair MakeResistance(const ResistanceAmount &entry, float rate)
{
	return {OrDefault(entry.damageElement), entry.amount * rate};
}

ElementPair MakeResistance(const ResistanceIncremental &entry, short level, float rate)
{
	return {OrDefault(entry.damageElement), entry.amount.GetAmount(level) * rate};
}

ElementPair MakeArmor(const ArmorAmount &entry, float rate)
{
	return {OrDefault(entry.damageElement), entry.amount * rate};
}

ElementPair MakeArmor(const ArmorIncremental &entry, short level, float rate)
{
	return {OrDefault(entry.damageElement), entry.amount.GetAmount(level) * rate};
}

SkillPair MakeSkill(const SkillLevel &entry)
{
	return entry.skill ? SkillPair{entry.skill, entry.level} : SkillPair{};
}

SkillPair MakeSkill(const MonsterSkill &entry)
{
	return entry.skill ? SkillPair{entry.skill, entry.level} : SkillPair{};
}

ItemPair MakeItem(const ItemAmount &entry)
{
	return entry.item ? ItemPair{entry.item, entry.amount} : ItemPair{};
}

void CombineDamages(DamageAmounts &target, const DamagePair &pair)
{
	// The pair may not come from MakeDamage, so a null element is replaced here as well. For a
	// pair that already has an element this changes nothing.
	AddPair(target, {OrDefault(pair.first), pair.second});
}

void CombineDamageInflictions(ElementAmounts &target, const ElementPair &pair)
{
	AddPair(target, {OrDefault(pair.first), pair.second});
}

void CombineAttributes(AttributeAmounts &target, const AttributePair &pair)
{
	AddPair(target, pair);
}
void CombineResistances(ElementAmounts &target, const ElementPair &pair)
{
	// A null element is skipped here rather than replaced. MakeResistance and MakeArmor have
	// already substituted the default for pairs built from entries.
	AddPair(target, pair);
}
void CombineArmors(ElementAmounts &target, const ElementPair &pair)
{
	AddPair(target, pair);
}
void CombineSkills(SkillLevels &target, const SkillPair &pair)
{
	AddPair(target, pair);
}
void CombineItems(ItemAmounts &target, const ItemPair &pair)
{
	AddPair(target, pair);
}

void CombineDamages(DamageAmounts &target, const DamageAmounts &other)
{
	AddAll(target, other);
}
void CombineDamageInflictions(ElementAmounts &target, const ElementAmounts &other)
{
	AddAll(target, other);
}
void CombineAttributes(AttributeAmounts &target, const AttributeAmounts &other)
{
	AddAll(target, other);
}
void CombineResistances(ElementAmounts &target, const ElementAmounts &other)
{
	AddAll(target, other);
}
void CombineArmors(ElementAmounts &target, const ElementAmounts &other)
{
	AddAll(target, other);
}
void CombineSkills(SkillLevels &target, const SkillLevels &other)
{
	AddAll(target, other);
}
void CombineItems(ItemAmounts &target, const ItemAmounts &other)
{
	AddAll(target, other);
}

void CombineDamages(DamageAmounts &target, const std::vector<DamageAmount> &entries, float rate)
{
	// Effectiveness is passed as 0 because it would otherwise be added once per entry: three
	// entries with a bonus of 5 would gain 15.
	for (const DamageAmount &entry : entries)
		AddPair(target, MakeDamage(entry, rate, 0.0f));
}

void CombineDamages(DamageAmounts &target, const std::vector<DamageIncremental> &entries, short level, float rate)
{
	for (const DamageIncremental &entry : entries)
		AddPair(target, MakeDamage(entry, level, rate, 0.0f));
}

void CombineDamageInflictions(ElementAmounts &target, const std::vector<DamageInflictionIncremental> &entries,
							  short level)
{
	for (const DamageInflictionIncremental &entry : entries)
		AddPair(target, MakeDamageInfliction(entry, level));
}

void CombineAttributes(AttributeAmounts &target, const std::vector<AttributeAmount> &entries, float rate)
{
	for (const AttributeAmount &entry : entries)
		AddPair(target, MakeAttribute(entry, rate));
}

void CombineAttributes(AttributeAmounts &target, const std::vector<AttributeIncremental> &entries, short level,
					   float rate)
{
	for (const AttributeIncremental &entry : entries)
		AddPair(target, MakeAttribute(entry, level, rate));
}

void CombineResistances(ElementAmounts &target, const std::vector<ResistanceAmount> &entries, float rate)
{
	for (const ResistanceAmount &entry : entries)
		AddPair(target, MakeResistance(entry, rate));
}

void CombineResistances(ElementAmounts &target, const std::vector<ResistanceIncremental> &entries, short level,
						float rate)
{
	for (const ResistanceIncremental &entry : entries)
		AddPair(target, MakeResistance(entry, level, rate));
}

void CombineArmors(ElementAmounts &target, const std::vector<ArmorAmount> &entries, float rate)
{
	for (const ArmorAmount &entry : entries)
		AddPair(target, MakeArmor(entry, rate));
}

void CombineArmors(ElementAmounts &target, const std::vector<ArmorIncremental> &entries, short level, float rate)
{
	for (const ArmorIncremental &entry : entries)
		AddPair(target, MakeArmor(entry, level, rate));
}

void CombineSkills(SkillLevels &target, const std::vector<SkillLevel> &entries)
{
	for (const SkillLevel &entry : entries)
		AddPair(target, MakeSkill(entry));
}

void CombineSkills(SkillLevels &target, const std::vector<MonsterSkill> &entries)
{
	for (const MonsterSkill &entry : entries)
		AddPair(target, MakeSkill(entry));
}

// Every skill gets the same level, and a skill listed twice gets it twice: level 2 becomes 4.
void CombineSkills2(SkillLevels &target, const std::vector<BaseSkill *> &skills, short level)
{
	for (BaseSkill *skill : skills)
		AddPair(target, SkillPair{skill, level});
}

void CombineItems(ItemAmounts &target, const std::vector<ItemAmount> &entries)
{
	for (const ItemAmount &entry : entries)
		AddPair(target, MakeItem(entry));
}

void CombineDamageEffectivenessAttributes(AttributeAmounts &target,
										  const std::vector<DamageEffectivenessAttribute> &entries)
{
	// The pair is built without a Make function, so AddPair is what filters out entries with a
	// null attribute.
	for (const DamageEffectivenessAttribute &entry : entries)
		AddPair(target, AttributePair{entry.attribute, entry.effectiveness});
}

const AttributeAmounts &CacheEffectivenessAttributes(std::optional<AttributeAmounts> &cache,
													 const std::vector<DamageEffectivenessAttribute> &entries)
{
	// The optional is filled even when there are no entries, so an empty result is cached too.
	// Later changes to `entries` have no effect until the cache is reset, which also invalidates
	// the returned reference.
	if (!cache)
		CombineDamageEffectivenessAttributes(cache.emplace(), entries);
	return *cache;
}

void MultiplyAttributes(AttributeAmounts &target, const AttributePair &pair)
{
	// Uses Find rather than indexing, so a missing attribute is not created with a zero amount.
	if (float *amount = target.Find(pair.first))
		*amount *= pair.second;
}

void MultiplyAttributes(AttributeAmounts &target, const AttributeAmounts &multipliers)
{
	// A missing multiplier counts as zero, and the entry is removed rather than kept at 0. With A
	// 10 and B 4 in the target and only A 1.5 in the multipliers, A becomes 15 and B disappears.
	target.RemoveIf([&](const AttributePair &entry) { return !multipliers.Contains(entry.first); });
	for (const AttributePair &pair : multipliers)
		MultiplyAttributes(target, pair);
}

float GetEffectivenessDamage(const AttributeAmounts &effectivenessAttributes, ICharacterData *character)
{
	// Returns early so that the character's cached data is not requested when no bonus is
	// possible.
	if (!character || effectivenessAttributes.IsEmpty())
		return 0.0f;
	float damage = 0.0f;
	// Only attributes found in both maps count. Effectiveness 0.5 with 20 points and 2 with 3
	// points gives 10 + 6 = 16.
	for (const auto &[attribute, amount] : CharacterDataCacheManager::GetCaches(*character).Attributes)
		if (const float *effectiveness = effectivenessAttributes.Find(attribute))
			damage += *effectiveness * amount;
	return damage;
}

CharacterStats GetStatsFromAttributes(const AttributeAmounts &attributeAmounts)
{
	CharacterStats stats;
	// Each attribute's stats per level are multiplied by its amount and summed. The amount is a
	// float, so fractional levels contribute proportionally.
	for (const auto &[attribute, amount] : attributeAmounts)
		if (attribute)
			stats += attribute->statsIncreaseEachLevel * amount;
	return stats;
}

MinMaxFloat GetSumDamages(const DamageAmounts &damages)
{
	MinMaxFloat sum;
	// The element is ignored, so this is the raw total before any resistance. An empty map gives a
	// default MinMaxFloat.
	for (const auto &[element, amount] : damages)
		sum += amount;
	return sum;
}

}
