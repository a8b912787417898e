#include "server/mmo/map/MapStorageService.h"

#include <algorithm>
#include <ranges>
#include <string>
#include <utility>

#include "core/game/GameInstance.h"
#include "core/util/Saturate.h"
#include "server/database/jobs/DatabaseJobs.h"
#include "server/mmo/map/MapGuildService.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "server/mmo/map/MapSaver.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/GuildService.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerStorage.h"

namespace Talvaro::MMO
{

namespace
{

using StorageRows = std::vector<Shared<CharacterItem>>;

constexpr int maxGuildRequestsPerPlayer = 10; // waiting on one storage

ItemList CloneRows(const StorageRows &rows)
{
	ItemList items;
	for (const Shared<CharacterItem> &row : rows)
		items.Add(row->Clone());
	return items;
}

// Rows keep no ids, so every read gives a stack a new one.
bool IsSameButForId(const Shared<CharacterItem> &a, const Shared<CharacterItem> &b)
{
	if (IsEmptySlot(a) || IsEmptySlot(b))
		return IsEmptySlot(a) == IsEmptySlot(b);
	CharacterItem renamed = *a;
	renamed.id = b->id;
	return renamed == *b;
}

// Locks the guild's row. The database decides: a server's copy of a guild misses changes while the chat link is down.
bool LockGuildAsMember(BaseDatabase &database, std::int32_t guildId, const std::string &characterId)
{
	return database.LockGroup(GroupKind::Guild, guildId) &&
		   database.ReadGroupOf(GroupKind::Guild, characterId) == guildId;
}
}

// --- Gold

class MapStorageService::GoldTransfer final : public SaveOperation
{
public:
	GoldTransfer(MapNetworkManager &map, Player &customer, GoldBank bank, std::int32_t deposit)
		: SaveOperation(&customer), map(map), userId(customer.userId), characterId(customer.Id()),
		  guildId(bank == GoldBank::Guild ? customer.GuildId() : 0), deposit(deposit)
	{
	}

	bool Begin() override
	{
		Player *customer = GetPlayer();
		if (guildId != 0 && (customer->GuildId() != guildId || !customer->Guild()))
		{
			customer->SendGameMessage(GameMessage::NotJoinedGuild);
			return false;
		}
		// The player's side only: the transaction checks the balance.
		if (!CanTransferGold(*customer, Withdrawal(), deposit))
			return false;
		if (deposit > 0)
			customer->SetGold(customer->Gold() - deposit);
		return true;
	}

	void PayOut(IPlayerCharacterData &character) override
	{
		character.SetGold(SaturatingAdd(character.Gold(), Withdrawal()));
	}

	bool Write(BaseDatabase &database) override
	{
		isOutsider = guildId != 0 && !LockGuildAsMember(database, guildId, characterId);
		if (isOutsider)
			return false;
		if (deposit > 0)
			change = guildId ? database.IncreaseGuildGold(guildId, deposit) : database.IncreaseGold(userId, deposit);
		else
			change = guildId ? database.DecreaseGuildGold(guildId, -deposit) : database.DecreaseGold(userId, -deposit);
		return change.isApplied;
	}

	void Refund(Player &owner) override { owner.SetGold(SaturatingAdd(owner.Gold(), std::max(deposit, 0))); }

	void Finish(SaveResult result) override
	{
		Player *customer = GetPlayer();
		if (!customer)
			return;
		const GuildData *guild = map.TryGetGuild(guildId);
		if (result == SaveResult::Applied && guild) // only the members on this server are told
			map.Guilds().SetGuildGold(*guild, change.balance);
		else if (result == SaveResult::Applied && guildId == 0)
			customer->SetUserGold(change.balance);
		else if (result == SaveResult::Refused && isOutsider)
		{
			customer->SendGameMessage(GameMessage::NotJoinedGuild);
			map.MapGuilds().RefreshIfLoaded(guildId);
		}
		else if (result == SaveResult::Refused && deposit < 0)
			customer->SendGameMessage(GameMessage::NotEnoughGoldToWithdraw);
		else if (result == SaveResult::Failed)
			customer->SendGameMessage(GameMessage::ServiceNotAvailable);
	}

private:
	std::int32_t Withdrawal() const { return std::max(-deposit, 0); }

	MapNetworkManager &map;
	const std::string userId, characterId;
	const std::int32_t guildId; // 0: the account's bank
	const std::int32_t deposit;

	// Written by the transaction.
	bool isOutsider = false;
	BalanceChange change;
};

// --- Guild storages

class MapStorageService::GuildStorageMove final : public SaveOperation
{
public:
	GuildStorageMove(const MapStorageService &service, StorageId id, const GuildRequest &request, StorageRows rows)
		: SaveOperation(request.player), service(service), id(std::move(id)), characterId(request.player->Id()),
		  change(request.change), rows(std::move(rows))
	{
	}

	bool Begin() override
	{
		Player *member = GetPlayer();
		if (!service.CanAccessStorage(*member, id))
		{
			member->SendGameMessage(GameMessage::CannotAccessStorage);
			return false;
		}
		if (member->IsDead())
			return false;

		items = CloneRows(rows);
		StorageMoves::Normalize(items, service.GetStorage(id));
		const ItemList before = CloneRows(items.Items());
		const InventoryChange half = change(member, items);
		if (half.takenAmount == 0 && IsEmptySlot(half.received) && std::ranges::equal(items, before, IsSameButForId))
			return false;

		index = half.index;
		received = half.received;
		if (half.takenAmount > 0)
		{
			taken = member->NonEquipItems()[index]->CloneWithNewId();
			taken->amount = half.takenAmount;
			InventoryChange{index, half.takenAmount, nullptr}.ApplyTo(*member);
		}
		return true;
	}

