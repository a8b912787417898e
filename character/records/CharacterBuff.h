#pragma once

#include <cstdint>
#include <string>

#include "character/records/Shared.h"
#include "character/stats/BuffValues.h"
#include "core/contracts/IGameEntity.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

class BaseItem;
class BaseSkill;
class GuildSkill;
class NetReader;
class NetWriter;

enum class BuffType : std::uint8_t
{
	SkillBuff = 0,
	SkillDebuff = 1,
	PotionBuff = 2,
	GuildSkillBuff = 3,
	SpawnBuff = 4,
};

// A buff or debuff that is active on a character.
class CharacterBuff
{
public:
	BuffType type = BuffType::SkillBuff;
	std::int32_t dataId = 0; // the source skill, potion or guild skill
	std::int16_t level = 0;
	float buffRemainsDuration = 0.0f; // seconds

	static const Shared<CharacterBuff> &Empty(); // sentinel; must not be modified
	static Shared<CharacterBuff> Create(BuffType type, std::int32_t dataId, std::int16_t level);

	// A key that is unique among a character's buffs, for example "SkillBuff_123".
	std::string GetKey() const;

	BaseSkill *GetSkill() const;
	BaseItem *GetItem() const;
	GuildSkill *GetGuildSkill() const;
	const Buff &GetBuff() const; // an empty buff if the source is unknown

	// The buff's values at this level.
	const BuffValues &GetValues() const;
	float GetDuration() const { return GetValues().duration; }
	int GetRecoveryHp() const { return GetValues().recoveryHp; }
	int GetRecoveryMp() const { return GetValues().recoveryMp; }
	int GetRecoveryPirodo() const { return GetValues().recoveryPirodo; }
	int GetRecoveryFood() const { return GetValues().recoveryFood; }
	int GetRecoveryWater() const { return GetValues().recoveryWater; }
	const CharacterStats &GetIncreaseStats() const { return GetValues().increaseStats; }
	const CharacterStats &GetIncreaseStatsRate() const { return GetValues().increaseStatsRate; }
	const AttributeAmounts &GetIncreaseAttributes() const { return GetValues().increaseAttributes; }
	const AttributeAmounts &GetIncreaseAttributesRate() const { return GetValues().increaseAttributesRate; }
	const ElementAmounts &GetIncreaseResistances() const { return GetValues().increaseResistances; }
	const ElementAmounts &GetIncreaseArmors() const { return GetValues().increaseArmors; }
	const DamageAmounts &GetIncreaseDamages() const { return GetValues().increaseDamages; }
	const DamageAmounts &GetDamageOverTimes() const { return GetValues().damageOverTimes; }

	// The entity that applied the buff. Server only; not saved.
	IGameEntity *BuffApplier() const { return buffApplier; }
	// Starts the buff at its full duration.
	void Apply(IGameEntity *applier);

	void Update(float deltaTime) { buffRemainsDuration -= deltaTime; }
	bool ShouldRemove() const { return buffRemainsDuration <= 0.0f; }

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const CharacterBuff &other) const;

private:
	void RefreshCache() const
	{
		if (buffType != type || buffDataId != dataId || buffLevel != level)
			RebuildCache();
	}
	void RebuildCache() const;

	Ref<IGameEntity> buffApplier;

	// Cached for the type, data id and level below.
	mutable const Buff *buff = nullptr;
	mutable std::shared_ptr<const BuffValues> values;
	mutable std::int32_t buffDataId = 0;
	mutable std::int16_t buffLevel = 0;
	mutable BuffType buffType = BuffType::SkillBuff;
};

}
