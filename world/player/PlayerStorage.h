#pragma once

#include <cstdint>
#include <string>

#include "character/inventory/StorageId.h"
#include "world/player/PlayerComponent.h"

namespace Talvaro
{

class BaseGameEntity;
struct Storage;

// A player's use of storages and gold banks.
class PlayerStorage : public PlayerComponent
{
public:
	static void Describe(ClassInfo<PlayerStorage> &c);

	StorageId currentStorageId; // server: the storage that the player has open

	// --- Owning client. Each returns whether it sent the request.
	bool RequestOpenStorage(ObjectId id, const std::string &password)
	{
		return Call(&PlayerStorage::NetFuncOpenStorage, id, password);
	}
	bool RequestCloseStorage() { return Call(&PlayerStorage::NetFuncCloseStorage); }
	// These two tell the player if there is no room, since the server refuses it without a word.
	bool RequestMoveItemToStorage(std::int16_t nonEquipIndex, std::int16_t amount, std::int16_t storageItemIndex);
	bool RequestMoveItemFromStorage(std::int16_t storageItemIndex, std::int16_t amount, std::int16_t nonEquipIndex);
	bool RequestSwapOrMergeStorageItem(std::int16_t fromIndex, std::int16_t toIndex)
	{
		return Call(&PlayerStorage::NetFuncSwapOrMergeStorageItem, fromIndex, toIndex);
	}
	bool RequestDepositGold(std::int32_t amount) { return Call(&PlayerStorage::NetFuncDepositGold, amount); }
	bool RequestWithdrawGold(std::int32_t amount) { return Call(&PlayerStorage::NetFuncWithdrawGold, amount); }
	bool RequestDepositGuildGold(std::int32_t amount) { return Call(&PlayerStorage::NetFuncDepositGuildGold, amount); }
	bool RequestWithdrawGuildGold(std::int32_t amount)
	{
		return Call(&PlayerStorage::NetFuncWithdrawGuildGold, amount);
	}

	// --- Server. Both tell the owning client, where they raise the entity's onShowStorage.
	// Closes the current storage and opens another, unless it is the same. `targetEntity` is for buildings only.
	void OpenStorage(StorageType type, BaseGameEntity *targetEntity);
	void CloseStorage(); // the client hears of it as StorageType::None

	// --- Remote functions, registered by the entity. Any argument may come from a modified client.
	void NetFuncShowStorage(std::int32_t storageType, std::uint32_t objectId, std::int16_t weightLimit,
							std::int16_t slotLimit);
	void NetFuncOpenStorage(ObjectId objectId, const std::string &password);
	void NetFuncCloseStorage();
	void NetFuncMoveItemToStorage(std::int16_t nonEquipIndex, std::int16_t amount, std::int16_t storageItemIndex);
	void NetFuncMoveItemFromStorage(std::int16_t storageItemIndex, std::int16_t amount, std::int16_t nonEquipIndex);
	void NetFuncSwapOrMergeStorageItem(std::int16_t fromIndex, std::int16_t toIndex);
	void NetFuncDepositGold(std::int32_t amount);
	void NetFuncWithdrawGold(std::int32_t amount);
	void NetFuncDepositGuildGold(std::int32_t amount);
	void NetFuncWithdrawGuildGold(std::int32_t amount);

private:
	bool CanMoveItems();
	void RequestShowStorage(StorageType type, std::uint32_t objectId, const Storage &limits);

	std::int16_t shownWeightLimit = 0, shownSlotLimit = 0; // owning client: of the open storage
};

}