	void PayOut(IPlayerCharacterData &character) override { Give(character, received); }

	bool Write(BaseDatabase &database) override
	{
		const std::int32_t guildId = std::stoi(id.storageOwnerId);
		isOutsider = !LockGuildAsMember(database, guildId, characterId);
		return !isOutsider && database.ReplaceGuildStorageItems(guildId, rows, items.Items());
	}

	void Refund(Player &owner) override { Give(owner, taken); }

	ItemList items;          // after the move
	bool isOutsider = false; // written by the transaction; also if the guild is gone

private:
	// Into the slot that the move named if that is free, otherwise wherever it fits. The inventory may have filled up
	// since the move began; then the stack goes past its limit rather than being lost.
	void Give(IPlayerCharacterData &character, const Shared<CharacterItem> &stack) const
	{
		InventoryChange{index, 0, stack}.ApplyTo(character);
	}

	const MapStorageService &service;
	const StorageId id;
	const std::string characterId;
	const Change change;
	const StorageRows rows; // as read
	int index = -1;         // the inventory slot concerned, if any
	Shared<CharacterItem> taken, received;
};

// --- The service

MapStorageService::MapStorageService(MapNetworkManager &owner) : StorageService(owner), map(owner) {}

const Component &MapStorageService::RoutineOwner() const
{
	return map;
}

void MapStorageService::Clear()
{
	for (auto &[id, queue] : guildQueues)
		queue.server.Stop();
	guildQueues.clear();
	StorageService::Clear();
}

void MapStorageService::Execute(const StorageId &id, Player *player, const Change &change)
{
	if (id.storageType != StorageType::Guild)
		return StorageService::Execute(id, player, change);

	GuildQueue &queue = guildQueues[id];
	if (player &&
		std::ranges::count(queue.requests, Ref<Player>(player), &GuildRequest::player) >= maxGuildRequestsPerPlayer)
		return player->SendGameMessage(GameMessage::ServiceNotAvailable);
	// An opening that still waits serves every viewer.
	if (!player && std::ranges::any_of(queue.requests | std::views::drop(1), &GuildRequest::isOpening))
		return;
	queue.requests.push_back({player, !player, change});
	if (queue.server.IsDone())
		queue.server = ServeGuildStorage(id);
}

void MapStorageService::TransferGold(Player &player, GoldBank bank, std::int32_t deposit)
{
	map.Saves().Add(std::make_shared<GoldTransfer>(map, player, bank, deposit));
}

Routine MapStorageService::ServeGuildStorage(StorageId id)
{
	std::deque<GuildRequest> &requests = guildQueues.at(id).requests;
	// Execute stores the handle after the first suspension, which a job that has already finished would skip.
	co_await NextFrame{};
	while (!requests.empty())
	{
		const GuildRequest request = requests.front();
		const auto rows = co_await ReadStorageItemsJob(map.Database(), id.storageType, id.storageOwnerId);
		if (!rows)
			RefuseUnavailable(id, request);
		else if (!request.player)
			ShowGuildStorage(id, CloneRows(*rows));
		else
		{
			const auto move = std::make_shared<GuildStorageMove>(*this, id, request, *rows);
			const SaveResult result = co_await map.Saves().Run(move);
			if (result == SaveResult::Refused && !move->isOutsider)
				continue;
			if (result == SaveResult::Failed)
				RefuseUnavailable(id, request);
			else if (result == SaveResult::Refused && request.player)
			{
				request.player->SendGameMessage(GameMessage::CannotAccessStorage);
				map.MapGuilds().RefreshIfLoaded(std::stoi(id.storageOwnerId));
			}
			ShowGuildStorage(id, result == SaveResult::Applied ? move->items : CloneRows(*rows));
		}
		requests.pop_front();
		// Members take turns.
		std::ranges::stable_partition(requests, [&](const auto &each) { return each.player != request.player; });
	}
	guildQueues.erase(id);
}

void MapStorageService::ShowGuildStorage(const StorageId &id, ItemList items)
{
	StorageMoves::Normalize(items, GetStorage(id));
	// Unchanged stacks keep their ids, so that the viewers are sent only what has changed.
	ItemList &shown = storageItems[id];
	for (int i = 0; i < std::min(items.Count(), shown.Count()); ++i)
		if (IsSameButForId(items[i], shown[i]))
			items.Set(i, shown[i]);
	shown = items;
	Publish(id);
}

void MapStorageService::RefuseUnavailable(const StorageId &id, const GuildRequest &request)
{
	if (request.player)
		request.player->SendGameMessage(GameMessage::ServiceNotAvailable);
	if (!request.isOpening)
		return;
	// Whoever still waits for the list would take the storage for empty.
	for (Player *viewer : map.PlayerCharacters().GetPlayerCharacters())
		if (viewer->Storage().currentStorageId == id && viewer->StorageItems().IsEmpty())
		{
			viewer->SendGameMessage(GameMessage::ServiceNotAvailable);
			viewer->Storage().CloseStorage();
		}
}

}
