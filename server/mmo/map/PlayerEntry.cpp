#include "server/mmo/map/PlayerEntry.h"

#include <utility>

#include "character/records/PlayerCharacterDataExtension.h"
#include "core/game/GameInstance.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "server/database/jobs/DatabaseJobs.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "session/manager/PlayerRegistry.h"
#include "session/manager/WorldSpawner.h"
#include "session/social/GuildService.h"
#include "session/social/PartyService.h"
#include "session/storage/StorageService.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

namespace
{

constexpr double accountPollInterval = 0.1; // seconds
constexpr double removeRelayTimeout = 3.0;  // seconds; a server that has died sends none
constexpr double entryRetryDelay = 0.5;     // seconds after a failed read
constexpr double handOverTimeout = 30.0;    // seconds that a client may stay after its character has left

BasePlayerCharacterEntity *FindPlayerTemplate(const PlayerCharacterData &character)
{
	return dynamic_cast<BasePlayerCharacterEntity *>(
		GameInstance::CharacterEntities().Find(static_cast<std::uint32_t>(character.entityId)).Get());
}

}

const Component &PlayerEntry::RoutineOwner() const
{
	return manager;
}

Routine PlayerEntry::Introduce(ConnectionId connection, std::string userId, std::string accessToken)
{
	if (!introductions.try_emplace(connection).second)
		co_return;
	if (!co_await ValidateAccessTokenJob(manager.Database(), userId, accessToken))
		co_return;
	std::erase_if(introductions, [&](const auto &entry) { return entry.second == userId; });
	if (manager.Server()->IsConnected(connection))
		introductions[connection] = userId;
}

bool PlayerEntry::IsIntroduced(ConnectionId connection) const
{
	const auto introduction = introductions.find(connection);
	return introduction != introductions.end() && !introduction->second.empty();
}

void PlayerEntry::SetPlayerReady(const PendingSpawnPlayerCharacter &request)
{
	NetworkPlayer *client = manager.FindPlayer(request.connectionId);
	if (!client || !IsConnected(request))
		return;
	// It counts as ready only with its character, so that it sees nothing before, and cannot wait for ever.
	client->readyDeadline = manager.App().clock.UnscaledTime() + manager.readyTimeout;
	if (!manager.Spawner().IsReadyToInstantiatePlayers())
	{
		LogError("Not ready to spawn player: {}", request.userId);
		pendingSpawnPlayerCharacters.push_back(request);
	}
	else if (manager.PlayerCharacters().TryGetPlayerCharacter(request.connectionId))
	{
		LogError("User trying to hack: {}", request.userId);
		manager.Disconnect(request.connectionId);
	}
	else
		SetPlayerReadyRoutine(request);
}

Routine PlayerEntry::OnAccountReturned(std::string userId, std::function<void()> sendOn)
{
	const auto holder = accountHolders.extract(userId);
	if (!holder || !sendOn)
		co_return;
	sendOn();
	const ConnectionId connection = holder.mapped();
	co_await RealSeconds{handOverTimeout};
	manager.Disconnect(connection);
}

void PlayerEntry::Update()
{
	std::erase_if(pendingSpawnPlayerCharacters, [this](const auto &request) { return !IsConnected(request); });
	if (manager.Spawner().IsReadyToInstantiatePlayers())
		for (const PendingSpawnPlayerCharacter &request : std::exchange(pendingSpawnPlayerCharacters, {}))
			SetPlayerReady(request);
}

void PlayerEntry::Stop()
{
	pendingSpawnPlayerCharacters.clear();
	for (const auto &[userId, connection] : std::exchange(accountHolders, {}))
		UnlockJob(manager.Database(), AccountLock(userId)).Start();
}

Routine PlayerEntry::SetPlayerReadyRoutine(PendingSpawnPlayerCharacter request)
{
	const std::optional<TakenAccount> account = co_await TakeAccount(request);
	if (!account)
	{
		manager.Disconnect(request.connectionId);
		co_return;
	}
	if (account->character)
		EnsureKnownMap(*account->character);
	if (CanEnter(request, *account))
	{
		co_await WaitForRemoveRelay(request.selectCharacterId);
		while (IsConnected(request) && !co_await manager.LoadGroups(account->character->id, account->character->partyId,
																	account->character->guildId))
			co_await RealSeconds{entryRetryDelay};
		if (IsConnected(request))
		{
			Spawn(request, *account);
			co_return;
		}
	}
	manager.Disconnect(request.connectionId);
	ReleaseAccount(request.userId);
}

