#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "character/inventory/Inventory.h"
#include "character/inventory/StorageId.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class BasePlayerCharacterEntity;
class StorageEntity;

// Server: player, guild and building storages, and the gold banks.
// TODO: the operations are not implemented yet.
class StorageService
{
public:
	using Player = BasePlayerCharacterEntity;

	explicit StorageService(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~StorageService() = default;

	virtual void Clear() {}

	virtual void OpenStorage(Player &player) {}
	virtual void CloseStorage(Player &player) {}
	virtual void MoveItemToStorage(Player &player, const StorageId &storage, std::int16_t nonEquipIndex,
								   std::int16_t amount, std::int16_t storageItemIndex)
	{
	}
	virtual void MoveItemFromStorage(Player &player, const StorageId &storage, std::int16_t storageItemIndex,
									 std::int16_t amount, std::int16_t nonEquipIndex)
	{
	}
	virtual void SwapOrMergeStorageItem(Player &player, const StorageId &storage, std::int16_t fromIndex,
										std::int16_t toIndex)
	{
	}
	virtual void IncreaseStorageItems(const StorageId &storage, const Shared<CharacterItem> &item,
									  const std::function<void(bool)> &callback, int minSlotIndex)
	{
	}
	virtual void DecreaseStorageItems(const StorageId &storage, std::int32_t dataId, std::int16_t amount,
									  const std::function<void(bool, const DecreasedItems &)> &callback)
	{
	}
	virtual bool IsStorageEntityOpen(const StorageEntity &building) const { return false; }
	virtual std::vector<Shared<CharacterItem>> GetStorageEntityItems(const StorageEntity &building) { return {}; }
	virtual void DepositGold(Player &player, std::int32_t amount) {}
	virtual void WithdrawGold(Player &player, std::int32_t amount) {}
	virtual void DepositGuildGold(Player &player, std::int32_t amount) {}
	virtual void WithdrawGuildGold(Player &player, std::int32_t amount) {}

protected:
	BaseGameNetworkManager &manager;
};

}
