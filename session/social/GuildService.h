#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "character/social/GuildData.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class BasePlayerCharacterEntity;

// The guilds on this server, and a client's copy of its own.
// TODO: the rules, the operations and the messages to clients are not implemented yet.
class GuildService
{
public:
	using Player = BasePlayerCharacterEntity;

	explicit GuildService(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~GuildService() = default;

	std::map<std::int32_t, GuildData> guilds; // server, by id
	std::optional<GuildData> clientGuild;     // client

	GuildData *TryGetGuild(std::int32_t id)
	{
		const auto found = guilds.find(id);
		return found == guilds.end() ? nullptr : &found->second;
	}
	virtual void Clear()
	{
		guilds.clear();
		clientGuild.reset();
	}

	// Server: the rules. Those that concern an existing guild return it, or null if they refuse.
	virtual bool CanCreateGuild(Player &player, const std::string &guildName) { return false; }
	virtual GuildData *CanChangeGuildLeader(Player &player, const std::string &characterId) { return nullptr; }
	virtual GuildData *CanSetGuildMessage(Player &player, const std::string &guildMessage) { return nullptr; }
	virtual GuildData *CanSetGuildRole(Player &player, std::uint8_t role, const std::string &name) { return nullptr; }
	virtual GuildData *CanSetGuildMemberRole(Player &player) { return nullptr; }
	virtual Player *CanSendGuildInvitation(Player &inviter, ObjectId objectId) { return nullptr; } // the invitee
	virtual GuildData *CanAddGuildMember(Player &inviter, Player &accepter) { return nullptr; }
	virtual GuildData *CanKickFromGuild(Player &player, const std::string &characterId) { return nullptr; }
	virtual GuildData *CanLeaveGuild(Player &player) { return nullptr; }
	virtual GuildData *CanIncreaseGuildExp(Player &player, std::int32_t exp) { return nullptr; }
	virtual GuildData *CanAddGuildSkill(Player &player, std::int32_t dataId) { return nullptr; }
	virtual GuildData *CanUseGuildSkill(Player &player, std::int32_t dataId) { return nullptr; }

	// Server: the operations.
	virtual void CreateGuild(Player &player, const std::string &guildName) {}
	virtual void ChangeGuildLeader(Player &player, const std::string &characterId) {}
	virtual void SetGuildMessage(Player &player, const std::string &guildMessage) {}
	virtual void SetGuildRole(Player &player, std::uint8_t guildRole, const std::string &roleName, bool canInvite,
							  bool canKick, std::uint8_t shareExpPercentage)
	{
	}
	virtual void SetGuildMemberRole(Player &player, const std::string &characterId, std::uint8_t guildRole) {}
	virtual void AddGuildMember(Player &inviter, Player &accepter) {}
	virtual void KickFromGuild(Player &player, const std::string &characterId) {}
	virtual void LeaveGuild(Player &player) {}
	virtual void IncreaseGuildExp(Player &player, std::int32_t exp) {}
	virtual void AddGuildSkill(Player &player, std::int32_t dataId) {}
	void SendUpdateGuildMembersToClient(ConnectionId connection, const GuildData &guild) {}

	virtual void HandleUpdateGuildMemberAtClient(ConnectionId sender, NetReader &message) {}
	virtual void HandleUpdateGuildAtClient(ConnectionId sender, NetReader &message) {}

protected:
	BaseGameNetworkManager &manager;
};

}
