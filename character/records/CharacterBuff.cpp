/*
 * Connects an active buff to the skill, potion or guild skill that defines it, and to the values
 * computed for its level. The type decides which game data table the data id is looked up in.
 * Accessors go through a cache that is rebuilt when type, data id or level no longer match it. The
 * applier and the cache stay out of serialization and comparison.
 */
#include "character/records/CharacterBuff.h"

#include <fmt/format.h>

#include "character/records/RecordSerialization.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemAs.h"
#include "core/skills/BaseSkill.h"
#include "core/skills/Buff.h"
#include "core/skills/GuildSkill.h"
#include "engine/core/object/EnumNames.h"

namespace Talvaro
{

namespace
{

template <class Stream, MaybeConst<CharacterBuff> Record> void Fields(Stream &stream, Record &record)
{
	stream.Value(record.type);
	stream.Packed(record.dataId);
	stream.Packed(record.level);
	stream.Value(record.buffRemainsDuration);
}

}

const Shared<CharacterBuff> &CharacterBuff::Empty()
{
	static const auto empty = std::make_shared<CharacterBuff>();
	return empty;
}

Shared<CharacterBuff> CharacterBuff::Create(BuffType type, std::int32_t dataId, std::int16_t level)
{
	auto created = std::make_shared<CharacterBuff>();
	created->type = type;
	created->dataId = dataId;
	created->level = level;
	return created;
}

std::string CharacterBuff::GetKey() const
{
	return fmt::format("{}_{}", NameOf(type), dataId);
}

BaseSkill *CharacterBuff::GetSkill() const
{
	return type == BuffType::SkillBuff || type == BuffType::SkillDebuff ? GameInstance::Skills().Find(dataId) : nullptr;
}

BaseItem *CharacterBuff::GetItem() const
{
	return type == BuffType::PotionBuff ? GameInstance::Items().Find(dataId) : nullptr;
}

GuildSkill *CharacterBuff::GetGuildSkill() const
{
	return type == BuffType::GuildSkillBuff ? GameInstance::GuildSkills().Find(dataId) : nullptr;
}

// The lookups test for different types, so at most one can succeed. SpawnBuff matches none of them
// and ends up without a definition or values.
void CharacterBuff::RebuildCache() const
{
	buff = nullptr;
	if (const BaseSkill *skill = GetSkill())
		buff = type == BuffType::SkillBuff ? &skill->GetBuff() : &skill->GetDebuff();
	else if (const IPotionItem *potion = ItemAs<IPotionItem>(GetItem()))
		buff = &potion->GetBuff();
	else if (const GuildSkill *guildSkill = GetGuildSkill())
		buff = &guildSkill->GetBuff();
	values = buff ? std::make_shared<BuffValues>(*buff, level) : nullptr;
	buffType = type;
	// An unresolved source is remembered as id 0, so a nonzero id is looked up again on the next
	// access instead of staying unresolved.
	buffDataId = buff ? dataId : 0;
	buffLevel = level;
}

const Buff &CharacterBuff::GetBuff() const
{
	static const Buff none;
	RefreshCache();
	return buff ? *buff : none;
}

const BuffValues &CharacterBuff::GetValues() const
{
	// The returned reference points into the cached object. Don't hold it across a change of type,
	// data id or level, because the next access then replaces that object.
	RefreshCache();
	return values ? *values : BuffValues::Empty;
}

void CharacterBuff::Apply(IGameEntity *applier)
{
	buffApplier = applier;
	// The duration is computed from type, data id and level, so these must be set before the buff
	// is applied.
	buffRemainsDuration = GetDuration();
}

void CharacterBuff::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void CharacterBuff::Deserialize(NetReader &reader)
{
	ReadAtomically(reader, *this, [](auto &stream, auto &record) { Fields(stream, record); });
}

bool CharacterBuff::operator==(const CharacterBuff &other) const
{
	return type == other.type && dataId == other.dataId && level == other.level &&
		   buffRemainsDuration == other.buffRemainsDuration;
}

}
