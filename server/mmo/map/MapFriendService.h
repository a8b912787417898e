#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/async/Routine.h"
#include "session/social/FriendService.h"

namespace Talvaro::MMO
{

class MapNetworkManager;

// A map server's friend lists and character search, both answered from the database. A read that fails is reported as
// ServiceNotAvailable, and the client keeps the list that it has. So is a request of a player who has too many under
// way: entries and warps wait for the jobs that were queued before them.
class MapFriendService : public FriendService
{
public:
	explicit MapFriendService(MapNetworkManager &owner);

	const Component &RoutineOwner() const;

	// Finds up to 20 characters whose name contains the text, online or not. A player has one search at a time; of the
	// texts that they send meanwhile, only the last is searched for.
	void FindCharacters(Player &player, const std::string &characterName) override;
	// Both answer with the whole list. Friendship is one-way.
	void AddFriend(Player &player, const std::string &friendCharacterId) override;
	void RemoveFriend(Player &player, const std::string &friendCharacterId) override;
	void GetFriends(Player &player) override;

private:
	struct Request
	{
		Ref<Player> player;
		Routine routine;
	};

	struct Search
	{
		Ref<Player> player;
		Routine routine;
		std::shared_ptr<std::optional<std::string>> next;
	};

	bool Admit(Player &player);
	Routine FindCharactersRoutine(Ref<Player> player, std::shared_ptr<std::optional<std::string>> next);
	Routine AddFriendRoutine(Ref<Player> player, std::string friendCharacterId);
	Routine RemoveFriendRoutine(Ref<Player> player, std::string friendCharacterId);
	Routine GetFriendsRoutine(Ref<Player> player);

	MapNetworkManager &map;
	// Under way, or finished since the last one came.
	std::vector<Request> requests;
	std::vector<Search> searches;
};

}
