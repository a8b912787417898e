#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "character/social/GuildData.h"
#include "session/social/SocialGroupService.h"

namespace Talvaro
{

// The guilds on this server, and a client's copy of its own. A guild lasts until its leader leaves it; members who go
// offline stay in it.
class GuildService : public SocialGroupService
{
public:
	explicit GuildService(BaseGameNetworkManager &owner);

	std::map<std::int32_t, GuildData> guilds; // server, by id
	std::optional<GuildData> clientGuild;     // client; changes raise the manager's onClientUpdateGuild

	GuildData *TryGetGuild(std::int32_t id);
	GuildData *ClientGuild() { return clientGuild ? &*clientGuild : nullptr; }
	void Clear();

	// --- Server: the rules. Those that concern an existing guild return it, or null if they refuse. Lengths of texts
	// are counted in UTF-16 code units.
	virtual bool CanCreateGuild(Player &player, const std::string &guildName); // names need not be unique
	virtual GuildData *CanChangeGuildLeader(Player &player, const std::string &characterId);
	virtual GuildData *CanSetGuildMessage(Player &player, const std::string &guildMessage);
	virtual GuildData *CanSetGuildRole(Player &player, std::uint8_t guildRole, const std::string &roleName);
	virtual GuildData *CanSetGuildMemberRole(Player &player);
	virtual Player *CanSendGuildInvitation(Player &inviter, ObjectId objectId); // returns the invitee
	virtual GuildData *CanAddGuildMember(Player &inviter, Player &accepter);    // refusals go to the accepter
	virtual GuildData *CanKickFromGuild(Player &player, const std::string &characterId);
	virtual GuildData *CanLeaveGuild(Player &player);
	virtual GuildData *CanIncreaseGuildExp(Player &player, std::int32_t exp); // refuses silently
	virtual GuildData *CanAddGuildSkill(Player &player, std::int32_t dataId);
	virtual GuildData *CanUseGuildSkill(Player &player, std::int32_t dataId); // refuses silently

	// --- Server: the operations. Each asks its rule first.
	// Numbers guilds from 1 in each session. A server with another source of ids overrides it.
	virtual void CreateGuild(Player &player, const std::string &guildName);
	// Takes the price. Returns null if refused.
	GuildData *CreateGuild(Player &player, const std::string &guildName, std::int32_t guildId);
	virtual void ChangeGuildLeader(Player &player, const std::string &characterId);
	virtual void SetGuildMessage(Player &player, const std::string &guildMessage);
	virtual void SetGuildRole(Player &player, std::uint8_t guildRole, const std::string &roleName, bool canInvite,
							  bool canKick, std::uint8_t shareExpPercentage);
	virtual void SetGuildMemberRole(Player &player, const std::string &characterId, std::uint8_t guildRole);
	virtual void AddGuildMember(Player &inviter, Player &accepter);
	virtual void KickFromGuild(Player &player, const std::string &characterId);
	virtual void LeaveGuild(Player &player);
	virtual void IncreaseGuildExp(Player &player, std::int32_t exp);
	virtual void AddGuildSkill(Player &player, std::int32_t dataId);

	// --- Server: changes without a rule.
	void SetGuildGold(const GuildData &guild, std::int32_t gold);
	// Create, and changes of a guild that is not in the table, are ignored.
	void ApplyChange(const UpdateGuildMessage &change);
	void AttachMember(Player &member, std::int32_t groupId) override;

	// --- Server: messages that update a client's copy. "ToClients" reaches the members on this server.
	void SendCreateGuildToClient(ConnectionId connection, const GuildData &guild);
	void SendChangeGuildLeaderToClient(ConnectionId connection, std::int32_t id, const std::string &characterId);
	void SendChangeGuildLeaderToClients(const GuildData &guild);
	void SendSetGuildMessageToClient(ConnectionId connection, std::int32_t id, const std::string &guildMessage);
	void SendSetGuildMessageToClients(const GuildData &guild);
	void SendSetGuildRoleToClient(ConnectionId connection, std::int32_t id, std::uint8_t guildRole,
								  const std::string &roleName, bool canInvite, bool canKick,
								  std::uint8_t shareExpPercentage);
	void SendSetGuildRolesToClient(ConnectionId connection, const GuildData &guild);
	void SendSetGuildRoleToClients(const GuildData &guild, std::uint8_t guildRole, const std::string &roleName,
								   bool canInvite, bool canKick, std::uint8_t shareExpPercentage);
	void SendSetGuildMemberRoleToClient(ConnectionId connection, std::int32_t id, const std::string &characterId,
										std::uint8_t guildRole);
	void SendSetGuildMemberRolesToClient(ConnectionId connection, const GuildData &guild);
	void SendSetGuildMemberRoleToClients(const GuildData &guild, const std::string &characterId,
										 std::uint8_t guildRole);
	void SendGuildTerminateToClient(ConnectionId connection, std::int32_t id);
	void SendSetGuildSkillLevelToClient(ConnectionId connection, std::int32_t id, std::int32_t dataId,
										std::int16_t level);
	void SendSetGuildSkillLevelsToClient(ConnectionId connection, const GuildData &guild);
	void SendSetGuildSkillLevelToClients(const GuildData &guild, std::int32_t dataId);
	void SendSetGuildGoldToClient(ConnectionId connection, std::int32_t id, std::int32_t gold);
	void SendSetGuildGoldToClient(ConnectionId connection, const GuildData &guild);
	void SendSetGuildGoldToClients(const GuildData &guild);
	void SendGuildLevelExpSkillPointToClient(ConnectionId connection, std::int32_t id, std::int16_t level,
											 std::int32_t exp, std::int16_t skillPoint);
	void SendGuildLevelExpSkillPointToClients(const GuildData &guild);

	void SendAddGuildMemberToClient(ConnectionId connection, std::int32_t id, const SocialCharacterData &member);
	void SendAddGuildMembersToClient(ConnectionId connection, const GuildData &guild);
	void SendAddGuildMemberToClients(const GuildData &guild, const SocialCharacterData &member);
	void SendUpdateGuildMemberToClient(ConnectionId connection, std::int32_t id, bool isOnline,
									   const SocialCharacterData &member);
	void SendUpdateGuildMembersToClient(ConnectionId connection, const GuildData &guild);
	void SendRemoveGuildMemberToClient(ConnectionId connection, std::int32_t id, const std::string &characterId);
	void SendRemoveGuildMemberToClients(const GuildData &guild, const std::string &characterId);

	// --- Client.
	virtual void HandleUpdateGuildMemberAtClient(ConnectionId sender, NetReader &message);
	virtual void HandleUpdateGuildAtClient(ConnectionId sender, NetReader &message);

protected:
	// Among friends, only the length of a guild's or role's new name counts.
	virtual bool AcceptsName(const std::string &) const { return true; }
	// An operation of this server has changed the guild. For Terminate, `guild` still has its last members.
	virtual void OnGuildChanged(const GuildData &guild, const UpdateGuildMessage &change) {}

	void Commit(const GuildData &guild, const UpdateGuildMessage &change); // applies it and calls the hook

private:
	SocialGroupData *TryGetGroup(std::int32_t id) override { return TryGetGuild(id); }
	void DetachMember(Player &member, std::int32_t groupId) override;
	void SendChangeToClients(const GuildData &guild, const UpdateGuildMessage &change);
	void AttachWithRoster(Player &member, GuildData &guild); // sends only the name, the leader and the members
	GuildData *JoinedGuild(const Player &player);            // refuses if there is none
	GuildData *LedGuild(const Player &player);               // also refuses other members

	std::int32_t nextGuildId = 1;
};

}
