/*
 * Takes a flat summary of a character, with its identity, level, HP and MP, and sends it over the
 * network. It is a snapshot: the maxima are read from the character's cached totals in Create and
 * do not follow later changes.
 */
#include "character/SocialCharacterData.h"

#include "character/CharacterDataCache.h"
#include "engine/net/NetReader.h"
#include "engine/net/NetWriter.h"

namespace Talvaro
{

SocialCharacterData SocialCharacterData::Create(ICharacterData &character)
{
	const CharacterDataCache &cache = CharacterDataCacheManager::GetCaches(character);
	// Values are matched to fields by position, with each current value followed by its maximum.
	// Two swapped numbers of the same type would still compile.
	return {character.Id(), character.CharacterName(), character.DataId(), character.Level(), character.CurrentHp(),
			cache.MaxHp,    character.CurrentMp(),     cache.MaxMp};
}

void SocialCharacterData::Serialize(NetWriter &writer) const
{
	writer.Value(id);
	writer.Value(characterName);
	writer.Value(dataId);
	writer.Value(level);
	writer.Value(currentHp);
	writer.Value(maxHp);
	writer.Value(currentMp);
	writer.Value(maxMp);
}

void SocialCharacterData::Deserialize(NetReader &reader)
{
	// The old summary stays whole if the read fails.
	SocialCharacterData read;
	reader.Value(read.id);
	reader.Value(read.characterName);
	reader.Value(read.dataId);
	reader.Value(read.level);
	reader.Value(read.currentHp);
	reader.Value(read.maxHp);
	reader.Value(read.currentMp);
	reader.Value(read.maxMp);
	if (!reader.HasFailed())
		*this = std::move(read);
}

// The maxima are already stored in this record, so no caches are needed.
SocialCharacterData UserCharacterData::ToSocialCharacterData() const
{
	return {id, characterName, dataId, level, currentHp, maxHp, currentMp, maxMp};
}

}
