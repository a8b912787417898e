#include "core/items/ItemDrop.h"

#include "core/items/BaseItem.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void ItemDrop::Describe(ClassInfo<ItemDrop> &c)
{
	c.Fields<&ItemDrop::item, &ItemDrop::amount, &ItemDrop::dropRate>();
}

void ItemDropTable::Describe(ClassInfo<ItemDropTable> &c)
{
	c.Base<Asset>();
	c.Fields<&ItemDropTable::randomItems>();
}

std::vector<ItemDrop> MergeDrops(const std::vector<ItemDrop> &randomItems, const ItemDropTable *itemDropTable)
{
	std::vector<ItemDrop> drops = randomItems;
	if (itemDropTable)
		drops.insert(drops.end(), itemDropTable->randomItems.begin(), itemDropTable->randomItems.end());
	return drops;
}

std::vector<ItemDrop> RollDrops(const std::vector<ItemDrop> &drops, int maxDropItems)
{
	std::vector<ItemDrop> result;
	Random &random = Application::Current().random;
	const int count = static_cast<int>(drops.size());
	for (int i = 0; i < count && i < maxDropItems; ++i)
	{
		const ItemDrop &drop = drops[random.Range(0, count)];
		if (drop.item && drop.amount != 0 && random.Value() <= drop.dropRate)
			result.push_back(drop);
	}
	return result;
}

}
