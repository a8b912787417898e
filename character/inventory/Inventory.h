#pragma once

#include <cstdint>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

#include "character/inventory/CharacterItem.h"
#include "character/records/Records.h"

// Operations on lists of items: a character's bag, a storage, a loot bag, a copy for a test. Those that take a
// character work on its bag.
//
// With limited slots a bag always has as many entries as its character has slots, free ones being empty records, and a
// stack that is used up leaves an empty record: the others keep their places. Otherwise a bag holds real stacks only.
//
// Giving something takes two steps: ask IncreasingItemsWillOverwhelming, then IncreaseItems, which has no limit itself.
namespace Talvaro
{

class AmmoType;
class ICharacterData;
struct ItemAmount;

using ItemList = Records<CharacterItem>;
// Each stack that something was taken from, and how much.
using DecreasedItems = std::vector<std::pair<Shared<CharacterItem>, std::int16_t>>;

float GetTotalItemWeight(const ItemList &list);
std::int16_t GetTotalItemSlot(const ItemList &list);

// Pads a list with limited slots, or removes what is empty from another. A list with more items than slots keeps them.
void FillEmptySlots(ItemList &list, bool isLimitSlot, std::int16_t slotLimit);
void FillEmptySlots(ICharacterData &data, bool recacheStats);

struct ItemLimits
{
	bool isLimitWeight = false;
	float weightLimit = 0.0f;
	float totalItemWeight = 0.0f; // already carried; what is being added doesn't count
	bool isLimitSlot = false;
	std::int16_t slotLimit = 0;
};
// Whether so many items would not fit.
bool IncreasingItemsWillOverwhelming(const ItemList &list, std::int32_t dataId, int amount, const ItemLimits &limits);
bool IncreasingItemsWillOverwhelming(ICharacterData &data, std::int32_t dataId, int amount);
// All of them together.
bool IncreasingItemsWillOverwhelming(const ItemList &list, const std::vector<ItemAmount> &increasingItems,
									 const ItemLimits &limits);
bool IncreasingItemsWillOverwhelming(ICharacterData &data, const std::vector<ItemAmount> &increasingItems);
bool UnEquipItemWillOverwhelming(ICharacterData &data, int unEquipCount);

// Tops up stacks of the same item, then fills free slots from `minSlotIndex` on, then any slot or the end. The first
// new stack is the item itself, with its id; further ones get ids of their own. False when there is nothing to add.
bool IncreaseItems(ItemList &list, const Shared<CharacterItem> &addingItem, int minSlotIndex = 0);
bool IncreaseItems(ICharacterData &data, const Shared<CharacterItem> &addingItem, int minSlotIndex = 0);
void IncreaseItems(ICharacterData &data, const std::vector<ItemAmount> &increasingItems, int minSlotIndex = 0);

// Takes from the last stacks first. False, with nothing changed, when there are too few.
bool DecreaseItems(ItemList &list, std::int32_t dataId, int amount, bool isLimitInventorySlot,
				   DecreasedItems *decreaseItems = nullptr);
bool DecreaseItems(ICharacterData &data, std::int32_t dataId, int amount, bool isLimitInventorySlot,
				   DecreasedItems *decreaseItems = nullptr);
bool DecreaseItemsByIndex(ItemList &list, int index, int amount, bool isLimitInventorySlot);
bool DecreaseItemsByIndex(ICharacterData &data, int index, int amount);
bool DecreaseAmmos(ICharacterData &data, const AmmoType *ammoType, int amount, DecreasedItems *decreaseItems = nullptr);

int CountNonEquipItems(ICharacterData &data, std::int32_t dataId);
int CountAmmos(ICharacterData &data, const AmmoType *ammoType);

// What refining, crafting and founding a guild cost. Entries of the same item are tested one by one.
bool HasItems(ICharacterData &data, const std::vector<ItemAmount> &items);
void TakeItems(ICharacterData &data, const std::vector<ItemAmount> &items); // after HasItems

// Puts an item into the first free slot, or at the end, and returns its index.
int AddOrSetItems(ItemList &list, Shared<CharacterItem> item);
int AddOrSetNonEquipItems(ICharacterData &data, Shared<CharacterItem> item);

// -1 for none.
int IndexOfEmptyItemSlot(const ItemList &list);
int IndexOfEmptyNonEquipItemSlot(ICharacterData &data);
int IndexOfNonEquipItem(ICharacterData &data, std::string_view id);
int IndexOfNonEquipItem(ICharacterData &data, std::int32_t dataId);
int IndexOfAmmoItem(ICharacterData &data, const AmmoType *ammoType);

}
