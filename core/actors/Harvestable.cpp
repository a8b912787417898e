#include "core/actors/Harvestable.h"

#include "core/items/BaseItem.h"
#include "core/items/WeaponType.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void ItemDropByWeight::Describe(ClassInfo<ItemDropByWeight> &c)
{
	c.Field("item", &ItemDropByWeight::item);
	c.Field("amountPerDamage", &ItemDropByWeight::amountPerDamage);
	c.Field("randomWeight", &ItemDropByWeight::randomWeight);
}

void HarvestEffectiveness::Describe(ClassInfo<HarvestEffectiveness> &c)
{
	c.Field("weaponType", &HarvestEffectiveness::weaponType);
	c.Field("damageEffectiveness", &HarvestEffectiveness::damageEffectiveness);
	c.Field("items", &HarvestEffectiveness::items);
}

void Harvestable::Describe(ClassInfo<Harvestable> &c)
{
	c.Base<BaseGameData>();
	c.Field("harvestEffectivenesses", &Harvestable::harvestEffectivenesses);
	c.Field("maxHp", &Harvestable::maxHp);
	c.Field("expPerDamage", &Harvestable::expPerDamage);
	c.Field("randomItems", &Harvestable::randomItems);
	c.Field("itemDropTable", &Harvestable::itemDropTable);
	c.Field("maxDropItems", &Harvestable::maxDropItems);
}

void Harvestable::BuildCaches() const
{
	if (cacheHarvestEffectivenesses)
		return;
	cacheHarvestEffectivenesses.emplace();
	cacheHarvestItems.emplace();
	for (const HarvestEffectiveness &entry : harvestEffectivenesses)
	{
		if (!entry.weaponType || entry.damageEffectiveness <= 0.0f)
			continue;
		WeightedRandomizer<ItemDropByWeight>::Weights weights;
		for (const ItemDropByWeight &item : entry.items)
			if (item.item && item.amountPerDamage > 0.0f && item.randomWeight > 0)
				weights.emplace_back(item, item.randomWeight);
		(*cacheHarvestEffectivenesses)[entry.weaponType] = &entry;
		(*cacheHarvestItems)[entry.weaponType] = WeightedRandomizer<ItemDropByWeight>::From(std::move(weights));
	}
}

const AmountMap<WeaponType, const HarvestEffectiveness *> &Harvestable::CacheHarvestEffectivenesses() const
{
	BuildCaches();
	return *cacheHarvestEffectivenesses;
}

const AmountMap<WeaponType, WeightedRandomizer<ItemDropByWeight>> &Harvestable::CacheHarvestItems() const
{
	BuildCaches();
	return *cacheHarvestItems;
}

const std::vector<ItemDrop> &Harvestable::CacheRandomItems() const
{
	if (!cacheRandomItems)
		cacheRandomItems = MergeDrops(randomItems, itemDropTable);
	return *cacheRandomItems;
}

std::vector<ItemDrop> Harvestable::GetRandomItems() const
{
	return RollDrops(CacheRandomItems(), maxDropItems);
}

}
