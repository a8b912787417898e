#include "world/buildings/WorkbenchEntity.h"

#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "engine/core/object/Describe.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void WorkbenchEntity::Describe(ClassInfo<WorkbenchEntity> &c)
{
	c.Base<BuildingEntity>();
	c.Fields<&WorkbenchEntity::itemCrafts>();
}

void WorkbenchEntity::Use(BasePlayerCharacterEntity &player)
{
	player.onShowWorkbench(this);
}

void WorkbenchEntity::PrepareRelatesData()
{
	BuildingEntity::PrepareRelatesData();
	std::vector<BaseItem *> items;
	for (const ItemCraft &craft : itemCrafts)
	{
		items.push_back(craft.craftingItem);
		for (const ItemAmount &requirement : craft.craftRequirements)
			items.push_back(requirement.item);
	}
	GameInstance::AddItems(items);
}

const std::map<int, const ItemCraft *> &WorkbenchEntity::CacheItemCrafts() const
{
	if (cacheItemCrafts.empty())
		for (const ItemCraft &craft : itemCrafts)
			if (craft.craftingItem)
				cacheItemCrafts[craft.craftingItem->DataId()] = &craft;
	return cacheItemCrafts;
}

void WorkbenchEntity::CraftItem(BasePlayerCharacterEntity &player, std::int32_t itemDataId) const
{
	const auto found = CacheItemCrafts().find(itemDataId);
	if (found == cacheItemCrafts.end())
		return;
	if (GameMessage refusal; found->second->CanCraft(player, refusal))
		found->second->CraftItem(player);
	else
		player.SendGameMessage(refusal);
}
}
