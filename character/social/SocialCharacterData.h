#pragma once

#include <cstdint>
#include <string>

namespace Talvaro
{

class ICharacterData;
class NetReader;
class NetWriter;

// What members of a party or guild, and friends, see of a character.
struct SocialCharacterData
{
	std::string id;
	std::string characterName;
	std::int32_t dataId = 0;
	std::int16_t level = 0;
	std::int32_t currentHp = 0;
	std::int32_t maxHp = 0;
	std::int32_t currentMp = 0;
	std::int32_t maxMp = 0;

	static SocialCharacterData Create(ICharacterData &character);

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const SocialCharacterData &) const = default;
};

// A character that is online, as the servers of a cluster know it.
struct UserCharacterData
{
	std::string id;
	std::string userId;
	std::string characterName;
	std::int32_t dataId = 0;
	std::int16_t level = 0;
	std::int32_t partyId = 0;
	std::int32_t guildId = 0;
	std::int32_t currentHp = 0;
	std::int32_t maxHp = 0;
	std::int32_t currentMp = 0;
	std::int32_t maxMp = 0;

	SocialCharacterData ToSocialCharacterData() const;
};

}
