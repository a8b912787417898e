#include "entity/base/SyncRecords.h"

namespace Talvaro
{

namespace
{

void ReadTimer(NetReader &reader, float &timer)
{
	const float value = reader.Read<float>();
	if (!reader.HasFailed())
		timer = value;
}

}

void SyncListCharacterSkillUsage::SerializeValueForSetOrDirty(int, NetWriter &writer,
															  const Shared<CharacterSkillUsage> &value)
{
	writer.Value(value->coolDownRemainsDuration);
}

void SyncListCharacterSkillUsage::DeserializeValueForSetOrDirty(int, NetReader &reader,
																Shared<CharacterSkillUsage> &existing)
{
	ReadTimer(reader, existing->coolDownRemainsDuration);
}

void SyncListCharacterBuff::SerializeValueForSetOrDirty(int, NetWriter &writer, const Shared<CharacterBuff> &value)
{
	writer.Value(value->buffRemainsDuration);
}

void SyncListCharacterBuff::DeserializeValueForSetOrDirty(int, NetReader &reader, Shared<CharacterBuff> &existing)
{
	ReadTimer(reader, existing->buffRemainsDuration);
}

void SyncListCharacterSummon::SerializeValueForSetOrDirty(int, NetWriter &writer, const Shared<CharacterSummon> &value)
{
	writer.Value(value->summonRemainsDuration);
	writer.Packed(value->objectId);
}

void SyncListCharacterSummon::DeserializeValueForSetOrDirty(int, NetReader &reader, Shared<CharacterSummon> &existing)
{
	const float remains = reader.Read<float>();
	const auto objectId = reader.ReadPacked<std::uint32_t>();
	if (reader.HasFailed())
		return;
	existing->summonRemainsDuration = remains;
	existing->objectId = objectId;
}

}
