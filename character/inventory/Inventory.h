#pragma once

#include <cstdint>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

#include "character/inventory/CharacterItem.h"
#include "character/records/Records.h"

// Operations on item lists: inventories, storages and loot bags. Overloads that take a character use its inventory.
//
// A slot-limited inventory always has one entry per slot. Free slots and used-up stacks are empty records, so the other
// stacks keep their indices. An unlimited inventory holds non-empty stacks only.
//
// To give items, check IncreasingItemsWillOverwhelming first: IncreaseItems does not enforce limits.
namespace Talvaro
{

class AmmoType;
class ICharacterData;
struct ItemAmount;

using ItemList = Records<CharacterItem>;
// Each affected stack and the amount removed from it.
using DecreasedItems = std::vector<std::pair<Shared<CharacterItem>, std::int16_t>>;

float GetTotalItemWeight(const ItemList &list);
std::int16_t GetTotalItemSlot(const ItemList &list);

// Pads a slot-limited list to its limit, or removes the empty slots of an unlimited one. Never removes items.
void FillEmptySlots(ItemList &list, bool isLimitSlot, std::int16_t slotLimit);
void FillEmptySlots(ICharacterData &data, bool recacheStats);

struct ItemLimits
{
	bool isLimitWeight = false;
	float weightLimit = 0.0f;
	float totalItemWeight = 0.0f; // current weight, excluding the items being added
	bool isLimitSlot = false;
	std::int16_t slotLimit = 0;
};
// Whether adding the items would exceed the limits.
bool IncreasingItemsWillOverwhelming(const ItemList &list, std::int32_t dataId, int amount, const ItemLimits &limits);
bool IncreasingItemsWillOverwhelming(ICharacterData &data, std::int32_t dataId, int amount);
// The same check for several items added together.
bool IncreasingItemsWillOverwhelming(const ItemList &list, const std::vector<ItemAmount> &increasingItems,
									 const ItemLimits &limits);
bool IncreasingItemsWillOverwhelming(ICharacterData &data, const std::vector<ItemAmount> &increasingItems);
bool UnEquipItemWillOverwhelming(ICharacterData &data, int unEquipCount);

// Tops up stacks of the same item, then fills free slots from `minSlotIndex` on, then any free slot, then appends. The
// first new stack keeps the item's id; further stacks get new ids. Returns false if there is nothing to add.
bool IncreaseItems(ItemList &list, const Shared<CharacterItem> &addingItem, int minSlotIndex = 0);
bool IncreaseItems(ICharacterData &data, const Shared<CharacterItem> &addingItem, int minSlotIndex = 0);
void IncreaseItems(ICharacterData &data, const std::vector<ItemAmount> &increasingItems, int minSlotIndex = 0);

// Removes from the last stacks first. Returns false and changes nothing if there are not enough items.
bool DecreaseItems(ItemList &list, std::int32_t dataId, int amount, bool isLimitInventorySlot,
				   DecreasedItems *decreaseItems = nullptr);
bool DecreaseItems(ICharacterData &data, std::int32_t dataId, int amount, bool isLimitInventorySlot,
				   DecreasedItems *decreaseItems = nullptr);
bool DecreaseItemsByIndex(ItemList &list, int index, int amount, bool isLimitInventorySlot);
bool DecreaseItemsByIndex(ICharacterData &data, int index, int amount);
bool DecreaseAmmos(ICharacterData &data, const AmmoType *ammoType, int amount, DecreasedItems *decreaseItems = nullptr);

int CountNonEquipItems(ICharacterData &data, std::int32_t dataId);
int CountAmmos(ICharacterData &data, const AmmoType *ammoType);

// Checks and pays item costs, for example of refining or crafting. Duplicate entries add up.
bool HasItems(ICharacterData &data, const std::vector<ItemAmount> &items);
void TakeItems(ICharacterData &data, const std::vector<ItemAmount> &items); // check HasItems first

// Puts an item into the first free slot, or appends it, and returns its index.
int AddOrSetItems(ItemList &list, Shared<CharacterItem> item);
int AddOrSetNonEquipItems(ICharacterData &data, Shared<CharacterItem> item);

// These return -1 if there is no match.
int IndexOfEmptyItemSlot(const ItemList &list);
int IndexOfEmptyNonEquipItemSlot(ICharacterData &data);
int IndexOfNonEquipItem(ICharacterData &data, std::string_view id);
int IndexOfNonEquipItem(ICharacterData &data, std::int32_t dataId);
int IndexOfAmmoItem(ICharacterData &data, const AmmoType *ammoType);

}
