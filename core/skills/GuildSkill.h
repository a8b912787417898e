/*
 * Defines a skill that belongs to a guild, either an active one that gives a buff or a passive one
 * with lasting bonuses. The bonuses are stored as level-dependent settings, and the getters
 * resolve them for the level passed in, because the skill itself doesn't know which level a guild
 * has reached. Callers pick the branch with GetSkillType or IsBuff before they use the values.
 */
#pragma once

#include <cstdint>

#include "core/game/BaseGameData.h"
#include "core/skills/Buff.h"
#include "core/util/Incremental.h"

namespace Talvaro
{

class IPlayerCharacterData;

enum class GuildSkillType
{
	Active = 0,  // used by members; gives a buff
	Passive = 1, // grants the bonuses below permanently
};

// A skill owned by a guild. Percentages are in percent: 5 means +5 %.
class GuildSkill : public BaseGameData
{
public:
	static void Describe(ClassInfo<GuildSkill> &c);

	GuildSkillType skillType = GuildSkillType::Active;
	// The highest level that can be reached; CanLevelUp refuses once the current level equals it.
	std::int16_t maxLevel = 1;
	// A number of members, not a percentage like the bonuses that follow.
	IncrementalInt increaseMaxMember;
	IncrementalFloat increaseExpGainPercentage;
	IncrementalFloat increaseGoldGainPercentage;
	IncrementalFloat increaseShareExpGainPercentage;
	IncrementalFloat increaseShareGoldGainPercentage;
	IncrementalFloat decreaseExpLostPercentage;
	IncrementalFloat coolDownDuration; // seconds
	Buff buff;

	GuildSkillType GetSkillType() const { return skillType; }
	bool IsBuff() const { return skillType == GuildSkillType::Active; }
	// Returned whatever the skill type is, so check IsBuff first.
	const Buff &GetBuff() const { return buff; }
	int GetIncreaseMaxMember(short level) const { return increaseMaxMember.GetAmount(level); }
	float GetIncreaseExpGainPercentage(short level) const { return increaseExpGainPercentage.GetAmount(level); }
	float GetIncreaseGoldGainPercentage(short level) const { return increaseGoldGainPercentage.GetAmount(level); }
	float GetIncreaseShareExpGainPercentage(short level) const
	{
		return increaseShareExpGainPercentage.GetAmount(level);
	}
	float GetIncreaseShareGoldGainPercentage(short level) const
	{
		return increaseShareGoldGainPercentage.GetAmount(level);
	}
	float GetDecreaseExpLostPercentage(short level) const { return decreaseExpLostPercentage.GetAmount(level); }
	// Never negative, unlike the other getters, which pass on the configured amount as it is.
	float GetCoolDownDuration(short level) const;

	// Whether the character's guild can level it up from `level`.
	bool CanLevelUp(IPlayerCharacterData *character, short level) const;
	// False for a null character, for a level of 0 or less, and while the character's cooldown for
	// this skill is still running.
	bool CanUse(IPlayerCharacterData *character, short level) const;
};

}
