#pragma once

#include <cstdint>
#include <string>

#include "world/player/PlayerComponent.h"

namespace Talvaro
{

enum class GameMessage : std::uint8_t;
enum class PartnerRequest : std::uint8_t;

// A player's party, guild and friend requests. The session's services decide them; an invitation waits for its answer
// in the partner link of PlayerDealing.
class PlayerSocial : public PlayerComponent
{
public:
	static void Describe(ClassInfo<PlayerSocial> &c);

	std::string GuildName() const; // the entity's second title; empty without a guild

	// --- Server.
	void SetGuildName(const std::string &name);
	void ClearParty();
	void ClearGuild();

	// --- Owning client. Each returns whether it sent the request.
	bool RequestCreateParty(bool shareExp, bool shareItem)
	{
		return Call(&PlayerSocial::NetFuncCreateParty, shareExp, shareItem);
	}
	bool RequestChangePartyLeader(const std::string &id) { return Call(&PlayerSocial::NetFuncChangePartyLeader, id); }
	bool RequestPartySetting(bool shareExp, bool shareItem)
	{
		return Call(&PlayerSocial::NetFuncPartySetting, shareExp, shareItem);
	}
	bool RequestSendPartyInvitation(ObjectId id) { return Call(&PlayerSocial::NetFuncSendPartyInvitation, id); }
	bool RequestAcceptPartyInvitation() { return Call(&PlayerSocial::NetFuncAcceptPartyInvitation); }
	bool RequestDeclinePartyInvitation() { return Call(&PlayerSocial::NetFuncDeclinePartyInvitation); }
	bool RequestKickFromParty(const std::string &id) { return Call(&PlayerSocial::NetFuncKickFromParty, id); }
	bool RequestLeaveParty() { return Call(&PlayerSocial::NetFuncLeaveParty); }
	bool RequestCreateGuild(const std::string &guildName) { return Call(&PlayerSocial::NetFuncCreateGuild, guildName); }
	bool RequestChangeGuildLeader(const std::string &id) { return Call(&PlayerSocial::NetFuncChangeGuildLeader, id); }
	bool RequestSetGuildMessage(const std::string &text) { return Call(&PlayerSocial::NetFuncSetGuildMessage, text); }
	bool RequestSetGuildRole(std::uint8_t guildRole, const std::string &name, bool canInvite, bool canKick,
							 std::uint8_t shareExpPercentage)
	{
		return Call(&PlayerSocial::NetFuncSetGuildRole, guildRole, name, canInvite, canKick, shareExpPercentage);
	}
	bool RequestSetGuildMemberRole(const std::string &id, std::uint8_t guildRole)
	{
		return Call(&PlayerSocial::NetFuncSetGuildMemberRole, id, guildRole);
	}
	bool RequestSendGuildInvitation(ObjectId id) { return Call(&PlayerSocial::NetFuncSendGuildInvitation, id); }
	bool RequestAcceptGuildInvitation() { return Call(&PlayerSocial::NetFuncAcceptGuildInvitation); }
	bool RequestDeclineGuildInvitation() { return Call(&PlayerSocial::NetFuncDeclineGuildInvitation); }
	bool RequestKickFromGuild(const std::string &id) { return Call(&PlayerSocial::NetFuncKickFromGuild, id); }
	bool RequestLeaveGuild() { return Call(&PlayerSocial::NetFuncLeaveGuild); }
	bool RequestFindCharacters(const std::string &name) { return Call(&PlayerSocial::NetFuncFindCharacters, name); }
	bool RequestAddFriend(const std::string &id) { return Call(&PlayerSocial::NetFuncAddFriend, id); }
	bool RequestRemoveFriend(const std::string &id) { return Call(&PlayerSocial::NetFuncRemoveFriend, id); }
	bool RequestGetFriends() { return Call(&PlayerSocial::NetFuncGetFriends); }

	// --- Server: notices to the owning client, where they raise the entity's events.
	bool RequestReceivePartyInvitation(ObjectId id) { return Call(&PlayerSocial::NetFuncReceivePartyInvitation, id); }
	bool RequestReceiveGuildInvitation(ObjectId id) { return Call(&PlayerSocial::NetFuncReceiveGuildInvitation, id); }

	// --- Remote functions, registered by the entity. Any argument may come from a modified client.
	void NetFuncReceivePartyInvitation(ObjectId objectId);
	void NetFuncReceiveGuildInvitation(ObjectId objectId);
	void NetFuncCreateParty(bool shareExp, bool shareItem);
	void NetFuncChangePartyLeader(const std::string &characterId);
	void NetFuncPartySetting(bool shareExp, bool shareItem);
	void NetFuncSendPartyInvitation(ObjectId objectId);
	void NetFuncAcceptPartyInvitation();
	void NetFuncDeclinePartyInvitation();
	void NetFuncKickFromParty(const std::string &characterId);
	void NetFuncLeaveParty();
	void NetFuncCreateGuild(const std::string &guildName);
	void NetFuncChangeGuildLeader(const std::string &characterId);
	void NetFuncSetGuildMessage(const std::string &guildMessage);
	void NetFuncSetGuildRole(std::uint8_t guildRole, const std::string &name, bool canInvite, bool canKick,
							 std::uint8_t shareExpPercentage);
	void NetFuncSetGuildMemberRole(const std::string &characterId, std::uint8_t guildRole);
	void NetFuncSendGuildInvitation(ObjectId objectId);
	void NetFuncAcceptGuildInvitation();
	void NetFuncDeclineGuildInvitation();
	void NetFuncKickFromGuild(const std::string &characterId);
	void NetFuncLeaveGuild();
	void NetFuncFindCharacters(const std::string &characterName);
	void NetFuncAddFriend(const std::string &friendCharacterId);
	void NetFuncRemoveFriend(const std::string &friendCharacterId);
	void NetFuncGetFriends();

private:
	// Ends the pending invitation of this kind. Returns the inviter if this player may join their group.
	BasePlayerCharacterEntity *TakeInvitation(PartnerRequest kind);
	void DeclineInvitation(PartnerRequest kind, GameMessage notice);

	std::int32_t invitingGroupId = 0; // server: the party or guild of the last invitation received
};

}
