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

	static const Shared<CharacterSkill> &Empty(); // never written to
	static Shared<CharacterSkill> Create(const BaseSkill &skill, std::int16_t level);
	static Shared<CharacterSkill> Create(std::int32_t dataId, std::int16_t level);

	BaseSkill *GetSkill() const; // none when nobody knows it

	// What a passive skill gives all the time, at this level; nothing for the others.
	const BuffValues &GetPassiveBuff() const;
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
	bool operator==(const CharacterSkill &other) const { return dataId == other.dataId && level == other.level; }

private:
	void Find() const;

	// Found for this data id and level.
	mutable BaseSkill *skill = nullptr;
	mutable std::shared_ptr<const BuffValues> passiveBuff;
	mutable std::int32_t skillDataId = 0;
	mutable std::int16_t skillLevel = 0;
};

}
