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

// A recipe: items and gold become another item, and the work teaches and tires.
class ItemCraft
{
public:
	BaseItem *craftingItem = nullptr;
	std::vector<ItemAmount> craftRequirements;
	int requireGold = 0;
	int rewardXp = 0; // experience for it; as much food and water are used up

	static void Describe(ClassInfo<ItemCraft> &c);

	BaseItem *CraftingItem() const { return craftingItem; }
	int RequireGold() const { return requireGold; }
	// Amounts of the same item added up, for display.
	const ItemAmounts &CacheCraftRequirements() const;

	bool CanCraft(IPlayerCharacterData &character, GameMessage &gameMessage) const;
	// Server, after CanCraft.
	void CraftItem(ICharacterEntity &character) const;

private:
	mutable std::optional<ItemAmounts> cacheCraftRequirements;
};

}
