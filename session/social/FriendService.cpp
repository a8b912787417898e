/*
 * Searches this server's players by name and carries whole member lists from server to client. The
 * server sends a complete list, and the client's handler puts it in place of the old one and then
 * raises the manager's event, so listeners hear of a list after it is stored. Requests about
 * friends get a refusal here; SendUpdateFriendsToClient serves overrides that have friends to
 * send.
 */
#include "session/social/FriendService.h"

#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/GameNetworkTransportExtensions.h"
#include "session/manager/MsgTypes.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/SocialMessages.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

bool ReplaceMembers(SocialGroupData &group, NetReader &message)
{
	// The message is read in full before the group is cleared, so a failed read leaves the old
	// list and, through the false result, raises no event.
	const auto list = message.Read<UpdateSocialMembersMessage>();
	if (message.HasFailed())
		return false;
	group.ClearMembers();
	for (const SocialCharacterData &member : list.members)
		group.AddMember(member);
	return true;
}

}

void FriendService::Clear()
{
	clientFoundCharacters.ClearMembers();
	clientFriends.ClearMembers();
}

void FriendService::FindCharacters(Player &player, const std::string &characterName)
{
	std::vector<SocialCharacterData> found;
	for (const Player *other : manager.PlayerCharacters().GetPlayerCharacters())
		if (other->CharacterName() == characterName && other->Id() != player.Id())
			found.push_back({other->Id(), other->CharacterName(), other->DataId(), other->Level()});
	// An empty result is sent too, which clears the previous finds on the client.
	SendUpdateFoundCharactersToClient(player.GetConnectionId(), std::move(found));
}

void FriendService::AddFriend(Player &player, const std::string &)
{
	player.SendGameMessage(GameMessage::ServiceNotAvailable);
}

void FriendService::RemoveFriend(Player &player, const std::string &)
{
	player.SendGameMessage(GameMessage::ServiceNotAvailable);
}

void FriendService::GetFriends(Player &player)
{
	player.SendGameMessage(GameMessage::ServiceNotAvailable);
}

void FriendService::SendUpdateFoundCharactersToClient(ConnectionId connection, std::vector<SocialCharacterData> members)
{
	GameNetworkTransportExtensions::SendSocialMembers(manager, connection, MsgTypes::UpdateFoundCharacters,
													  std::move(members));
}

void FriendService::SendUpdateFriendsToClient(ConnectionId connection, std::vector<SocialCharacterData> members)
{
	// The list is written first because its size is what gets charged. If the charge is refused,
	// nothing is sent and the client keeps its old list.
	NetWriter list;
	list.Value(UpdateSocialMembersMessage{.members = std::move(members)});
	// Otherwise a modified client could fill the server's line: a short request brings up to a thousand friends.
	if (manager.Server() && manager.Server()->Charge(connection, 0, list.Size()))
		manager.SendToClient(connection, MsgTypes::UpdateFriends, list);
}

void FriendService::HandleUpdateFoundCharactersAtClient(ConnectionId, NetReader &message)
{
	if (ReplaceMembers(clientFoundCharacters, message))
		manager.onClientUpdateFoundCharacters(clientFoundCharacters);
}

void FriendService::HandleUpdateFriendsAtClient(ConnectionId, NetReader &message)
{
	if (ReplaceMembers(clientFriends, message))
		manager.onClientUpdateFriends(clientFriends);
}

}
