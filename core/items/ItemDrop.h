#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/content/Content.h"

namespace Talvaro
{

class BaseItem;

// Something that a monster or a harvestable may leave.
struct ItemDrop
{
	BaseItem *item = nullptr;
	std::int16_t amount = 0;
	float dropRate = 0.0f; // 0 to 1
	static void Describe(ClassInfo<ItemDrop> &c);
};

// Drops that several of them share.
class ItemDropTable : public Asset
{
public:
	static void Describe(ClassInfo<ItemDropTable> &c);
	std::vector<ItemDrop> randomItems;
};

// The own drops and those of the table, if any.
std::vector<ItemDrop> JoinDrops(const std::vector<ItemDrop> &randomItems, const ItemDropTable *itemDropTable);
// Draws as many times as there are drops, but no more than `maxDropItems` times; each draw may pick any of them and
// fails at its rate.
std::vector<ItemDrop> DrawDrops(const std::vector<ItemDrop> &drops, int maxDropItems);

}
