#include "session/storage/LanStorageService.h"

#include "character/inventory/Inventory.h"
#include "session/manager/BaseGameNetworkManager.h"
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
	constexpr int maxStacks = 20'000; // some 10 MB; a busy homestead has a thousand
	int stacks = 0;
	for (const auto &[id, items] : storageItems)
		stacks += GetTotalItemSlot(items);
	return stacks < maxStacks || player.GetConnectionId() == manager.LocalConnection();
}

void LanStorageService::ApplyToInventory(Player &player, const InventoryChange &change)
{
	StorageService::ApplyToInventory(player, change);
	if (change.isWithdrawal)
		manager.SendNotifyRewardItem(player.GetConnectionId(), change.received->dataId, change.received->amount);
}

}
