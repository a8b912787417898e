/*
 * Runs the parties of the server and keeps a client's copy of its own. An operation first asks its
 * rule, which sends any refusal itself; then the table is changed, the members on this server are
 * told, and a hook reports the change. Changes of the party pass through ApplyChange, those of its
 * membership through the inherited AddMember and RemoveMember, which call back into AttachMember
 * and DetachMember. On a client, the two handlers apply incoming messages to clientParty and raise
 * onClientUpdateParty.
 */
#include "session/social/PartyService.h"

#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/MsgTypes.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

namespace
{

using PartyUpdate = UpdatePartyMessage::UpdateType;

UpdatePartyMessage CreationOf(const PartyData &party)
{
	return {PartyUpdate::Create, party.id, party.shareExp, party.shareItem, party.leaderId};
}

}

PartyService::PartyService(BaseGameNetworkManager &owner) : SocialGroupService(owner, MsgTypes::UpdatePartyMember) {}

PartyData *PartyService::TryGetParty(std::int32_t id)
{
	// Ids of 0 and below mean "no party". The pointer stays valid until this entry is erased,
	// since std::map does not move its elements.
	const auto found = parties.find(id);
	return id <= 0 || found == parties.end() ? nullptr : &found->second;
}

void PartyService::Clear()
{
	parties.clear();
	clientParty.reset();
	nextPartyId = 1;
}

// --- Rules

PartyData *PartyService::JoinedParty(const Player &player)
{
	PartyData *party = TryGetParty(player.PartyId());
	return party ? party : Refuse(player, GameMessage::NotJoinedParty);
}

PartyData *PartyService::LedParty(const Player &player)
{
	PartyData *party = JoinedParty(player);
	// A null party was already refused by JoinedParty, so it is passed on without a second
	// message.
	return !party || party->IsLeader(player.Id()) ? party : Refuse(player, GameMessage::NotPartyLeader);
}

bool PartyService::CanJoin(const Player &player, const Player &inviter)
{
	const PartyData *own = TryGetParty(player.PartyId());
	// A player alone in their own party may still join another: with one member in party 7 the
	// answer is yes, with two it is no. The inviter test keeps such a player from joining through
	// their own invitation. A party id that is missing from the table also gives no.
	return player.PartyId() <= 0 || (own && own->CountMember() == 1 && &player != &inviter);
}

bool PartyService::CanCreateParty(Player &player)
{
	if (player.PartyId() <= 0)
		return manager.IsServer();
	Refuse(player, GameMessage::JoinedAnotherParty);
	return false;
}

PartyData *PartyService::CanChangePartyLeader(Player &player, const std::string &characterId)
{
	PartyData *party = LedParty(player);
	return !party || party->IsMember(characterId) ? party : Refuse(player, GameMessage::CharacterNotJoinedParty);
}

PartyData *PartyService::CanPartySetting(Player &player)
{
	return LedParty(player);
}

BasePlayerCharacterEntity *PartyService::CanSendPartyInvitation(Player &inviter, ObjectId objectId)
{
	const PartyData *party = JoinedParty(inviter);
	if (!party)
		return nullptr;
	if (!party->CanInvite(inviter.Id()))
		return Refuse(inviter, GameMessage::CannotSendPartyInvitation);
	Player *target = FindInvitee(inviter, objectId);
	return !target || CanJoin(*target, inviter) ? target : Refuse(inviter, GameMessage::CharacterJoinedAnotherParty);
}

PartyData *PartyService::CanAddPartyMember(Player &inviter, Player &accepter)
{
	if (!CanJoin(accepter, inviter))
		return Refuse(accepter, GameMessage::JoinedAnotherParty);
	PartyData *party = TryGetParty(inviter.PartyId());
	if (!party)
		return Refuse(accepter, GameMessage::CharacterNotJoinedParty);
	// With a limit of 5, a party of 4 takes one more and a party of 5 refuses.
	if (party->CountMember() >= party->MaxMember())
		return Refuse(accepter, GameMessage::PartyMemberReachedLimit);
	return party;
}

PartyData *PartyService::CanKickFromParty(Player &player, const std::string &characterId)
{
	PartyData *party = JoinedParty(player);
	if (!party)
		return nullptr;
	// The order picks the message: a leader who tries to kick themselves is told that the leader
	// cannot be kicked, so the self check further down concerns other members with the right to
	// kick.
	if (party->IsLeader(characterId))
		return Refuse(player, GameMessage::CannotKickPartyLeader);
	if (!party->CanKick(player.Id()))
		return Refuse(player, GameMessage::CannotKickPartyMember);
	if (characterId == player.Id())
		return Refuse(player, GameMessage::CannotKickYourSelfFromParty);
	if (!party->IsMember(characterId))
		return Refuse(player, GameMessage::CharacterNotJoinedParty);
	return party;
}

PartyData *PartyService::CanLeaveParty(Player &player)
{
	return JoinedParty(player);
}

// --- Operations

void PartyService::CreateParty(Player &player, bool shareExp, bool shareItem)
{
	// The number is taken before the rule is asked, so a refused creation leaves a gap in the ids.
	CreateParty(player, shareExp, shareItem, nextPartyId++);
}