Task<std::optional<TakenAccount>> PlayerEntry::TakeAccount(PendingSpawnPlayerCharacter request)
{
	const double deadline = manager.App().clock.UnscaledTime() + AccountTimeout;
	while (IsConnected(request))
	{
		const TakeAccountJob job(manager.Database(), request.userId, request.accessToken, request.selectCharacterId);
		const TakenAccount account = co_await job;
		const auto holder = accountHolders.find(request.userId);
		if (account.isLocked)
		{
			// The save that has returned the lock to this server finishes in this frame.
			while (accountHolders.contains(request.userId))
				co_await NextFrame{};
			accountHolders[request.userId] = request.connectionId;
			co_return account;
		}
		if (job.IsError())
			co_await RealSeconds{entryRetryDelay};
		else if (!account.isTokenValid) // without it, nobody may close the account's connection
		{
			LogError("Invalid access token for user: {}", request.userId);
			break;
		}
		else if (manager.App().clock.UnscaledTime() > deadline)
		{
			LogError("[PlayerEntry] The account {} is in use elsewhere: the player is refused", request.userId);
			manager.Kick(request.connectionId, "UI_ERROR_ALREADY_LOGGED_IN");
			break;
		}
		else if (holder == accountHolders.end())
			co_await RealSeconds{accountPollInterval};
		else if (holder->second > request.connectionId) // the newer connection wins
			break;
		else
		{
			manager.Disconnect(holder->second);
			co_await NextFrame{};
		}
	}
	co_return std::nullopt;
}

Routine PlayerEntry::ReleaseAccount(std::string userId)
{
	co_await UnlockJob(manager.Database(), AccountLock(userId));
	accountHolders.erase(userId);
}

// The chat server relays the old server's Remove after all lines that the player has read there. Entering before it
// has arrived, they would get those lines again.
Task<> PlayerEntry::WaitForRemoveRelay(std::string characterId)
{
	const double deadline = manager.App().clock.UnscaledTime() + removeRelayTimeout;
	while (manager.IsChatConnected() && manager.usersById.contains(characterId) &&
		   manager.App().clock.UnscaledTime() < deadline)
		co_await NextFrame{};
}

bool PlayerEntry::CanEnter(const PendingSpawnPlayerCharacter &request, const TakenAccount &account) const
{
	const PlayerCharacterData *character = account.character.get();
	if (!character)
		LogError("Cannot find select character: {} for user: {}", request.selectCharacterId, request.userId);
	else if (!FindPlayerTemplate(*character))
		LogError("Cannot find player character with entity Id: {}", character->entityId);
	else if (!GameInstance::PlayerCharacters().Contains(character->dataId))
		LogError("[PlayerEntry] Cannot find character class with data Id: {}", character->dataId);
	else if (manager.IsInstanceMap() && account.instanceId != manager.mapInstanceId)
		LogError("[PlayerEntry] Character {} was not sent to this instance: it is refused", character->id);
	else if (!manager.IsInstanceMap() && character->currentMapName != manager.AppExtra())
		LogError("[PlayerEntry] Character {} is on the map {}: it is refused", character->id,
				 character->currentMapName);
	else
		return true;
	return false;
}

void PlayerEntry::Spawn(const PendingSpawnPlayerCharacter &request, const TakenAccount &account)
{
	PlayerCharacterData &record = *account.character;
	const MapLocation storedLocation{record.currentMapName, record.currentPosition};
	if (const BaseMapInfo *map = MapNetworkManager::CurrentMapInfo(); map && manager.IsInstanceMap())
		record.currentPosition = map->StartPosition();
	record.currentPosition = manager.FindEntry(record);
	record.userGold = account.gold;
	record.userCash = account.cash;
	auto stored = std::make_shared<PlayerCharacterData>(record);
	ValidateCharacterData(record); // saved with this or an older version of the game data

	auto &player =
		*Instantiate(FindPlayerTemplate(record)->Self(), record.currentPosition).Get<BasePlayerCharacterEntity>();
	CloneTo(record, player);
	player.userId = request.userId;
	player.userLevel = account.userLevel;
	manager.FindPlayer(request.connectionId)->isReady = true;
	manager.Spawn(player.Self(), request.connectionId);
	if (manager.IsInstanceMap())
		manager.instanceMapCurrentLocations[player.GetObjectId()] = storedLocation;
	manager.Storages().storageItems[{StorageType::Player, request.userId}].Assign(account.storage);
	manager.Saves().AddCharacter(player, std::move(stored));

	manager.ResumeCharacter(player, record.mountDataId);

	// The character may have been removed from a group since its row was read.
	const auto idIfMember = [&](const SocialGroupData *group)
	{ return group && group->IsMember(player.Id()) ? group->id : 0; };
	player.SetPartyId(0);
	player.SetGuildId(0);
	player.SetGuildRole(0);
	manager.PlayerCharacters().RegisterPlayerCharacter(player);
	manager.Parties().AttachMember(player, idIfMember(manager.Parties().TryGetParty(record.partyId)));
	manager.Guilds().AttachMember(player, idIfMember(manager.Guilds().TryGetGuild(record.guildId)));
}

bool PlayerEntry::IsConnected(const PendingSpawnPlayerCharacter &request) const
{
	return manager.Server() && manager.Server()->IsConnected(request.connectionId);
}

}
