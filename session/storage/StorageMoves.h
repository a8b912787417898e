#pragma once

#include <cstdint>

#include "character/inventory/Inventory.h"

// The moves between an inventory and a storage, on plain lists: no session, no access rights, no viewers. Indices and
// amounts may be anything; a move that is refused changes nothing. Every stack that moves gets a new id.
namespace Talvaro
{

struct Storage;

// The inventory's half of a move. It is a value so that a server can commit the storage's half first.
struct InventoryChange
{
	int index = -1;                 // the inventory slot concerned, if any
	std::int16_t takenAmount = 0;   // leaves that slot
	Shared<CharacterItem> received; // goes into that slot if it is free, otherwise wherever it fits
	bool isWithdrawal = false;      // the player asked for `received`; it is not just the other half of a swap

	void ApplyTo(ICharacterData &character) const;
};

namespace StorageMoves
{

// Pads a storage to its slot limit, or removes the empty slots of one without a limit. Stacks without an id get one:
// save files don't keep them.
void Normalize(ItemList &items, const Storage &limits);

// Onto a slot that holds something else, or nothing, the two slots swap whole, whatever the amount and the limits.
// Otherwise `amount` items are added wherever they fit. These change `items` and leave the character as it is.
InventoryChange MoveToStorage(ICharacterData &character, ItemList &items, const Storage &limits, int nonEquipIndex,
							  int amount, int storageIndex);
InventoryChange MoveFromStorage(ICharacterData &character, ItemList &items, const Storage &limits, int storageIndex,
								int amount, int nonEquipIndex);

// Merges two stacks of one item into `toIndex`, as far as they fit. Other slots, and full stacks, swap.
void SwapOrMerge(ItemList &items, int fromIndex, int toIndex);

// Makes `view` a deep copy of `items` with few list operations, so that a synced list sends only what has changed.
void UpdateView(ItemList &view, const ItemList &items);

}

}
