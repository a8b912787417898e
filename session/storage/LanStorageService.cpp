#include "session/storage/LanStorageService.h"

#include <cstdlib>

#include "character/inventory/Inventory.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/BuildingRegistry.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/GuildService.h"
#include "world/buildings/BuildingEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void LanStorageService::CloseStorage(Player &player)
{
	StorageService::CloseStorage(player);
	// A guest who only looked leaves nothing behind.
	const auto own = storageItems.find({StorageType::Player, player.userId});
	if (own != storageItems.end() && GetTotalItemSlot(own->second) == 0)
		storageItems.erase(own);
}

bool LanStorageService::CanStoreMore(const Player &player) const
{
	constexpr int maxStacks = 20'000, maxOwnStacks = 2'000; // some 10 MB; a busy homestead has a thousand
	const PlayerRegistry &players = manager.PlayerCharacters();
	int stacks = 0, ownStacks = 0;
	for (const auto &[id, items] : storageItems)
	{
		const int count = GetTotalItemSlot(items);
		stacks += count;
		if (players.AllowanceOf(OwnerOf(id)) == players.AllowanceOf(player.Id()))
			ownStacks += count;
	}
	return (stacks < maxStacks && ownStacks < maxOwnStacks) || player.GetConnectionId() == manager.LocalConnection();
}

// The id of the character who owns a storage, built it or leads its guild.
std::string LanStorageService::OwnerOf(const StorageId &id) const
{
	if (id.storageType == StorageType::Building)
	{
		const BuildingEntity *building = manager.Buildings().TryGetBuildingEntity(id.storageOwnerId);
		return building ? building->CreatorId() : "";
	}
	if (id.storageType == StorageType::Guild)
	{
		const auto &guilds = manager.Guilds().guilds;
		const auto guild = guilds.find(std::atoi(id.storageOwnerId.c_str()));
		return guild == guilds.end() ? "" : guild->second.leaderId;
	}
	return id.storageOwnerId;
}

void LanStorageService::Execute(const StorageId &id, Player *player, const Change &change)
{
	if (player && id.storageType == StorageType::Guild)
	{
		ItemList copy;
		StorageMoves::UpdateView(copy, storageItems[id]);
		if (change(player, copy).takenAmount > 0) // the guild ends with the session
			return player->SendGameMessage(GameMessage::TreasuryNotSaved);
	}
	StorageService::Execute(id, player, change);
}

void LanStorageService::ApplyToInventory(Player &player, const InventoryChange &change)
{
	StorageService::ApplyToInventory(player, change);
	if (change.isWithdrawal)
		manager.SendNotifyRewardItem(player.GetConnectionId(), change.received->dataId, change.received->amount);
	// The storage is saved here, but a guest's bag on their own device.
	if (change.takenAmount > 0 || change.received)
		manager.SaveCharacters({&player});
}

}
