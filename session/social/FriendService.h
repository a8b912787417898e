#pragma once

#include <string>
#include <vector>

#include "character/social/SocialGroupData.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class BasePlayerCharacterEntity;

// Friend lists and the search for characters by name. The operations here need no database: they search the players
// on this server, and answer all that concerns friends with ServiceNotAvailable. A server with a database overrides
// them.
class FriendService
{
public:
	using Player = BasePlayerCharacterEntity;

	explicit FriendService(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~FriendService() = default;

	// Client. The groups outlive sessions, so UI may keep references to them.
	SocialGroupData clientFoundCharacters{1}, clientFriends{1};

	void Clear();

	// --- Server.
	virtual void FindCharacters(Player &player, const std::string &characterName); // exact and case-sensitive
	virtual void AddFriend(Player &player, const std::string &friendCharacterId);
	virtual void RemoveFriend(Player &player, const std::string &friendCharacterId);
	virtual void GetFriends(Player &player);
	// Each list replaces the client's previous one.
	void SendUpdateFoundCharactersToClient(ConnectionId connection, std::vector<SocialCharacterData> members);
	void SendUpdateFriendsToClient(ConnectionId connection, std::vector<SocialCharacterData> members);

	// --- Client.
	virtual void HandleUpdateFoundCharactersAtClient(ConnectionId sender, NetReader &message);
	virtual void HandleUpdateFriendsAtClient(ConnectionId sender, NetReader &message);

protected:
	BaseGameNetworkManager &manager;
};

}
