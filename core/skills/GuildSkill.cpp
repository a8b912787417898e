/*
 * Answers whether a guild skill can be levelled up or used, and how long it cools down. Levelling
 * depends on the guild, which is looked up through the current session by the character's guild
 * id, while use depends on the character's own skill usage records. Both checks only read state;
 * spending the point or starting the cooldown is left to the caller.
 */
#include "core/skills/GuildSkill.h"

#include <algorithm>

#include "character/records/CharacterLookups.h"
#include "character/records/IPlayerCharacterData.h"
#include "character/social/GuildData.h"
#include "core/contracts/ICharacterSession.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void GuildSkill::Describe(ClassInfo<GuildSkill> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&GuildSkill::skillType, &GuildSkill::maxLevel, &GuildSkill::increaseMaxMember,
			 &GuildSkill::increaseExpGainPercentage, &GuildSkill::increaseGoldGainPercentage,
			 &GuildSkill::increaseShareExpGainPercentage, &GuildSkill::increaseShareGoldGainPercentage,
			 &GuildSkill::decreaseExpLostPercentage, &GuildSkill::coolDownDuration, &GuildSkill::buff>();
}

float GuildSkill::GetCoolDownDuration(short level) const
{
	// Clamped so that a setting that falls below zero at some level gives no cooldown: -2 becomes
	// 0.
	return std::max(coolDownDuration.GetAmount(level), 0.0f);
}

bool GuildSkill::CanLevelUp(IPlayerCharacterData *character, short level) const
{
	if (!character)
		return false;
	ICharacterSession *session = ICharacterSession::Current();
	// Without a session or a known guild the pointer stays null and the answer is no.
	const GuildData *guild = session ? session->TryGetGuild(character->GuildId()) : nullptr;
	// With a maxLevel of 5, level 4 can still go up and level 5 can't.
	return guild && guild->skillPoint > 0 && maxLevel > level;
}

bool GuildSkill::CanUse(IPlayerCharacterData *character, short level) const
{
	if (!character || level <= 0)
		return false;
	const int usage = IndexOfSkillUsage(*character, DataId(), SkillUsageType::GuildSkill);
	// A negative index means that there is no usage record for this skill, so no cooldown is
	// running.
	return usage < 0 || character->SkillUsages()[usage]->coolDownRemainsDuration <= 0.0f;
}

}
