#include "session/storage/LanStorageService.h"

#include "session/manager/BaseGameNetworkManager.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void LanStorageService::ApplyToInventory(Player &player, const InventoryChange &change)
{
	StorageService::ApplyToInventory(player, change);
	if (change.isWithdrawal)
		manager.SendNotifyRewardItem(player.GetConnectionId(), change.received->dataId, change.received->amount);
}

}
