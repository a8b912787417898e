/*
 * Turns a harvestable's lists into lookups by weapon type and rolls its drops. The lookups and the
 * merged drop list are built on first use and then kept, so later changes to the fields have no
 * effect on them.
 */
#include "core/actors/Harvestable.h"

#include "core/items/BaseItem.h"
#include "core/items/WeaponType.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void ItemDropByWeight::Describe(ClassInfo<ItemDropByWeight> &c)
{
	c.Fields<&ItemDropByWeight::item, &ItemDropByWeight::amountPerDamage, &ItemDropByWeight::randomWeight>();
}

void HarvestEffectiveness::Describe(ClassInfo<HarvestEffectiveness> &c)
{
	c.Fields<&HarvestEffectiveness::weaponType, &HarvestEffectiveness::damageEffectiveness,
			 &HarvestEffectiveness::items>();
}

void Harvestable::Describe(ClassInfo<Harvestable> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&Harvestable::harvestEffectivenesses, &Harvestable::maxHp, &Harvestable::expPerDamage,
			 &Harvestable::randomItems, &Harvestable::itemDropTable, &Harvestable::maxDropItems>();
}

void Harvestable::BuildCaches() const
{
	// Both maps are filled together, so testing one is enough.
	if (cacheHarvestEffectivenesses)
		return;
	// Created before the loop, so that even without a valid entry the maps exist and aren't built
	// again.
	cacheHarvestEffectivenesses.emplace();
	cacheHarvestItems.emplace();
	// Iterates by reference, because the map keeps pointers to these entries;
	// harvestEffectivenesses must not be resized afterwards.
	for (const HarvestEffectiveness &entry : harvestEffectivenesses)
	{
		if (!entry.weaponType || entry.damageEffectiveness <= 0.0f)
			continue;
		WeightedRandomizer<ItemDropByWeight>::Weights weights;
		// Entries that could yield nothing are left out. If none remain, the weapon type still
		// gets a randomizer, built from no weights.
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
