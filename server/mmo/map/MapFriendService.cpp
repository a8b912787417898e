/*
 * Runs friend requests and searches as coroutines that await a database job and then answer the
 * player, if they are still there. Requests pass through Admit, which limits how many a player has
 * under way, while searches are merged into one routine per player. Adding and removing end by
 * starting a new read of the list, which gives the client its answer.
 */
#include "server/mmo/map/MapFriendService.h"

#include <algorithm>

#include "server/database/jobs/DatabaseJobs.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

namespace
{

constexpr int maxFriendRequestsPerPlayer = 32; // under way

}

MapFriendService::MapFriendService(MapNetworkManager &owner) : FriendService(owner), map(owner) {}

const Component &MapFriendService::RoutineOwner() const
{
	return map;
}

void MapFriendService::FindCharacters(Player &player, const std::string &characterName)
{
	// Finished searches must go first: a text put into the slot of a finished routine would never
	// be read.
	std::erase_if(searches, [](const Search &search) { return search.routine.IsDone(); });
	if (const auto running = std::ranges::find(searches, Ref<Player>(&player), &Search::player);
		running != searches.end())
		*running->next = characterName;
	else
	{
		// The slot is shared with the routine. If "ann" is being searched for when "anna" and then
		// "annab" arrive, the second overwrites the first and the routine goes on with "annab".
		const auto next = std::make_shared<std::optional<std::string>>(characterName);
		searches.push_back({&player, FindCharactersRoutine(&player, next), next});
	}
}

void MapFriendService::AddFriend(Player &player, const std::string &friendCharacterId)
{
	if (Admit(player))
		requests.push_back({&player, AddFriendRoutine(&player, friendCharacterId)});
}

void MapFriendService::RemoveFriend(Player &player, const std::string &friendCharacterId)
{
	if (Admit(player))
		requests.push_back({&player, RemoveFriendRoutine(&player, friendCharacterId)});
}

void MapFriendService::GetFriends(Player &player)
{
	if (Admit(player))
		requests.push_back({&player, GetFriendsRoutine(&player)});
}

bool MapFriendService::Admit(Player &player)
{
	// Only requests still running count: with 31 of them another is let in, with 32 it is refused.
	std::erase_if(requests, [](const Request &request) { return request.routine.IsDone(); });
	if (std::ranges::count(requests, Ref<Player>(&player), &Request::player) < maxFriendRequestsPerPlayer)
		return true;
	player.SendGameMessage(GameMessage::ServiceNotAvailable);
	return false;
}

Routine MapFriendService::FindCharactersRoutine(Ref<Player> player, std::shared_ptr<std::optional<std::string>> next)
{
	while (player && *next)
	{
		// Empties the slot before the wait, so the loop ends unless a new text has come in
		// meanwhile.
		const std::string characterName = *std::exchange(*next, std::nullopt);
		auto found = co_await FindCharactersJob(map.Database(), characterName);
		if (player && found)
			SendUpdateFoundCharactersToClient(player->GetConnectionId(), std::move(*found));
		else if (player)
			player->SendGameMessage(GameMessage::ServiceNotAvailable);
	}
}

Routine MapFriendService::AddFriendRoutine(Ref<Player> player, std::string friendCharacterId)
{
	const CreateFriendJob job(map.Database(), player->Id(), friendCharacterId);
	const bool hasRoom = co_await job;
	if (player && !hasRoom && !job.IsError())
		player->SendGameMessage(GameMessage::FriendsReachedLimit);
	// Bypasses Admit, so that an admitted change gets its answer even if the player is at the
	// limit by now.
	if (player)
		requests.push_back({player, GetFriendsRoutine(player)});
}

Routine MapFriendService::RemoveFriendRoutine(Ref<Player> player, std::string friendCharacterId)
{
	// The outcome isn't looked at, as the list read next shows what is stored.
	co_await DeleteFriendJob(map.Database(), player->Id(), friendCharacterId);
	if (player)
		requests.push_back({player, GetFriendsRoutine(player)});
}

Routine MapFriendService::GetFriendsRoutine(Ref<Player> player)
{
	auto friends = co_await ReadFriendsJob(map.Database(), player->Id());
	if (player && friends)
		SendUpdateFriendsToClient(player->GetConnectionId(), std::move(*friends));
	else if (player)
		player->SendGameMessage(GameMessage::ServiceNotAvailable);
}

}
