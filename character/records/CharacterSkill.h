/*
 * Declares a learned skill as a data id and a level, with everything else derived on demand. The
 * two fields are public and can change at any time, so the getters compare them with the values
 * the cache was built for and rebuild it on a difference. The cache is mutable because this
 * happens inside const methods.
 */
#pragma once

#include <cstdint>

#include "character/records/Shared.h"
#include "character/stats/BuffValues.h"

namespace Talvaro
{

class BaseSkill;
class NetReader;
class NetWriter;

// A skill that a character has learned.
class CharacterSkill
{
public:
	std::int32_t dataId = 0;
	std::int16_t level = 0;

	static const Shared<CharacterSkill> &Empty(); // sentinel; must not be modified
	static Shared<CharacterSkill> Create(const BaseSkill &skill, std::int16_t level);
	static Shared<CharacterSkill> Create(std::int32_t dataId, std::int16_t level);

	BaseSkill *GetSkill() const; // null for an unknown data id

	// The permanent bonuses of a passive skill at this level. Empty for active skills.
	const BuffValues &GetPassiveBuff() const;
	// This and the getters below read through GetPassiveBuff, so each is checked against the
	// current id and level. Those that return a reference point into the cached buff, which the
	// next rebuild replaces, so don't keep it across a change of either field.
	float GetPassiveBuffDuration() const { return GetPassiveBuff().duration; }
	int GetPassiveBuffRecoveryHp() const { return GetPassiveBuff().recoveryHp; }
	int GetPassiveBuffRecoveryMp() const { return GetPassiveBuff().recoveryMp; }
	int GetPassiveBuffRecoveryPirodo() const { return GetPassiveBuff().recoveryPirodo; }
	int GetPassiveBuffRecoveryFood() const { return GetPassiveBuff().recoveryFood; }
	int GetPassiveBuffRecoveryWater() const { return GetPassiveBuff().recoveryWater; }
	const CharacterStats &GetPassiveBuffIncreaseStats() const { return GetPassiveBuff().increaseStats; }
	const CharacterStats &GetPassiveBuffIncreaseStatsRate() const { return GetPassiveBuff().increaseStatsRate; }
	const AttributeAmounts &GetPassiveBuffIncreaseAttributes() const { return GetPassiveBuff().increaseAttributes; }
	const AttributeAmounts &GetPassiveBuffIncreaseAttributesRate() const
	{
		return GetPassiveBuff().increaseAttributesRate;
	}
	const ElementAmounts &GetPassiveBuffIncreaseResistances() const { return GetPassiveBuff().increaseResistances; }
	const ElementAmounts &GetPassiveBuffIncreaseArmors() const { return GetPassiveBuff().increaseArmors; }
	const DamageAmounts &GetPassiveBuffIncreaseDamages() const { return GetPassiveBuff().increaseDamages; }

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	// Leaves the cache out, so a record whose skill was already looked up equals a fresh one with
	// the same id and level.
	bool operator==(const CharacterSkill &other) const { return dataId == other.dataId && level == other.level; }

private:
	void RefreshCache() const
	{
		if (skillDataId != dataId || skillLevel != level)
			RebuildCache();
	}
	void RebuildCache() const;

	// Cached for the data id and level below.
	mutable BaseSkill *skill = nullptr;
	mutable std::shared_ptr<const BuffValues> passiveBuff;
	// The zeros match a default record, which therefore answers with a null skill and empty
	// bonuses without any lookup.
	mutable std::int32_t skillDataId = 0;
	mutable std::int16_t skillLevel = 0;
};

}
