/*
 * Supplies a monster's values, rewards and skill choice. Its values are entered as they are at
 * defaultLevel, while BaseCharacter calculates from level 1, so the overridden getters convert
 * them on first use and keep the result. Above defaultLevel 1, later changes to the fields
 * therefore don't reach values already converted.
 */
#include "core/actors/MonsterCharacter.h"

#include <algorithm>

#include "character/stats/CharacterDataCache.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/rules/GameDataHelpers.h"
#include "core/skills/BaseSkill.h"
#include "core/util/GenericUtils.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void MonsterCharacter::Describe(ClassInfo<MonsterCharacter> &c)
{
	c.Base<BaseCharacter>();
	c.Fields<&MonsterCharacter::defaultLevel, &MonsterCharacter::characteristic, &MonsterCharacter::allyId,
			 &MonsterCharacter::wanderMoveSpeed, &MonsterCharacter::visualRange, &MonsterCharacter::isprey,
			 &MonsterCharacter::isbird, &MonsterCharacter::isfish, &MonsterCharacter::iswaveMonster,
			 &MonsterCharacter::monsterSkills, &MonsterCharacter::damageInfo, &MonsterCharacter::damageAmount,
			 &MonsterCharacter::moveSpeedRateWhileAttacking, &MonsterCharacter::randomExpMin,
			 &MonsterCharacter::randomExpMax, &MonsterCharacter::randomGoldMin, &MonsterCharacter::randomGoldMax,
			 &MonsterCharacter::maxDropItems, &MonsterCharacter::randomItems, &MonsterCharacter::itemDropTable>();
}

void MonsterCharacter::PrepareRelatesData()
{
	// The base call registers the skills, so it has to stay in this override.
	BaseCharacter::PrepareRelatesData();
	damageInfo.PrepareRelatesData();
}

namespace
{

// Converts an amount specified for `defaultLevel` to its base at level 1.
template <class T> void RebaseToLevelOne(T &amount, std::int16_t defaultLevel)
{
	// Level 2 - defaultLevel lies as far below level 1 as level 1 lies below defaultLevel. The
	// amount there is the new base, so that growing back to defaultLevel gives the entered amount,
	// provided growth is linear.
	amount.baseAmount = amount.GetAmount(static_cast<std::int16_t>(2 - defaultLevel));
}

template <class T> std::vector<T> RebasedToLevelOne(const std::vector<T> &entries, std::int16_t defaultLevel)
{
	// Works on a copy, which leaves the entered values as they are.
	std::vector<T> result = entries;
	for (T &entry : result)
		RebaseToLevelOne(entry.amount, defaultLevel);
	return result;
}

}

const CharacterStatsIncremental &MonsterCharacter::Stats() const
{
	// At level 1 or below the entered values already are the base, so no copy is made.
	if (defaultLevel <= 1)
		return stats;
	if (!adjustStats)
	{
		adjustStats = stats;
		// With defaultLevel 10, a stat of 100 and an increase of 10, the base becomes 100 + 10 *
		// (1 - 10) = 10. Nine increases later, at level 10, it is 100 again.
		adjustStats->baseStats += stats.statsIncreaseEachLevel * static_cast<float>(1 - defaultLevel);
	}
	return *adjustStats;
}

const std::vector<AttributeIncremental> &MonsterCharacter::Attributes() const
{
	if (defaultLevel <= 1)
		return attributes;
	if (!adjustAttributes)
		adjustAttributes = RebasedToLevelOne(attributes, defaultLevel);
	return *adjustAttributes;
}

const std::vector<ResistanceIncremental> &MonsterCharacter::Resistances() const
{
	if (defaultLevel <= 1)
		return resistances;
	if (!adjustResistances)
		adjustResistances = RebasedToLevelOne(resistances, defaultLevel);
	return *adjustResistances;
}

const std::vector<ArmorIncremental> &MonsterCharacter::Armors() const
{
	if (defaultLevel <= 1)
		return armors;
	if (!adjustArmors)
		adjustArmors = RebasedToLevelOne(armors, defaultLevel);
	return *adjustArmors;
}

const DamageIncremental &MonsterCharacter::GetDamageAmount() const
{
	if (defaultLevel <= 1)
		return damageAmount;
	if (!adjustDamageAmount)
	{
		adjustDamageAmount = damageAmount;
		RebaseToLevelOne(adjustDamageAmount->amount, defaultLevel);
	}
	return *adjustDamageAmount;
}

const SkillLevels &MonsterCharacter::CacheSkillLevels() const
{
	// The emplace creates the map before it is filled, so a monster without skills also gets a
	// cache and isn't combined anew each time.
	if (!cacheSkillLevels)
		GameDataHelpers::CombineSkills(cacheSkillLevels.emplace(), monsterSkills);
	return *cacheSkillLevels;
}

int MonsterCharacter::RandomExp() const
{
	// Taking the smaller value as lower bound keeps the range valid if the minimum exceeds the
	// maximum: 10 and 5 become Range(5, 5).
	return Application::Current().random.Range(std::min(randomExpMin, randomExpMax), randomExpMax);
}

int MonsterCharacter::RandomGold() const
{
	return Application::Current().random.Range(std::min(randomGoldMin, randomGoldMax), randomGoldMax);
}

const std::vector<ItemDrop> &MonsterCharacter::CacheRandomItems() const
{
	if (!cacheRandomItems)
		cacheRandomItems = MergeDrops(randomItems, itemDropTable);
	return *cacheRandomItems;
}

void MonsterCharacter::RandomItems(const std::function<void(BaseItem *item, std::int16_t amount)> &onRandomItem) const
{
	// The callback runs once for each rolled drop; each call of this method rolls anew.
	for (const ItemDrop &drop : GetRandomItems())
		onRandomItem(drop.item, drop.amount);
}

std::vector<ItemDrop> MonsterCharacter::GetRandomItems() const
{
	return RollDrops(CacheRandomItems(), maxDropItems);
}

bool MonsterCharacter::RandomSkill(IMonsterCharacterEntity &entity, BaseSkill *&skill, std::int16_t &level)
{
	// Set before any return, so that on false the caller has a null skill and level 1.
	skill = nullptr;
	level = 1;
	if (!entity.CanUseSkill() || monsterSkills.empty())
		return false;
	// The shuffling is done on a copy, which keeps monsterSkills in its entered order. The copy is
	// made on first use and again when the number of skills differs.
	if (shuffledSkills.size() != monsterSkills.size())
		shuffledSkills = monsterSkills;

	// One roll serves the whole list, so the first entry in shuffled order that passes wins.
	const float roll = Application::Current().random.Value();
	const int maxHp = CharacterDataCacheManager::GetCaches(entity).MaxHp;
	// A maximum of 0 counts as no health left, which also avoids dividing by zero.
	const float hpRate = maxHp > 0 ? static_cast<float>(entity.CurrentHp()) / static_cast<float>(maxHp) : 0.0f;
	for (const MonsterSkill &entry : shuffledSkills)
	{
		// With a roll of 0.4, a useRate of 0.3 is skipped and 0.5 passes. A useWhenHpRate of 0.5
		// blocks the skill at 80% health and allows it at 50% or less; 0 sets no health limit.
		if (!entry.skill || entry.useRate <= roll || (entry.useWhenHpRate > 0.0f && entry.useWhenHpRate < hpRate))
			continue;
		// Skill and level are copied out before the shuffle, which moves the elements that entry
		// refers to.
		skill = entry.skill;
		level = entry.level;
		GenericUtils::Shuffle(shuffledSkills); // so that the first skill isn't always favored
		return true;
	}
	return false;
}

}
