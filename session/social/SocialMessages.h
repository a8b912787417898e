#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "character/social/SocialCharacterData.h"

// The changes of parties and guilds. The same records change the server's tables, update the clients' copies and are
// relayed between servers. Only the fields of a record's type are serialized; docs/social.md lists them.
namespace Talvaro
{

class GuildData;
class PartyData;
class SocialGroupData;

struct UpdateSocialMemberMessage
{
	enum class UpdateType : std::uint8_t
	{
		Add = 0,
		Update = 1,
		Remove = 2,
		Clear = 3,
	};

	UpdateType type = UpdateType::Add;
	std::int32_t id = 0;   // of the party or guild
	bool isOnline = false; // hp and mp are serialized only if set
	SocialCharacterData data = {};

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
};

// Returns false, and changes nothing, if the group is null or not the message's.
bool UpdateSocialGroupMember(SocialGroupData *group, const UpdateSocialMemberMessage &message);

struct UpdatePartyMessage
{
	enum class UpdateType : std::uint8_t
	{
		Create = 0,
		ChangeLeader = 1,
		Setting = 2,
		Terminate = 3,
	};

	UpdateType type = UpdateType::Create;
	std::int32_t id = 0;
	bool shareExp = false;
	bool shareItem = false;
	std::string characterId = {}; // the leader

	// Create and Terminate are left to the owner of the party record.
	void ApplyTo(PartyData &party) const;
	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
};

struct UpdateGuildMessage
{
	enum class UpdateType : std::uint8_t
	{
		Create = 0,
		ChangeLeader = 1,
		SetGuildMessage = 2,
		SetGuildRole = 3,
		SetGuildMemberRole = 4,
		SetSkillLevel = 5,
		LevelExpSkillPoint = 6,
		Terminate = 7,
		SetGold = 8,
		UpdateStorage = 9, // never sent
	};

	UpdateType type = UpdateType::Create;
	std::int32_t id = 0;
	std::string guildName = {};
	std::string guildMessage = {};
	std::string characterId = {}; // the leader, or the member whose role is set
	std::uint8_t guildRole = 0;
	std::string roleName = {};
	bool canInvite = false;
	bool canKick = false;
	std::uint8_t shareExpPercentage = 0;
	std::int16_t level = 0; // of the guild, or of the skill
	std::int32_t exp = 0;
	std::int16_t skillPoint = 0;
	std::int32_t gold = 0;
	std::int32_t dataId = 0; // of the skill

	// Create and Terminate are left to the owner of the guild record.
	void ApplyTo(GuildData &guild) const;
	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
};

// A friend list or a search result.
struct UpdateSocialMembersMessage
{
	std::int32_t id = 0; // unused
	std::vector<SocialCharacterData> members = {};
};

template <class Stream> void Serialize(Stream &stream, UpdateSocialMembersMessage &message)
{
	stream.Value(message.id);
	stream.Value(message.members);
}

}
