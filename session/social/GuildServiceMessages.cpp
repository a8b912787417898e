/*
 * Turns the state of a guild into network messages for clients. The senders for one connection
 * hand their values to GameNetworkTransportExtensions under MsgTypes::UpdateGuild, while member
 * additions, updates and removals go through the member senders that parties use too. The
 * "ToClients" forms look up the connections of the guild's members on this server and repeat the
 * single send for them. Nothing here changes a guild, so a caller must apply a change first and
 * send it afterwards.
 */
#include "session/social/GuildService.h"

#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/GameNetworkTransportExtensions.h"
#include "session/manager/MsgTypes.h"

namespace Talvaro
{

void GuildService::SendCreateGuildToClient(ConnectionId connection, const GuildData &guild)
{
	// Carries just the id, name and leader. The guild message, roles, skill levels, gold and
	// members travel in messages of their own, so a client that should see the whole guild needs
	// those senders as well.
	GameNetworkTransportExtensions::SendCreateGuild(manager, connection, MsgTypes::UpdateGuild, guild.id,
													guild.guildName, guild.leaderId);
}

void GuildService::SendChangeGuildLeaderToClient(ConnectionId connection, std::int32_t id,
												 const std::string &characterId)
{
	GameNetworkTransportExtensions::SendChangeGuildLeader(manager, connection, MsgTypes::UpdateGuild, id, characterId);
}

void GuildService::SendChangeGuildLeaderToClients(const GuildData &guild)
{
	// The leader is read from the guild, so leaderId must already hold the new one when this is
	// called.
	for (const ConnectionId connection : Connections(guild))
		SendChangeGuildLeaderToClient(connection, guild.id, guild.leaderId);
}

void GuildService::SendSetGuildMessageToClient(ConnectionId connection, std::int32_t id,
											   const std::string &guildMessage)
{
	GameNetworkTransportExtensions::SendSetGuildMessage(manager, connection, MsgTypes::UpdateGuild, id, guildMessage);
}

void GuildService::SendSetGuildMessageToClients(const GuildData &guild)
{
	for (const ConnectionId connection : Connections(guild))
		SendSetGuildMessageToClient(connection, guild.id, guild.guildMessage);
}

void GuildService::SendSetGuildRoleToClient(ConnectionId connection, std::int32_t id, std::uint8_t guildRole,
											const std::string &roleName, bool canInvite, bool canKick,
											std::uint8_t shareExpPercentage)
{
	GameNetworkTransportExtensions::SendSetGuildRole(manager, connection, MsgTypes::UpdateGuild, id, guildRole,
													 roleName, canInvite, canKick, shareExpPercentage);
}

void GuildService::SendSetGuildRolesToClient(ConnectionId connection, const GuildData &guild)
{
	// The role number sent is the position in GetRoles(): three roles go out as 0, 1 and 2.
	// Skipping or reordering entries here would shift the numbers that clients receive.
	for (std::uint8_t index = 0; const GuildRoleData &role : guild.GetRoles())
		SendSetGuildRoleToClient(connection, guild.id, index++, role.roleName, role.canInvite, role.canKick,
								 role.shareExpPercentage);
}

void GuildService::SendSetGuildRoleToClients(const GuildData &guild, std::uint8_t guildRole,
											 const std::string &roleName, bool canInvite, bool canKick,
											 std::uint8_t shareExpPercentage)
{
	// Sends the caller's values without reading them from the guild, so they have to agree with
	// what was stored for guildRole.
	for (const ConnectionId connection : Connections(guild))
		SendSetGuildRoleToClient(connection, guild.id, guildRole, roleName, canInvite, canKick, shareExpPercentage);
}

void GuildService::SendSetGuildMemberRoleToClient(ConnectionId connection, std::int32_t id,
												  const std::string &characterId, std::uint8_t guildRole)
{
	GameNetworkTransportExtensions::SendSetGuildMemberRole(manager, connection, MsgTypes::UpdateGuild, id, characterId,
														   guildRole);
}

void GuildService::SendSetGuildMemberRolesToClient(ConnectionId connection, const GuildData &guild)
{
	// A member for whom TryGetMemberRole finds nothing is skipped; the initial 0 is not sent in
	// its place.
	for (const SocialCharacterData &member : guild.GetMembers())
		if (std::uint8_t role = 0; guild.TryGetMemberRole(member.id, role))
			SendSetGuildMemberRoleToClient(connection, guild.id, member.id, role);
}

void GuildService::SendSetGuildMemberRoleToClients(const GuildData &guild, const std::string &characterId,
												   std::uint8_t guildRole)
{
	for (const ConnectionId connection : Connections(guild))
		SendSetGuildMemberRoleToClient(connection, guild.id, characterId, guildRole);
}

void GuildService::SendGuildTerminateToClient(ConnectionId connection, std::int32_t id)
{
	GameNetworkTransportExtensions::SendGuildTerminate(manager, connection, MsgTypes::UpdateGuild, id);
}

void GuildService::SendSetGuildSkillLevelToClient(ConnectionId connection, std::int32_t id, std::int32_t dataId,
												  std::int16_t level)
{
	GameNetworkTransportExtensions::SendSetGuildSkillLevel(manager, connection, MsgTypes::UpdateGuild, id, dataId,
														   level);
}

void GuildService::SendSetGuildSkillLevelsToClient(ConnectionId connection, const GuildData &guild)
{
	// One message per entry: four skills cost four sends, and a guild without skill levels sends
	// nothing.
	for (const auto &[dataId, level] : guild.GetSkillLevels())
		SendSetGuildSkillLevelToClient(connection, guild.id, dataId, level);
}

void GuildService::SendSetGuildSkillLevelToClients(const GuildData &guild, std::int32_t dataId)
{
	// The caller names just the skill. Its level is looked up in the guild, so raising it has to
	// come before this call.
	for (const ConnectionId connection : Connections(guild))
		SendSetGuildSkillLevelToClient(connection, guild.id, dataId, guild.GetSkillLevel(dataId));
}

void GuildService::SendSetGuildGoldToClient(ConnectionId connection, std::int32_t id, std::int32_t gold)
{
	GameNetworkTransportExtensions::SendSetGuildGold(manager, connection, MsgTypes::UpdateGuild, id, gold);
}

void GuildService::SendSetGuildGoldToClient(ConnectionId connection, const GuildData &guild)
{
	SendSetGuildGoldToClient(connection, guild.id, guild.gold);
}

void GuildService::SendSetGuildGoldToClients(const GuildData &guild)
{
	for (const ConnectionId connection : Connections(guild))
		SendSetGuildGoldToClient(connection, guild.id, guild.gold);
}

void GuildService::SendGuildLevelExpSkillPointToClient(ConnectionId connection, std::int32_t id, std::int16_t level,
													   std::int32_t exp, std::int16_t skillPoint)
{
	// Level, experience and skill points share one message, so a level-up reaches the client as
	// one step and not as three partial ones.
	GameNetworkTransportExtensions::SendGuildLevelExpSkillPoint(manager, connection, MsgTypes::UpdateGuild, id, level,
																exp, skillPoint);
}

void GuildService::SendGuildLevelExpSkillPointToClients(const GuildData &guild)
{
	for (const ConnectionId connection : Connections(guild))
		SendGuildLevelExpSkillPointToClient(connection, guild.id, guild.level, guild.exp, guild.skillPoint);
}

void GuildService::SendAddGuildMemberToClient(ConnectionId connection, std::int32_t id,
											  const SocialCharacterData &member)
{
	SendAddMemberToClient(connection, id, member);
}

void GuildService::SendAddGuildMembersToClient(ConnectionId connection, const GuildData &guild)
{
	SendAddMembersToClient(connection, guild);
}

void GuildService::SendAddGuildMemberToClients(const GuildData &guild, const SocialCharacterData &member)
{
	// The member's own connection is left out. A player who has just joined needs the whole list
	// from SendAddGuildMembersToClient instead.
	SendAddMemberToClients(guild, member);
}

void GuildService::SendUpdateGuildMemberToClient(ConnectionId connection, std::int32_t id, bool isOnline,
												 const SocialCharacterData &member)
{
	// The caller decides isOnline here, whereas the list sender below asks OnlineStatus about each
	// member.
	SendUpdateMemberToClient(connection, id, isOnline, member);
}

void GuildService::SendUpdateGuildMembersToClient(ConnectionId connection, const GuildData &guild)
{
	// Wraps the one connection in a span of length 1 to reuse the batch sender. The span points at
	// the parameter, so it must not be kept beyond this call.
	SendUpdateMembersToClients(guild, {&connection, 1});
}

void GuildService::SendRemoveGuildMemberToClient(ConnectionId connection, std::int32_t id,
												 const std::string &characterId)
{
	SendRemoveMemberToClient(connection, id, characterId);
}

void GuildService::SendRemoveGuildMemberToClients(const GuildData &guild, const std::string &characterId)
{
	// A connection that belongs to characterId is skipped; the message is for the others.
	SendRemoveMemberToClients(guild, characterId);
}

}
