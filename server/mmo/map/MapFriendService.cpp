#include "server/mmo/map/MapFriendService.h"

#include "server/database/jobs/DatabaseJobs.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

MapFriendService::MapFriendService(MapNetworkManager &owner) : FriendService(owner), map(owner) {}

const Component &MapFriendService::RoutineOwner() const
{
	return map;
}

void MapFriendService::FindCharacters(Player &player, const std::string &characterName)
{
	FindCharactersRoutine(&player, characterName);
}

void MapFriendService::AddFriend(Player &player, const std::string &friendCharacterId)
{
	AddFriendRoutine(&player, friendCharacterId);
}

void MapFriendService::RemoveFriend(Player &player, const std::string &friendCharacterId)
{
	RemoveFriendRoutine(&player, friendCharacterId);
}

void MapFriendService::GetFriends(Player &player)
{
	GetFriendsRoutine(&player);
}

Routine MapFriendService::FindCharactersRoutine(Ref<Player> player, std::string characterName)
{
	auto found = co_await FindCharactersJob(map.Database(), characterName);
	if (player && found)
		SendUpdateFoundCharactersToClient(player->GetConnectionId(), std::move(*found));
	else if (player)
		player->SendGameMessage(GameMessage::ServiceNotAvailable);
}

Routine MapFriendService::AddFriendRoutine(Ref<Player> player, std::string friendCharacterId)
{
	co_await CreateFriendJob(map.Database(), player->Id(), friendCharacterId);
	if (player)
		GetFriends(*player);
}

Routine MapFriendService::RemoveFriendRoutine(Ref<Player> player, std::string friendCharacterId)
{
	co_await DeleteFriendJob(map.Database(), player->Id(), friendCharacterId);
	if (player)
		GetFriends(*player);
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
