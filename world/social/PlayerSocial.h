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
	bool RequestCreateParty(bool shareExp, bool shareItem);
	bool RequestChangePartyLeader(const std::string &characterId);
	bool RequestPartySetting(bool shareExp, bool shareItem);
	bool RequestSendPartyInvitation(ObjectId objectId);
	bool RequestAcceptPartyInvitation();
	bool RequestDeclinePartyInvitation();
	bool RequestKickFromParty(const std::string &characterId);
	bool RequestLeaveParty();
	bool RequestCreateGuild(const std::string &guildName);
	bool RequestChangeGuildLeader(const std::string &characterId);
	bool RequestSetGuildMessage(const std::string &guildMessage);
	bool RequestSetGuildRole(std::uint8_t guildRole, const std::string &name, bool canInvite, bool canKick,
							 std::uint8_t shareExpPercentage);
	bool RequestSetGuildMemberRole(const std::string &characterId, std::uint8_t guildRole);
	bool RequestSendGuildInvitation(ObjectId objectId);
	bool RequestAcceptGuildInvitation();
	bool RequestDeclineGuildInvitation();
	bool RequestKickFromGuild(const std::string &characterId);
	bool RequestLeaveGuild();
	bool RequestFindCharacters(const std::string &characterName);
	bool RequestAddFriend(const std::string &friendCharacterId);
	bool RequestRemoveFriend(const std::string &friendCharacterId);
	bool RequestGetFriends();

	// --- Server: notices to the owning client, where they raise the entity's events.
	bool RequestReceivePartyInvitation(ObjectId objectId);
	bool RequestReceiveGuildInvitation(ObjectId objectId);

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
