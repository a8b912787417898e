#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "core/game/BaseGameData.h"
#include "core/game/GameMessage.h"
#include "core/rules/AmountMap.h"
#include "core/rules/Amounts.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

class IPlayerCharacterData;

// The cost and risk of one refinement level.
class ItemRefineLevel
{
public:
	float successRate = 0.0f; // 0 to 1
	std::vector<ItemAmount> requireItems;
	int requireGold = 0;
	std::int16_t refineFailDecreaseLevels = 0;
	bool refineFailDestroyItem = false;

	static void Describe(ClassInfo<ItemRefineLevel> &c);

	const ItemAmounts &CacheRequireItems() const;
	bool CanRefine(IPlayerCharacterData &character, GameMessage &gameMessage) const;

private:
	mutable std::optional<ItemAmounts> cacheRequireItems;
};

// The repair price that applies while durability is below `durabilityRate` of the maximum.
class ItemRepairPrice
{
public:
	float durabilityRate = 0.0f;
	int requireGold = 0;

	static void Describe(ClassInfo<ItemRepairPrice> &c);

	bool CanRepair(IPlayerCharacterData &character, GameMessage &gameMessage) const;
};

// An item's refinement and repair table. Its title is the item's rarity.
class ItemRefine : public BaseGameData
{
public:
	int rank = 0;                              // of the rarity, 0 to 4: the stitches on the item's picture
	Color titleColor;                          // of the item's title
	std::vector<ItemRefineLevel> levels;       // levels[0] refines from level 1 to 2; the last is unused
	std::vector<ItemRepairPrice> repairPrices; // by ascending durability rate

	static void Describe(ClassInfo<ItemRefine> &c);
};

}
