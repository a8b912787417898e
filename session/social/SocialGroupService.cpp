/*
 * Holds what the social groups have in common: membership changes, member messages and the search
 * for members on this server. AddMember and RemoveMember build a change; ApplyMemberChange stores
 * it, attaches or detaches the player and informs the others; OnMemberChanged then reports it. A
 * derived class supplies its table through TryGetGroup and the work per player through
 * AttachMember and DetachMember. No rules are checked on this path, so callers must do that first.
 */
#include "session/social/SocialGroupService.h"

#include "character/social/SocialGroupData.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/GameNetworkTransportExtensions.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/OnlineStatus.h"
#include "world/dealing/PlayerDealing.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

using MemberUpdate = UpdateSocialMemberMessage::UpdateType;

}

void SocialGroupService::ApplyMemberChange(const UpdateSocialMemberMessage &change)
{
	SocialGroupData *group = TryGetGroup(change.id);
	// The stored group is changed before the type is looked at, so an Update takes effect and ends
	// here without a message. The code below dereferences `group` and relies on a false result for
	// a group that was not found.
	if (!UpdateSocialGroupMember(group, change) ||
		(change.type != MemberUpdate::Add && change.type != MemberUpdate::Remove))
		return;
	// Null if the character is not on this server; the members who are here are still told below.
	// On Add the group is changed already, so the list that AttachMember sends includes the new
	// member.
	Player *member = manager.PlayerCharacters().TryGetPlayerCharacterById(change.data.id);
	if (member && change.type == MemberUpdate::Add)
		AttachMember(*member, change.id);
	else if (member)
		DetachMember(*member, change.id);
	if (change.type == MemberUpdate::Add)
		SendAddMemberToClients(*group, change.data);
	else
		SendRemoveMemberToClients(*group, change.data.id);
}

void SocialGroupService::ApplyMemberChangeAtClient(SocialGroupData *group,
												   const UpdateSocialMemberMessage &change) const
{
	UpdateSocialGroupMember(group, change);
	// A host would renew the very stamp that this was read from.
	if (change.isOnline && !manager.IsServer())
		manager.Online().NotifyOnlineCharacter(change.data.id);
}

void SocialGroupService::SendAddMemberToClient(ConnectionId connection, std::int32_t id,
											   const SocialCharacterData &member)
{
	GameNetworkTransportExtensions::SendAddSocialMember(manager, connection, memberMessageId, id, member.id,
														member.characterName, member.dataId, member.level);
}

void SocialGroupService::SendAddMembersToClient(ConnectionId connection, const SocialGroupData &group)
{
	for (const SocialCharacterData &member : group.GetMembers())
		SendAddMemberToClient(connection, group.id, member);
}

void SocialGroupService::SendAddMemberToClients(const SocialGroupData &group, const SocialCharacterData &member)
{
	for (const ConnectionId connection : Connections(group, member.id))
		SendAddMemberToClient(connection, group.id, member);
}

void SocialGroupService::SendRemoveMemberToClient(ConnectionId connection, std::int32_t id,
												  const std::string &characterId)
{
	GameNetworkTransportExtensions::SendRemoveSocialMember(manager, connection, memberMessageId, id, characterId);
}

void SocialGroupService::SendRemoveMemberToClients(const SocialGroupData &group, const std::string &characterId)
{
	for (const ConnectionId connection : Connections(group, characterId))
		SendRemoveMemberToClient(connection, group.id, characterId);
}

void SocialGroupService::SendUpdateMemberToClient(ConnectionId connection, std::int32_t id, bool isOnline,
												  const SocialCharacterData &member)
{
	GameNetworkTransportExtensions::SendUpdateSocialMember(manager, connection, memberMessageId, id, isOnline, member);
}

void SocialGroupService::SendUpdateMembersToClients(const SocialGroupData &group,
													std::span<const ConnectionId> recipients)
{
	Endpoint *server = manager.Server();
	if (!server)
		return;
	// Each member is serialized once into a shared buffer, and `ends` marks where each message
	// stops. For messages of 40, 35 and 42 bytes it holds 40, 75 and 117, so the second is cut out
	// as 35 bytes from offset 40. The pieces are sent one by one, each as a message of its own.
	NetWriter messages;
	std::vector<std::size_t> ends;
	ends.reserve(group.GetMembers().size());
	UpdateSocialMemberMessage update{.type = MemberUpdate::Update, .id = group.id};
	for (const SocialCharacterData &member : group.GetMembers())
	{
		update.isOnline = manager.Online().IsCharacterOnline(member.id);
		update.data = member;
		update.Serialize(messages);
		ends.push_back(messages.Size());
	}
	for (const ConnectionId connection : recipients)
		for (std::size_t begin = 0; const std::size_t end : ends)
		{
			server->SendBytes(connection, memberMessageId, std::span(messages.Bytes()).subspan(begin, end - begin));
			begin = end;
		}
}

void SocialGroupService::AddMember(SocialGroupData &group, Player &player)
{
	const UpdateSocialMemberMessage change{
		.type = MemberUpdate::Add, .id = group.id, .data = SocialGroupData::CreateMemberData(player)};
	ApplyMemberChange(change);
	OnMemberChanged(group, change);
}

void SocialGroupService::RemoveMember(SocialGroupData &group, const std::string &characterId)
{
	// Only the id is filled in, which is all that SendRemoveMemberToClients uses.
	const UpdateSocialMemberMessage change{.type = MemberUpdate::Remove, .id = group.id, .data = {.id = characterId}};
	ApplyMemberChange(change);
	OnMemberChanged(group, change);
}

void SocialGroupService::ReportFounder(const SocialGroupData &group)
{
	// The founder has been in the group since it was built, so there is nothing to apply and only
	// the hook is called.
	OnMemberChanged(group, {.type = MemberUpdate::Add, .id = group.id, .data = group.GetLeader()});
}

std::nullptr_t SocialGroupService::Refuse(const Player &player, GameMessage reason) const
{
	// The nullptr_t result converts to any pointer type, so a rule can send its refusal and return
	// null in one expression.
	manager.SendServerGameMessage(player.GetConnectionId(), reason);
	return nullptr;
}

BasePlayerCharacterEntity *SocialGroupService::FindInvitee(const Player &inviter, ObjectId objectId) const
{
	Player *target = manager.Find<Player>(objectId);
	if (!target)
		return Refuse(inviter, GameMessage::NotFoundCharacter);
	// The reason from CheckTurn is passed to the inviter unchanged; anything but None stops the
	// invitation.
	if (const GameMessage refusal = target->Dealing().CheckTurn(inviter); refusal != GameMessage::None)
		return Refuse(inviter, refusal);
	return target;
}

std::vector<BasePlayerCharacterEntity *> SocialGroupService::LocalMembers(const SocialGroupData &group) const
{
	std::vector<Player *> players;
	// Members without a player entity on this server are left out, so broadcasts built on this
	// list do not reach them.
	for (const SocialCharacterData &member : group.GetMembers())
		if (Player *player = manager.PlayerCharacters().TryGetPlayerCharacterById(member.id))
			players.push_back(player);
	return players;
}

std::vector<ConnectionId> SocialGroupService::Connections(const SocialGroupData &group,
														  const std::string &exceptId) const
{
	// Compared by character id, so that a caller can leave out the member whom a change is about.
	std::vector<ConnectionId> connections;
	for (const Player *member : LocalMembers(group))
		if (member->Id() != exceptId)
			connections.push_back(member->GetConnectionId());
	return connections;
}

}