PartyData *PartyService::CreateParty(Player &player, bool shareExp, bool shareItem, std::int32_t partyId)
{
	if (!CanCreateParty(player))
		return nullptr;
	// The party must be in the table before AttachMember runs, which looks it up by id and does
	// nothing if it is missing. An entry already stored under partyId is overwritten.
	PartyData &party = parties[partyId] = PartyData(partyId, shareExp, shareItem, player);
	AttachMember(player, partyId);
	// ApplyChange ignores Create, and the table is already up to date, so the hook is called
	// without Commit.
	OnPartyChanged(party, CreationOf(party));
	ReportFounder(party);
	return &party;
}

void PartyService::ChangePartyLeader(Player &player, const std::string &characterId)
{
	if (const PartyData *party = CanChangePartyLeader(player, characterId))
		Commit(*party, {.type = PartyUpdate::ChangeLeader, .id = party->id, .characterId = characterId});
}

void PartyService::PartySetting(Player &player, bool shareExp, bool shareItem)
{
	if (const PartyData *party = CanPartySetting(player))
		Commit(*party, {.type = PartyUpdate::Setting, .id = party->id, .shareExp = shareExp, .shareItem = shareItem});
}

void PartyService::AddPartyMember(Player &inviter, Player &accepter)
{
	PartyData *party = CanAddPartyMember(inviter, accepter);
	if (!party)
		return;
	// Read before AddMember, which puts the new id into the player. On a move from party 3 to
	// party 5, party 3 is ended last; the client then gets a Terminate for 3 and ignores it,
	// because its copy is already party 5.
	const std::int32_t ownPartyId = accepter.PartyId();
	AddMember(*party, accepter);
	if (ownPartyId > 0)
		EndEmptyParty(ownPartyId);
}

void PartyService::KickFromParty(Player &player, const std::string &characterId)
{
	if (PartyData *party = CanKickFromParty(player, characterId))
		RemoveMember(*party, characterId);
}

void PartyService::LeaveParty(Player &player)
{
	PartyData *party = CanLeaveParty(player);
	// A leader who leaves ends the party for all its members; no successor is chosen.
	if (party && party->IsLeader(player.Id()))
		Commit(PartyData(*party), {.type = PartyUpdate::Terminate, .id = party->id}); // a copy outlives the table entry
	else if (party)
		RemoveMember(*party, player.Id());
}

// --- Changes

void PartyService::Commit(const PartyData &party, const UpdatePartyMessage &change)
{
	// Applied first, so the hook sees the new state when `party` is the table entry itself.
	ApplyChange(change);
	OnPartyChanged(party, change);
}

void PartyService::EndEmptyParty(std::int32_t id)
{
	ApplyChange({.type = PartyUpdate::Terminate, .id = id});
}

void PartyService::ApplyChange(const UpdatePartyMessage &change)
{
	PartyData *party = TryGetParty(change.id);
	if (!party || change.type == PartyUpdate::Create)
		return;
	if (change.type == PartyUpdate::Terminate)
	{
		// The members must be found before the erase, since their list goes with the party.
		for (Player *member : LocalMembers(*party))
			DetachMember(*member, change.id);
		parties.erase(change.id);
		return;
	}
	// The table is changed first because the senders below read the new values from it.
	change.ApplyTo(*party);
	if (change.type == PartyUpdate::ChangeLeader)
		SendChangePartyLeaderToClients(*party);
	else if (change.type == PartyUpdate::Setting)
		SendPartySettingToClients(*party);
}

void PartyService::AttachMember(Player &member, std::int32_t groupId)
{
	const PartyData *party = TryGetParty(groupId);
	if (!party)
		return;
	member.SetPartyId(groupId);
	// Create has to go first: without it the client has no copy of this party to which the members
	// could be added.
	SendCreatePartyToClient(member.GetConnectionId(), *party);
	SendAddPartyMembersToClient(member.GetConnectionId(), *party);
}

void PartyService::DetachMember(Player &member, std::int32_t groupId)
{
	if (member.PartyId() == groupId) // a relayed removal may be older than the player's present party
		member.Social().ClearParty();
	SendPartyTerminateToClient(member.GetConnectionId(), groupId);
}

// --- Client

void PartyService::HandleUpdatePartyMemberAtClient(ConnectionId, NetReader &message)
{
	const auto change = message.Read<UpdateSocialMemberMessage>();
	if (message.HasFailed())
		return;
	ApplyMemberChangeAtClient(ClientParty(), change);
	manager.onClientUpdateParty(ClientParty());
}

void PartyService::HandleUpdatePartyAtClient(ConnectionId, NetReader &message)
{
	const auto change = message.Read<UpdatePartyMessage>();
	if (message.HasFailed())
		return;
	// Create replaces whatever copy the client held, members included. The other types count only
	// if they name the party of that copy.
	if (change.type == PartyUpdate::Create)
		clientParty.emplace(change.id, change.shareExp, change.shareItem, change.characterId);
	else if (clientParty && clientParty->id == change.id)
	{
		change.ApplyTo(*clientParty);
		if (change.type == PartyUpdate::Terminate)
			clientParty.reset();
	}
	// Raised for each message that could be read, even one that changed nothing. A null party
	// tells the listener that there is none now.
	manager.onClientUpdateParty(ClientParty());
}

}
