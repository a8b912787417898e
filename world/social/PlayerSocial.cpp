/*
 * Receives a player's party, guild and friend requests on the server and hands them to the
 * session's services, with this player as the one who acts. Invitations take a longer path across
 * two players: the sender's handler links both through PlayerDealing, notes the group on the
 * target's component and notifies the target's client. The target's answer then arrives at the
 * target's own component, which ends the link and, on acceptance, has the service add the player
 * to the inviter's group.
 */
#include "world/social/PlayerSocial.h"

#include "engine/core/object/Describe.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/social/FriendService.h"
#include "session/social/GuildService.h"
#include "session/social/PartyService.h"
#include "world/dealing/PlayerDealing.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

// Needs an existing session, since the pointer is used untested. Only the handlers that run on the
// server call it.
BaseGameNetworkManager &SocialSession()
{
	return *BaseGameNetworkManager::Singleton();
}

}

void PlayerSocial::Describe(ClassInfo<PlayerSocial> &c)
{
	c.Base<Component>();
}

std::string PlayerSocial::GuildName() const
{
	return Player().TitleB();
}

void PlayerSocial::SetGuildName(const std::string &name)
{
	// The guild name has no field of its own: it is stored as the entity's title B, which
	// GuildName reads back.
	Player().SetTitleB(name);
}

void PlayerSocial::ClearParty()
{
	Player().SetPartyId(0);
}

void PlayerSocial::ClearGuild()
{
	// The id, name, role and shared experience describe one membership and are reset together, so
	// that nothing of the old guild remains on the character. PlayerStorage treats a GuildId of 0
	// as having no guild.
	Player().SetGuildId(0);
	SetGuildName({});
	Player().SetGuildRole(0);
	Player().SetSharedGuildExp(0);
}

// --- Owning client

void PlayerSocial::NetFuncReceivePartyInvitation(ObjectId objectId)
{
	// If this client cannot find the inviter's entity, no dialog appears.
	if (BasePlayerCharacterEntity *other = FindPlayer(objectId))
		Player().onShowPartyInvitationDialog(*other);
}

void PlayerSocial::NetFuncReceiveGuildInvitation(ObjectId objectId)
{
	if (BasePlayerCharacterEntity *other = FindPlayer(objectId))
		Player().onShowGuildInvitationDialog(*other);
}

// --- Server

void PlayerSocial::NetFuncCreateParty(bool shareExp, bool shareItem)
{
	// Like most handlers below, this only adds the player to the client's arguments. The rules on
	// who may do what belong to the service, so a check added there covers every caller.
	SocialSession().Parties().CreateParty(Player(), shareExp, shareItem);
}

void PlayerSocial::NetFuncChangePartyLeader(const std::string &characterId)
{
	SocialSession().Parties().ChangePartyLeader(Player(), characterId);
}

void PlayerSocial::NetFuncPartySetting(bool shareExp, bool shareItem)
{
	SocialSession().Parties().PartySetting(Player(), shareExp, shareItem);
}

void PlayerSocial::NetFuncSendPartyInvitation(ObjectId objectId)
{
	// Turns the client's object id into a player, or null if the invitation is refused.
	BasePlayerCharacterEntity *target = SocialSession().Parties().CanSendPartyInvitation(Player(), objectId);
	if (!target)
		return;
	// The link and the group id must be in place before the target is notified, because the answer
	// relies on both: TakeInvitation finds the inviter through the link and compares the group.
	Player().Dealing().Ask(*target, PartnerRequest::PartyInvitation);
	// Written to the target's component, not this one, since the target's own TakeInvitation reads
	// it.
	target->Social().invitingGroupId = Player().PartyId();
	target->Social().RequestReceivePartyInvitation(Player().GetObjectId());
}

void PlayerSocial::NetFuncAcceptPartyInvitation()
{
	// The inviter is passed first, as the member whose party grows, and this player second. Null
	// means that there was no such invitation or that it no longer holds.
	if (BasePlayerCharacterEntity *inviter = TakeInvitation(PartnerRequest::PartyInvitation))
		SocialSession().Parties().AddPartyMember(*inviter, Player());
}

void PlayerSocial::NetFuncDeclinePartyInvitation()
{
	DeclineInvitation(PartnerRequest::PartyInvitation, GameMessage::PartyInvitationDeclined);
}

void PlayerSocial::NetFuncKickFromParty(const std::string &characterId)
{
	SocialSession().Parties().KickFromParty(Player(), characterId);
}

