/*
 * Tracks the cooldown of a used skill or guild skill and charges the character for it. The type
 * decides which table dataId is looked up in, so at most one of GetSkill and GetGuildSkill finds
 * something. Use sets the remaining time, which Update then counts down until ShouldRemove holds.
 */
#include "character/records/CharacterSkillUsage.h"

#include "character/records/RecordSerialization.h"
#include "character/stats/CharacterDataCache.h"
#include "core/game/GameInstance.h"
#include "core/skills/BaseSkill.h"
#include "core/skills/GuildSkill.h"
#include "core/util/Saturate.h"

namespace Talvaro
{

namespace
{

template <class Stream, MaybeConst<CharacterSkillUsage> Record> void Fields(Stream &stream, Record &record)
{
	stream.Value(record.type);
	stream.Packed(record.dataId);
	stream.Value(record.coolDownRemainsDuration);
}

}

const Shared<CharacterSkillUsage> &CharacterSkillUsage::Empty()
{
	static const auto empty = std::make_shared<CharacterSkillUsage>();
	return empty;
}

Shared<CharacterSkillUsage> CharacterSkillUsage::Create(SkillUsageType type, std::int32_t dataId)
{
	auto created = std::make_shared<CharacterSkillUsage>();
	created->type = type;
	created->dataId = dataId;
	return created;
}

BaseSkill *CharacterSkillUsage::GetSkill() const
{
	return type == SkillUsageType::Skill ? GameInstance::Skills().Find(dataId) : nullptr;
}

GuildSkill *CharacterSkillUsage::GetGuildSkill() const
{
	return type == SkillUsageType::GuildSkill ? GameInstance::GuildSkills().Find(dataId) : nullptr;
}

void CharacterSkillUsage::Use(ICharacterData &character, std::int16_t level)
{
	// Stays 0 if neither table knows the id, so ShouldRemove is true at once.
	coolDownRemainsDuration = 0.0f;
	if (const GuildSkill *guildSkill = GetGuildSkill())
		coolDownRemainsDuration = guildSkill->GetCoolDownDuration(level);

	const BaseSkill *skill = GetSkill();
	// A guild skill ends here with its cooldown set, since only ordinary skills cost mana.
	if (!skill)
		return;
	coolDownRemainsDuration = skill->GetCoolDownDuration(level);
	const int mp = skill->GetConsumeMp(level);
	// The cooldown is already set at this point, even if the mana is short.
	if (character.CurrentMp() < mp)
		return;
	character.SetCurrentMp(character.CurrentMp() - mp);
	character.SetCurrentPirodo(SaturatingAdd(character.CurrentPirodo(), mp));
	// Tested after the increase: with a cost of 30, fatigue 50 and a maximum of 80, fatigue
	// becomes 80, which reaches 79.2, so this use already costs 30 hp.
	if (CharacterDataCacheManager::GetCaches(character).MaxPirodo * 0.99 <= character.CurrentPirodo())
		character.SetCurrentHp(character.CurrentHp() - mp);
}

void CharacterSkillUsage::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void CharacterSkillUsage::Deserialize(NetReader &reader)
{
	ReadAtomically(reader, *this, [](auto &stream, auto &record) { Fields(stream, record); });
}

}
