#pragma once

#include <optional>
#include <vector>

#include "core/game/GameMessage.h"
#include "core/rules/AmountMap.h"
#include "core/rules/Amounts.h"

namespace Talvaro
{

class ICharacterEntity;
class IPlayerCharacterData;

// A crafting recipe: turns items and gold into another item.
class ItemCraft
{
public:
	BaseItem *craftingItem = nullptr;
	std::vector<ItemAmount> craftRequirements;
	int requireGold = 0;
	int rewardXp = 0; // also the amount of food and water that crafting costs

	static void Describe(ClassInfo<ItemCraft> &c);

	BaseItem *CraftingItem() const { return craftingItem; }
	int RequireGold() const { return requireGold; }
	// The requirements summed per item, for display.
	const ItemAmounts &CacheCraftRequirements() const;

	bool CanCraft(IPlayerCharacterData &character, GameMessage &gameMessage) const;
	// Server: call only after CanCraft has succeeded.
	void CraftItem(ICharacterEntity &character) const;

private:
	mutable std::optional<ItemAmounts> cacheCraftRequirements;
};

}
