#include "world/social/PlayerSocial.h"

#include "engine/core/object/Describe.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void PlayerSocial::Describe(ClassInfo<PlayerSocial> &c)
{
	c.Base<Component>();
}

bool PlayerSocial::RequestCreateParty(bool shareExp, bool shareItem)
{
	return Call(&PlayerSocial::NetFuncCreateParty, shareExp, shareItem);
}

bool PlayerSocial::RequestChangePartyLeader(const std::string &characterId)
{
	return Call(&PlayerSocial::NetFuncChangePartyLeader, characterId);
}

bool PlayerSocial::RequestPartySetting(bool shareExp, bool shareItem)
{
	return Call(&PlayerSocial::NetFuncPartySetting, shareExp, shareItem);
}

bool PlayerSocial::RequestSendPartyInvitation(ObjectId objectId)
{
	return Call(&PlayerSocial::NetFuncSendPartyInvitation, objectId);
}

bool PlayerSocial::RequestAcceptPartyInvitation()
{
	return Call(&PlayerSocial::NetFuncAcceptPartyInvitation);
}

bool PlayerSocial::RequestDeclinePartyInvitation()
{
	return Call(&PlayerSocial::NetFuncDeclinePartyInvitation);
}

bool PlayerSocial::RequestKickFromParty(const std::string &characterId)
{
	return Call(&PlayerSocial::NetFuncKickFromParty, characterId);
}

bool PlayerSocial::RequestLeaveParty()
{
	return Call(&PlayerSocial::NetFuncLeaveParty);
}

bool PlayerSocial::RequestCreateGuild(const std::string &guildName)
{
	return Call(&PlayerSocial::NetFuncCreateGuild, guildName);
}

bool PlayerSocial::RequestChangeGuildLeader(const std::string &characterId)
{
	return Call(&PlayerSocial::NetFuncChangeGuildLeader, characterId);
}

bool PlayerSocial::RequestSetGuildMessage(const std::string &guildMessage)
{
	return Call(&PlayerSocial::NetFuncSetGuildMessage, guildMessage);
}

bool PlayerSocial::RequestSetGuildRole(std::uint8_t guildRole, const std::string &name, bool canInvite, bool canKick,
									   std::uint8_t shareExpPercentage)
{
	return Call(&PlayerSocial::NetFuncSetGuildRole, guildRole, name, canInvite, canKick, shareExpPercentage);
}

bool PlayerSocial::RequestSetGuildMemberRole(const std::string &characterId, std::uint8_t guildRole)
{
	return Call(&PlayerSocial::NetFuncSetGuildMemberRole, characterId, guildRole);
}

bool PlayerSocial::RequestSendGuildInvitation(ObjectId objectId)
{
	return Call(&PlayerSocial::NetFuncSendGuildInvitation, objectId);
}

bool PlayerSocial::RequestAcceptGuildInvitation()
{
	return Call(&PlayerSocial::NetFuncAcceptGuildInvitation);
}

bool PlayerSocial::RequestDeclineGuildInvitation()
{
	return Call(&PlayerSocial::NetFuncDeclineGuildInvitation);
}

bool PlayerSocial::RequestKickFromGuild(const std::string &characterId)
{
	return Call(&PlayerSocial::NetFuncKickFromGuild, characterId);
}

bool PlayerSocial::RequestLeaveGuild()
{
	return Call(&PlayerSocial::NetFuncLeaveGuild);
}

bool PlayerSocial::RequestFindCharacters(const std::string &characterName)
{
	return Call(&PlayerSocial::NetFuncFindCharacters, characterName);
}

bool PlayerSocial::RequestAddFriend(const std::string &friendCharacterId)
{
	return Call(&PlayerSocial::NetFuncAddFriend, friendCharacterId);
}

bool PlayerSocial::RequestRemoveFriend(const std::string &friendCharacterId)
{
	return Call(&PlayerSocial::NetFuncRemoveFriend, friendCharacterId);
}

bool PlayerSocial::RequestGetFriends()
{
	return Call(&PlayerSocial::NetFuncGetFriends);
}

bool PlayerSocial::RequestReceivePartyInvitation(ObjectId objectId)
{
	return Call(&PlayerSocial::NetFuncReceivePartyInvitation, objectId);
}

bool PlayerSocial::RequestReceiveGuildInvitation(ObjectId objectId)
{
	return Call(&PlayerSocial::NetFuncReceiveGuildInvitation, objectId);
}

void PlayerSocial::NetFuncReceivePartyInvitation(ObjectId objectId)
{
	if (BasePlayerCharacterEntity *other = FindPlayer(objectId))
		Player().onShowPartyInvitationDialog(*other);
}

void PlayerSocial::NetFuncReceiveGuildInvitation(ObjectId objectId)
{
	if (BasePlayerCharacterEntity *other = FindPlayer(objectId))
		Player().onShowGuildInvitationDialog(*other);
}

}
