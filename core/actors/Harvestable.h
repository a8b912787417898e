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

// What a blow may bring, one of these each time.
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
	float damageEffectiveness = 0.0f; // factor of the weapon's harvest damage
	std::vector<ItemDropByWeight> items;
	static void Describe(ClassInfo<HarvestEffectiveness> &c);
};

// A tree, rock or plant that gives things to who has the right tool.
class Harvestable : public BaseGameData
{
public:
	static void Describe(ClassInfo<Harvestable> &c);

	std::vector<HarvestEffectiveness> harvestEffectivenesses;
	int maxHp = 0;
	int expPerDamage = 0; // when it is destroyed
	std::vector<ItemDrop> randomItems;
	ItemDropTable *itemDropTable = nullptr;
	std::uint8_t maxDropItems = 5;

	// By weapon type; what no listed weapon can do is not in them.
	const AmountMap<WeaponType, const HarvestEffectiveness *> &CacheHarvestEffectivenesses() const;
	const AmountMap<WeaponType, WeightedRandomizer<ItemDropByWeight>> &CacheHarvestItems() const;
	const std::vector<ItemDrop> &CacheRandomItems() const;
	// Drawn anew for each one that is destroyed.
	std::vector<ItemDrop> GetRandomItems() const;

private:
	void MakeCaches() const;

	mutable std::optional<AmountMap<WeaponType, const HarvestEffectiveness *>> cacheHarvestEffectivenesses;
	mutable std::optional<AmountMap<WeaponType, WeightedRandomizer<ItemDropByWeight>>> cacheHarvestItems;
	mutable std::optional<std::vector<ItemDrop>> cacheRandomItems;
};

}
