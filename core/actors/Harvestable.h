#pragma once

#include <cstdint>
#include <optional>

#include "core/game/BaseGameData.h"
#include "core/items/ItemDrop.h"
#include "core/rules/AmountMap.h"
#include "core/util/WeightedRandomizer.h"

namespace Talvaro
{

class WeaponType;

// An entry of a weighted table, see CacheHarvestItems. A hit yields nothing.
struct ItemDropByWeight
{
	BaseItem *item = nullptr;
	float amountPerDamage = 0.0f;
	int randomWeight = 0;
	static void Describe(ClassInfo<ItemDropByWeight> &c);
};

struct HarvestEffectiveness
{
	WeaponType *weaponType = nullptr;
	float damageEffectiveness = 0.0f; // multiplies the weapon's harvest damage
	std::vector<ItemDropByWeight> items;
	static void Describe(ClassInfo<HarvestEffectiveness> &c);
};

// A resource node, such as a tree, rock or plant. Only suitable weapon types damage it. It drops its random items when
// it breaks.
class Harvestable : public BaseGameData
{
public:
	static void Describe(ClassInfo<Harvestable> &c);

	std::vector<HarvestEffectiveness> harvestEffectivenesses;
	int maxHp = 0;
	int expPerDamage = 0; // granted on destruction
	std::vector<ItemDrop> randomItems;
	ItemDropTable *itemDropTable = nullptr;
	std::uint8_t maxDropItems = 5;

	// By weapon type. Entries without a weapon type or without effectiveness are omitted.
	const AmountMap<WeaponType, const HarvestEffectiveness *> &CacheHarvestEffectivenesses() const;
	const AmountMap<WeaponType, WeightedRandomizer<ItemDropByWeight>> &CacheHarvestItems() const;
	const std::vector<ItemDrop> &CacheRandomItems() const;
	// Rolls the drops of one destroyed node.
	std::vector<ItemDrop> GetRandomItems() const;

private:
	void BuildCaches() const;

	mutable std::optional<AmountMap<WeaponType, const HarvestEffectiveness *>> cacheHarvestEffectivenesses;
	mutable std::optional<AmountMap<WeaponType, WeightedRandomizer<ItemDropByWeight>>> cacheHarvestItems;
	mutable std::optional<std::vector<ItemDrop>> cacheRandomItems;
};

}
