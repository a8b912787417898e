#pragma once

#include <cstdint>
#include <string>

namespace Talvaro
{

class ICharacterData;
class NetReader;
class NetWriter;

// The summary of a character shown to friends and to party and guild members.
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

// An online character, as tracked by the servers of a cluster.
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