void PlayerSocial::NetFuncLeaveParty()
{
	SocialSession().Parties().LeaveParty(Player());
}

void PlayerSocial::NetFuncCreateGuild(const std::string &guildName)
{
	SocialSession().Guilds().CreateGuild(Player(), guildName);
}

void PlayerSocial::NetFuncChangeGuildLeader(const std::string &characterId)
{
	SocialSession().Guilds().ChangeGuildLeader(Player(), characterId);
}

void PlayerSocial::NetFuncSetGuildMessage(const std::string &guildMessage)
{
	SocialSession().Guilds().SetGuildMessage(Player(), guildMessage);
}

void PlayerSocial::NetFuncSetGuildRole(std::uint8_t guildRole, const std::string &name, bool canInvite, bool canKick,
									   std::uint8_t shareExpPercentage)
{
	SocialSession().Guilds().SetGuildRole(Player(), guildRole, name, canInvite, canKick, shareExpPercentage);
}

void PlayerSocial::NetFuncSetGuildMemberRole(const std::string &characterId, std::uint8_t guildRole)
{
	SocialSession().Guilds().SetGuildMemberRole(Player(), characterId, guildRole);
}

void PlayerSocial::NetFuncSendGuildInvitation(ObjectId objectId)
{
	// Follows the same steps as a party invitation, with the guild id as the group to remember.
	BasePlayerCharacterEntity *target = SocialSession().Guilds().CanSendGuildInvitation(Player(), objectId);
	if (!target)
		return;
	Player().Dealing().Ask(*target, PartnerRequest::GuildInvitation);
	target->Social().invitingGroupId = Player().GuildId();
	target->Social().RequestReceiveGuildInvitation(Player().GetObjectId());
}

void PlayerSocial::NetFuncAcceptGuildInvitation()
{
	// TakeInvitation has already confirmed that the inviter is still in the guild they invited to.
	if (BasePlayerCharacterEntity *inviter = TakeInvitation(PartnerRequest::GuildInvitation))
		SocialSession().Guilds().AddGuildMember(*inviter, Player());
}

void PlayerSocial::NetFuncDeclineGuildInvitation()
{
	DeclineInvitation(PartnerRequest::GuildInvitation, GameMessage::GuildInvitationDeclined);
}

void PlayerSocial::NetFuncKickFromGuild(const std::string &characterId)
{
	SocialSession().Guilds().KickFromGuild(Player(), characterId);
}

void PlayerSocial::NetFuncLeaveGuild()
{
	SocialSession().Guilds().LeaveGuild(Player());
}

void PlayerSocial::NetFuncFindCharacters(const std::string &characterName)
{
	SocialSession().Friends().FindCharacters(Player(), characterName);
}

void PlayerSocial::NetFuncAddFriend(const std::string &friendCharacterId)
{
	SocialSession().Friends().AddFriend(Player(), friendCharacterId);
}

void PlayerSocial::NetFuncRemoveFriend(const std::string &friendCharacterId)
{
	SocialSession().Friends().RemoveFriend(Player(), friendCharacterId);
}

void PlayerSocial::NetFuncGetFriends()
{
	SocialSession().Friends().GetFriends(Player());
}

BasePlayerCharacterEntity *PlayerSocial::TakeInvitation(PartnerRequest kind)
{
	// Null if no invitation of this kind is pending, for instance when the client accepts twice.
	// Nothing is changed or sent then.
	BasePlayerCharacterEntity *inviter = Player().Dealing().Asker(kind);
	if (!inviter)
		return nullptr;
	// The inviter is fetched before the link is ended, since Asker depends on it. The invitation
	// is used up even if the group check below fails, so the player needs a new one.
	Player().Dealing().AcceptRequest(*inviter);
	Player().Dealing().Unlink(kind);
	const bool isParty = kind == PartnerRequest::PartyInvitation;
	// The inviter may have moved on to a group in which they have no right to invite.
	if ((isParty ? inviter->PartyId() : inviter->GuildId()) != invitingGroupId)
		Player().SendGameMessage(isParty ? GameMessage::CharacterNotJoinedParty : GameMessage::CharacterNotJoinedGuild);
	else
		return inviter;
	return nullptr;
}

void PlayerSocial::DeclineInvitation(PartnerRequest kind, GameMessage notice)
{
	// The refusal comes before Unlink, while the link can still tell who is to receive the notice.
	Player().Dealing().DeclineRequest(kind, notice);
	Player().Dealing().Unlink(kind);
}
}
