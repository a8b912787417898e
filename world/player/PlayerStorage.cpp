/*
 * Opens and closes a player's storage and passes item and gold moves on to the session's storage
 * service. On the server, `currentStorageId` is the state that ties it together: OpenStorage sets
 * it, CloseStorage resets it, and the item handlers act on that storage and not on one named by
 * the client. The server reports each change through NetFuncShowStorage, which leaves the limits
 * on the owning client. There the two Request methods for moving items use those limits to predict
 * a refusal.
 */
#include "world/player/PlayerStorage.h"

#include <algorithm>

#include "core/game/GameInstance.h"
#include "core/language/TextKeys.h"
#include "engine/core/object/Describe.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/BuildingRegistry.h"
#include "session/storage/StorageMoves.h"
#include "session/storage/StorageService.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/buildings/StorageEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

// An opening costs half the item count, up to this cap: 60 items cost 30, and 500 items cost 100
// instead of 250.
constexpr int maxOpeningCost = 100; // messages, against the client's rate limit

// Null without a session, so callers must test the result or have passed CanMoveItems.
StorageService *CurrentStorages()
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	return session ? &session->Storages() : nullptr;
}

// Gives the Request methods a separate list to try a move on, so that the trial does not add to or
// remove from the player's StorageItems.
ItemList CopyOf(const ItemList &items)
{
	ItemList copy;
	StorageMoves::UpdateView(copy, items);
	return copy;
}
}

void PlayerStorage::Describe(ClassInfo<PlayerStorage> &c)
{
	c.Base<Component>();
}

bool PlayerStorage::RequestMoveItemToStorage(std::int16_t nonEquipIndex, std::int16_t amount,
											 std::int16_t storageItemIndex)
{
	ItemList stored = CopyOf(Player().StorageItems());
	// A trial run against the limits last shown. Its result decides only whether the player sees a
	// message: the request is sent either way, and the server has the final word.
	if (StorageMoves::MoveToStorage(Player(), stored, {shownWeightLimit, shownSlotLimit}, nonEquipIndex, amount,
									storageItemIndex)
			.takenAmount == 0)
		Player().onRefusal(Localize("UI_STORAGE_FULL"));
	return Call(&PlayerStorage::NetFuncMoveItemToStorage, nonEquipIndex, amount, storageItemIndex);
}

bool PlayerStorage::RequestMoveItemFromStorage(std::int16_t storageItemIndex, std::int16_t amount,
											   std::int16_t nonEquipIndex)
{
	ItemList stored = CopyOf(Player().StorageItems());
	// In this direction an empty `received` slot is the sign that nothing would fit.
	if (IsEmptySlot(StorageMoves::MoveFromStorage(Player(), stored, {shownWeightLimit, shownSlotLimit},
												  storageItemIndex, amount, nonEquipIndex)
						.received))
		Player().onRefusal(Localize(GameMessage::CannotCarryAnymore));
	return Call(&PlayerStorage::NetFuncMoveItemFromStorage, storageItemIndex, amount, nonEquipIndex);
}

void PlayerStorage::OpenStorage(StorageType type, BaseGameEntity *targetEntity)
{
	BasePlayerCharacterEntity &owner = Player();
	// The cast gives null for a missing target or one that is not a building. Such a request
	// matches none of the branches below and ends without opening anything, as does a guild
	// storage for a player whose GuildId is 0.
	const auto *building = type == StorageType::Building ? dynamic_cast<BuildingEntity *>(targetEntity) : nullptr;
	StorageId id{type, {}};
	if (building)
		id.storageOwnerId = building->Id();
	else if (type == StorageType::Guild && owner.GuildId() > 0)
		id.storageOwnerId = std::to_string(owner.GuildId());
	else if (type == StorageType::Player)
		id.storageOwnerId = owner.userId;
	else
		return;

	StorageService *storages = CurrentStorages();
	if (!storages)
		return;
	// Access is tested before the comparison with the open storage, so a repeated request is also
	// answered with the refusal once access is gone.
	if (!storages->CanAccessStorage(owner, id))
		return owner.SendGameMessage(GameMessage::CannotAccessStorage);
	if (id == currentStorageId)
		return;
	// Neither service call is given an id, only the player, so `currentStorageId` changes between
	// them: it names the old storage during the close and the new one during the opening. Keep
	// this order.
	storages->CloseStorage(owner);
	currentStorageId = id;
	storages->OpenStorage(owner);
	// Object id 0 stands for a storage without a building.
	RequestShowStorage(type, building ? building->GetObjectId().value : 0, storages->GetStorage(id));
	// Opening sends the whole list, so switching back and forth must cost a client more than other requests.
	owner.Manager()->Server()->Charge(owner.GetConnectionId(),
									  std::min(owner.StorageItems().Count() / 2, maxOpeningCost));
}

