#pragma once

#include <string>

#include "character/social/SocialGroupData.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class BasePlayerCharacterEntity;

// Friend lists and the search for characters by name.
// TODO: the operations and the messages to clients are not implemented yet.
class FriendService
{
public:
	using Player = BasePlayerCharacterEntity;

	explicit FriendService(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~FriendService() = default;

	// Client. The groups outlive sessions, so UI may keep references to them.
	SocialGroupData clientFoundCharacters{1}, clientFriends{1};

	void Clear()
	{
		clientFoundCharacters.ClearMembers();
		clientFriends.ClearMembers();
	}

	// Server.
	virtual void FindCharacters(Player &player, const std::string &characterName) {}
	virtual void AddFriend(Player &player, const std::string &friendCharacterId) {}
	virtual void RemoveFriend(Player &player, const std::string &friendCharacterId) {}
	virtual void GetFriends(Player &player) {}

	virtual void HandleUpdateFoundCharactersAtClient(ConnectionId sender, NetReader &message) {}
	virtual void HandleUpdateFriendsAtClient(ConnectionId sender, NetReader &message) {}

protected:
	BaseGameNetworkManager &manager;
};

}
