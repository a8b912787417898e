/*
 * Sends party state to clients. Creation, leader, settings and termination go out under
 * MsgTypes::UpdateParty; the member senders delegate to SocialGroupService, which uses the message
 * id that the constructor gave it. The leader and setting broadcasts read their values from the
 * party, so they must run after the change, as they do in ApplyChange.
 */
#include "session/social/PartyService.h"

#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/GameNetworkTransportExtensions.h"
#include "session/manager/MsgTypes.h"

namespace Talvaro
{

void PartyService::SendCreatePartyToClient(ConnectionId connection, const PartyData &party)
{
	// The members are not part of this message; AttachMember sends them straight afterwards.
	GameNetworkTransportExtensions::SendCreateParty(manager, connection, MsgTypes::UpdateParty, party.id,
													party.shareExp, party.shareItem, party.leaderId);
}

void PartyService::SendChangePartyLeaderToClient(ConnectionId connection, std::int32_t id,
												 const std::string &characterId)
{
	GameNetworkTransportExtensions::SendChangePartyLeader(manager, connection, MsgTypes::UpdateParty, id, characterId);
}

void PartyService::SendChangePartyLeaderToClients(const PartyData &party)
{
	for (const ConnectionId connection : Connections(party))
		SendChangePartyLeaderToClient(connection, party.id, party.leaderId);
}

void PartyService::SendPartySettingToClient(ConnectionId connection, std::int32_t id, bool shareExp, bool shareItem)
{
	GameNetworkTransportExtensions::SendPartySetting(manager, connection, MsgTypes::UpdateParty, id, shareExp,
													 shareItem);
}

void PartyService::SendPartySettingToClients(const PartyData &party)
{
	for (const ConnectionId connection : Connections(party))
		SendPartySettingToClient(connection, party.id, party.shareExp, party.shareItem);
}

void PartyService::SendPartyTerminateToClient(ConnectionId connection, std::int32_t id)
{
	// DetachMember sends this to a member who was removed as well as when the whole party ends, so
	// to the client it means that it is no longer in party `id`.
	GameNetworkTransportExtensions::SendPartyTerminate(manager, connection, MsgTypes::UpdateParty, id);
}

void PartyService::SendAddPartyMemberToClient(ConnectionId connection, std::int32_t id,
											  const SocialCharacterData &member)
{
	SendAddMemberToClient(connection, id, member);
}

void PartyService::SendAddPartyMembersToClient(ConnectionId connection, const PartyData &party)
{
	SendAddMembersToClient(connection, party);
}

void PartyService::SendAddPartyMemberToClients(const PartyData &party, const SocialCharacterData &member)
{
	// The new member's own connection is skipped, as AttachMember sends it the full list.
	SendAddMemberToClients(party, member);
}

void PartyService::SendUpdatePartyMemberToClient(ConnectionId connection, std::int32_t id, bool isOnline,
												 const SocialCharacterData &member)
{
	SendUpdateMemberToClient(connection, id, isOnline, member);
}

void PartyService::SendUpdatePartyMembersToClient(ConnectionId connection, const PartyData &party)
{
	// A span of length 1 reuses the batch sender, which looks up the online state of each member
	// itself.
	SendUpdateMembersToClients(party, {&connection, 1});
}

void PartyService::SendRemovePartyMemberToClient(ConnectionId connection, std::int32_t id,
												 const std::string &characterId)
{
	SendRemoveMemberToClient(connection, id, characterId);
}

void PartyService::SendRemovePartyMemberToClients(const PartyData &party, const std::string &characterId)
{
	SendRemoveMemberToClients(party, characterId);
}

}
