#pragma once

#include <map>

#include "core/items/ItemCraft.h"
#include "world/buildings/BuildingEntity.h"

namespace Talvaro
{

class BasePlayerCharacterEntity;

// A building at which players craft items.
class WorkbenchEntity : public BuildingEntity
{
public:
	static void Describe(ClassInfo<WorkbenchEntity> &c);

	std::vector<ItemCraft> itemCrafts;

	bool Activatable() const override { return true; }
	void Use(BasePlayerCharacterEntity &player) override; // shows what can be crafted
	void PrepareRelatesData() override;

	// The recipes by the data id of the item that they make. Of several for one item the last counts.
	const std::map<int, const ItemCraft *> &CacheItemCrafts() const;

	// Server: crafts the item, or tells the player what they lack. Ignores an item without a recipe here.
	void CraftItem(BasePlayerCharacterEntity &player, std::int32_t itemDataId) const;

protected:
	const char *UseAction() const override { return "UI_CRAFT"; }

private:
	mutable std::map<int, const ItemCraft *> cacheItemCrafts;
};

}
