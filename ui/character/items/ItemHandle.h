#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "character/records/CharacterLookups.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class BasePlayerCharacterEntity;

// Identifies the stack that the player chose while the list around it changes. Requests carry an index, so the index is
// looked up again at the moment of sending.
struct ItemHandle
{
	InventoryType inventoryType = InventoryType::NonEquipItems;
	int index = -1; // where it was; negative for goods that are in none of the player's lists
	std::string id;
	std::int32_t dataId = 0; // 0: no item
	std::int16_t level = 0;
	ObjectId lootSource; // the owner of the loot bag

	ItemHandle() = default;
	ItemHandle(const CharacterItem *item, InventoryType inventoryType, int index, ObjectId lootSource = {});

	bool IsEmpty() const { return dataId == 0; }
	// Compares ids. Records of other owners arrive without one; they are compared by definition and level.
	bool IsSameItem(const ItemHandle &other) const;
	// Where the stack is now, if it is still in the same list. A storage is shared with other players, so there it must
	// also be in the same slot.
	std::optional<ItemLocation> Find(BasePlayerCharacterEntity &player) const;

private:
	bool Matches(const Shared<CharacterItem> &item) const;
};

}
