#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/content/Content.h"

namespace Talvaro
{

class BaseItem;

// A loot table entry of a monster or harvestable.
struct ItemDrop
{
	BaseItem *item = nullptr;
	std::int16_t amount = 0;
	float dropRate = 0.0f; // 0 to 1
	static void Describe(ClassInfo<ItemDrop> &c);
};

// A loot table shared between monsters or harvestables.
class ItemDropTable : public Asset
{
public:
	static void Describe(ClassInfo<ItemDropTable> &c);
	std::vector<ItemDrop> randomItems;
};

// Concatenates `randomItems` and the optional table's entries.
std::vector<ItemDrop> MergeDrops(const std::vector<ItemDrop> &randomItems, const ItemDropTable *itemDropTable);
// Makes min(drops.size(), maxDropItems) rolls. Each picks a random entry, with replacement, and succeeds with that
// entry's drop rate.
std::vector<ItemDrop> RollDrops(const std::vector<ItemDrop> &drops, int maxDropItems);

}