void PlayerStorage::CloseStorage()
{
	if (currentStorageId.storageType == StorageType::None)
		return;
	// The service is called while `currentStorageId` still names the storage. Without a session
	// the id is still reset and the client still told.
	if (StorageService *storages = CurrentStorages())
		storages->CloseStorage(Player());
	currentStorageId = {};
	// Also after the client's own request: that names no storage, and may have crossed the opening of another.
	RequestShowStorage(StorageType::None, 0, {});
}

void PlayerStorage::NetFuncShowStorage(std::int32_t storageType, std::uint32_t objectId, std::int16_t weightLimit,
									   std::int16_t slotLimit)
{
	// Kept for the trial runs in the two Request methods, which have no other source for the
	// limits.
	shownWeightLimit = weightLimit;
	shownSlotLimit = slotLimit;
	Player().onShowStorage(static_cast<StorageType>(storageType), objectId, weightLimit, slotLimit);
}

void PlayerStorage::NetFuncOpenStorage(ObjectId objectId, const std::string &password)
{
	// An object that FindUsable does not return is ignored. Otherwise the opening is handed over
	// as a callback, together with the password, and does not happen directly here.
	if (auto *building = Player().Building().FindUsable<StorageEntity>(objectId))
		Player().Building().WhenUnlocked(*building, password,
										 [this, building] { OpenStorage(StorageType::Building, building); });
}

void PlayerStorage::NetFuncCloseStorage()
{
	CloseStorage();
}

void PlayerStorage::NetFuncMoveItemToStorage(std::int16_t nonEquipIndex, std::int16_t amount,
											 std::int16_t storageItemIndex)
{
	// CanMoveItems must come first: it ensures that there is a session, so the result of
	// CurrentStorages can be used untested. The service gets a copy of the id, which stays the
	// same even if the storage is closed during the move.
	if (CanMoveItems() && nonEquipIndex < Player().NonEquipItems().Count())
		CurrentStorages()->MoveItemToStorage(Player(), StorageId(currentStorageId), nonEquipIndex, amount,
											 storageItemIndex);
}

void PlayerStorage::NetFuncMoveItemFromStorage(std::int16_t storageItemIndex, std::int16_t amount,
											   std::int16_t nonEquipIndex)
{
	if (CanMoveItems() && storageItemIndex < Player().StorageItems().Count())
		CurrentStorages()->MoveItemFromStorage(Player(), StorageId(currentStorageId), storageItemIndex, amount,
											   nonEquipIndex);
}

void PlayerStorage::NetFuncSwapOrMergeStorageItem(std::int16_t fromIndex, std::int16_t toIndex)
{
	// Testing the larger index covers both: slots 3 and 12 in a list of 10 are refused because of
	// the 12.
	if (CanMoveItems() && std::max(fromIndex, toIndex) < Player().StorageItems().Count())
		CurrentStorages()->SwapOrMergeStorageItem(Player(), StorageId(currentStorageId), fromIndex, toIndex);
}

void PlayerStorage::NetFuncDepositGold(std::int32_t amount)
{
	// Gold does not go through CanMoveItems, so these four handlers depend neither on an open
	// storage nor on the distance to a building.
	if (StorageService *storages = CurrentStorages())
		storages->DepositGold(Player(), amount);
}

void PlayerStorage::NetFuncWithdrawGold(std::int32_t amount)
{
	if (StorageService *storages = CurrentStorages())
		storages->WithdrawGold(Player(), amount);
}

void PlayerStorage::NetFuncDepositGuildGold(std::int32_t amount)
{
	if (StorageService *storages = CurrentStorages())
		storages->DepositGuildGold(Player(), amount);
}

void PlayerStorage::NetFuncWithdrawGuildGold(std::int32_t amount)
{
	if (StorageService *storages = CurrentStorages())
		storages->WithdrawGuildGold(Player(), amount);
}

// More than a test: it closes the storage of a player who is out of reach, so the id may have been
// reset when it returns false.
bool PlayerStorage::CanMoveItems()
{
	// The last condition also makes the Singleton call below sure to find a session.
	if (Player().IsDead() || currentStorageId.storageType == StorageType::None || !CurrentStorages())
		return false;
	const auto *building =
		currentStorageId.storageType == StorageType::Building
			? BaseGameNetworkManager::Singleton()->Buildings().TryGetBuildingEntity(currentStorageId.storageOwnerId)
			: nullptr;
	// Player and guild storages leave `building` null and need no test of reach.
	if (!building || Player().Building().IsInReach(*building))
		return true;
	CloseStorage(); // they have walked away
	return false;
}

void PlayerStorage::RequestShowStorage(StorageType type, std::uint32_t objectId, const Storage &limits)
{
	// The enum travels as a 32-bit integer, and NetFuncShowStorage casts it back.
	Call(&PlayerStorage::NetFuncShowStorage, static_cast<std::int32_t>(type), objectId, limits.weightLimit,
		 limits.slotLimit);
}
}
