#include "server/mmo/map/PlayerEntry.h"

#include <utility>

#include "character/inventory/Inventory.h"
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

struct PlayerEntry::StoredAccount
{
	bool isTokenValid;
	Shared<PlayerCharacterData> character;
	std::int32_t gold, cash;
	std::uint8_t userLevel;
	std::vector<Shared<CharacterItem>> storage;
};

const Component &PlayerEntry::RoutineOwner() const
{
	return manager;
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

Routine PlayerEntry::ReleaseAccount(std::string userId, std::function<void()> onReleased)
{
	co_await UnlockJob(manager.Database(), AccountLock(userId));
	const auto holder = accountHolders.extract(userId);
	if (!holder || !onReleased)
		co_return;
	onReleased();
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
	// The token first: without it, nobody may lock an account or close its connection.
	if (!co_await ValidateAccessToken(request) || !co_await AcquireAccount(request))
	{
		manager.Disconnect(request.connectionId);
		co_return;
	}
	const std::optional<StoredAccount> account = co_await ReadAccount(request);
	if (account && CanEnter(request, *account))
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

Task<bool> PlayerEntry::ValidateAccessToken(PendingSpawnPlayerCharacter request)
{
	while (IsConnected(request))
	{
		ValidateAccessTokenJob job(manager.Database(), request.userId, request.accessToken);
		if (co_await job)
			co_return true;
		if (!job.IsError())
		{
			LogError("Invalid access token for user: {}", request.userId);
			break;
		}
		co_await RealSeconds{entryRetryDelay};
	}
	co_return false;
}

Task<bool> PlayerEntry::AcquireAccount(PendingSpawnPlayerCharacter request)
{
	const double deadline = manager.App().clock.UnscaledTime() + AccountTimeout;
	while (IsConnected(request))
	{
		if (manager.App().clock.UnscaledTime() > deadline)
		{
			LogError("[PlayerEntry] The account {} is in use elsewhere: the player is refused", request.userId);
			break;
		}
		const auto [holder, isFree] = accountHolders.try_emplace(request.userId, request.connectionId);
		if (!isFree)
		{
			if (holder->second > request.connectionId) // the newer connection wins
				break;
			manager.Disconnect(holder->second);
			co_await NextFrame{};
			continue;
		}
		if (co_await TryLockJob(manager.Database(), AccountLock(request.userId)))
			co_return true;
		accountHolders.erase(request.userId);
		co_await RealSeconds{accountPollInterval};
	}
	co_return false;
}

Task<std::optional<PlayerEntry::StoredAccount>> PlayerEntry::ReadAccount(PendingSpawnPlayerCharacter request)
{
	while (IsConnected(request))
	{
		BaseDatabase &database = manager.Database();
		const std::string &userId = request.userId;
		// The token again: the account may have logged in anew during the wait for its lock.
		const ValidateAccessTokenJob token(database, userId, request.accessToken);
		const ReadCharacterJob character(database, userId, request.selectCharacterId);
		const GetGoldJob gold(database, userId);
		const GetCashJob cash(database, userId);
		const GetUserLevelJob level(database, userId);
		const ReadStorageItemsJob storage(database, StorageType::Player, userId);
		const auto forEachJob = [&](auto visit) { return visit(token, character, gold, cash, level, storage); };

		forEachJob([](const auto &...jobs) { (jobs.Start(), ...); });
		while (!forEachJob([](const auto &...jobs) { return (jobs.IsDone() && ...); }))
			co_await NextFrame{};
		if (!forEachJob([](const auto &...jobs) { return (jobs.IsError() || ...); }))
			co_return StoredAccount{token.Result(), character.Result(), gold.Result(),
									cash.Result(),  level.Result(),     *storage.Result()};
		co_await RealSeconds{entryRetryDelay};
	}
	co_return std::nullopt;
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

bool PlayerEntry::CanEnter(const PendingSpawnPlayerCharacter &request, const StoredAccount &account) const
{
	const PlayerCharacterData *character = account.character.get();
	if (!account.isTokenValid)
		LogError("Invalid access token for user: {}", request.userId);
	else if (!character)
		LogError("Cannot find select character: {} for user: {}", request.selectCharacterId, request.userId);
	else if (!FindPlayerTemplate(*character))
		LogError("Cannot find player character with entity Id: {}", character->entityId);
	else if (!GameInstance::PlayerCharacters().Contains(character->dataId))
		LogError("[PlayerEntry] Cannot find character class with data Id: {}", character->dataId);
	else if (!manager.IsInstanceMap() && character->currentMapName != manager.AppExtra())
		LogError("[PlayerEntry] Character {} is on the map {}: it is refused", character->id,
				 character->currentMapName);
	else
		return true;
	return false;
}

void PlayerEntry::Spawn(const PendingSpawnPlayerCharacter &request, const StoredAccount &account)
{
	PlayerCharacterData &record = *account.character;
	const MapLocation storedLocation{record.currentMapName, record.currentPosition};
	if (const BaseMapInfo *map = MapNetworkManager::CurrentMapInfo(); map && manager.IsInstanceMap())
		record.currentPosition = map->StartPosition();
	record.userGold = account.gold;
	record.userCash = account.cash;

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
	manager.Saves().AddCharacter(player);

	for (int i = 0; i < player.Summons().Count(); ++i)
	{
		player.Summons()[i]->Resummon(player);
		player.Summons().Dirty(i);
	}
	if (const auto mount = GameInstance::VehicleEntities().Find(static_cast<std::uint32_t>(record.mountDataId)))
		player.Mount(mount);
	player.ForceMakeCaches();
	FillEmptySlots(player, false);
	if (player.IsDead())
		player.RequestOnDead();
	else
		player.RequestOnRespawn();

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
