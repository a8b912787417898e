#include "world/buildings/PlayerStorage.h"

#include "engine/core/object/Describe.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void PlayerStorage::Describe(ClassInfo<PlayerStorage> &c)
{
	c.Base<Component>();
}

bool PlayerStorage::RequestOpenStorage(ObjectId objectId, const std::string &password)
{
	return Call(&PlayerStorage::NetFuncOpenStorage, objectId, password);
}

bool PlayerStorage::RequestCloseStorage()
{
	return Call(&PlayerStorage::NetFuncCloseStorage);
}

bool PlayerStorage::RequestMoveItemToStorage(std::int16_t nonEquipIndex, std::int16_t amount,
											 std::int16_t storageItemIndex)
{
	return Call(&PlayerStorage::NetFuncMoveItemToStorage, nonEquipIndex, amount, storageItemIndex);
}

bool PlayerStorage::RequestMoveItemFromStorage(std::int16_t storageItemIndex, std::int16_t amount,
											   std::int16_t nonEquipIndex)
{
	return Call(&PlayerStorage::NetFuncMoveItemFromStorage, storageItemIndex, amount, nonEquipIndex);
}

bool PlayerStorage::RequestSwapOrMergeStorageItem(std::int16_t fromIndex, std::int16_t toIndex)
{
	return Call(&PlayerStorage::NetFuncSwapOrMergeStorageItem, fromIndex, toIndex);
}

bool PlayerStorage::RequestDepositGold(std::int32_t amount)
{
	return Call(&PlayerStorage::NetFuncDepositGold, amount);
}

bool PlayerStorage::RequestWithdrawGold(std::int32_t amount)
{
	return Call(&PlayerStorage::NetFuncWithdrawGold, amount);
}

bool PlayerStorage::RequestDepositGuildGold(std::int32_t amount)
{
	return Call(&PlayerStorage::NetFuncDepositGuildGold, amount);
}

bool PlayerStorage::RequestWithdrawGuildGold(std::int32_t amount)
{
	return Call(&PlayerStorage::NetFuncWithdrawGuildGold, amount);
}

bool PlayerStorage::RequestShowStorage(std::int32_t storageType, std::uint32_t objectId, std::int16_t weightLimit,
									   std::int16_t slotLimit)
{
	return Call(&PlayerStorage::NetFuncShowStorage, storageType, objectId, weightLimit, slotLimit);
}

void PlayerStorage::NetFuncShowStorage(std::int32_t storageType, std::uint32_t objectId, std::int16_t weightLimit,
									   std::int16_t slotLimit)
{
	Player().onShowStorage(static_cast<StorageType>(storageType), objectId, weightLimit, slotLimit);
}

}
