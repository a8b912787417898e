/*
 * Creates learned skill records, derives their skill and passive bonuses from the game's skill
 * table, and sends and reads them. Both getters call RefreshCache first, which runs RebuildCache
 * when the public id or level no longer matches the cached pair. Only the id and level are
 * serialized, so a reader looks the rest up itself.
 */
#include "character/records/CharacterSkill.h"

#include "character/records/RecordSerialization.h"
#include "core/game/GameInstance.h"
#include "core/skills/BaseSkill.h"

namespace Talvaro
{

namespace
{

template <class Stream, MaybeConst<CharacterSkill> Record> void Fields(Stream &stream, Record &record)
{
	stream.Packed(record.dataId);
	stream.Packed(record.level);
}

}

const Shared<CharacterSkill> &CharacterSkill::Empty()
{
	static const auto empty = std::make_shared<CharacterSkill>();
	return empty;
}

Shared<CharacterSkill> CharacterSkill::Create(const BaseSkill &skill, std::int16_t level)
{
	return Create(skill.DataId(), level);
}

Shared<CharacterSkill> CharacterSkill::Create(std::int32_t dataId, std::int16_t level)
{
	auto created = std::make_shared<CharacterSkill>();
	created->dataId = dataId;
	created->level = level;
	return created;
}

void CharacterSkill::RebuildCache() const
{
	skill = GameInstance::Skills().Find(dataId);
	passiveBuff = skill && skill->IsPassive() ? std::make_shared<BuffValues>(skill->GetBuff(), level) : nullptr;
	// An unknown id is stored as 0, so for a nonzero dataId the next getter call sees a mismatch
	// and searches again instead of keeping the null.
	skillDataId = skill ? dataId : 0;
	skillLevel = level;
}

BaseSkill *CharacterSkill::GetSkill() const
{
	RefreshCache();
	return skill;
}

const BuffValues &CharacterSkill::GetPassiveBuff() const
{
	RefreshCache();
	return passiveBuff ? *passiveBuff : BuffValues::Empty;
}

void CharacterSkill::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void CharacterSkill::Deserialize(NetReader &reader)
{
	ReadAtomically(reader, *this, [](auto &stream, auto &record) { Fields(stream, record); });
}

}
