/*
 * Builds, converts and serializes the short character summary held in member lists.
 */
#include "character/social/SocialCharacterData.h"

#include "character/records/RecordSerialization.h"
#include "character/stats/CharacterDataCache.h"

namespace Talvaro
{

namespace
{

template <class Stream, MaybeConst<SocialCharacterData> Record> void Fields(Stream &stream, Record &record)
{
	// The order is the wire format; a change here affects both writing and reading.
	stream.Value(record.id);
	stream.Value(record.characterName);
	stream.Value(record.dataId);
	stream.Value(record.level);
	stream.Value(record.currentHp);
	stream.Value(record.maxHp);
	stream.Value(record.currentMp);
	stream.Value(record.maxMp);
}

}

SocialCharacterData SocialCharacterData::Create(ICharacterData &character)
{
	// The maximum hp and mp come from the stats cache, while the current values come from the
	// character itself.
	const CharacterDataCache &cache = CharacterDataCacheManager::GetCaches(character);
	// Values are matched to members by position, so this list must follow the declaration order of
	// the struct.
	return {character.Id(), character.CharacterName(), character.DataId(), character.Level(), character.CurrentHp(),
			cache.MaxHp,    character.CurrentMp(),     cache.MaxMp};
}

void SocialCharacterData::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void SocialCharacterData::Deserialize(NetReader &reader)
{
	ReadAtomically(reader, *this, [](auto &stream, auto &record) { Fields(stream, record); });
}

SocialCharacterData UserCharacterData::ToSocialCharacterData() const
{
	// Also positional; userId, partyId and guildId are left out.
	return {id, characterName, dataId, level, currentHp, maxHp, currentMp, maxMp};
}

}
