#include "core/items/ItemTypeFilter.h"

#include "character/inventory/CharacterItem.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemExtension.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void ItemTypeFilter::Describe(ClassInfo<ItemTypeFilter> &c)
{
	c.Fields<&ItemTypeFilter::includeJunk, &ItemTypeFilter::includeArmor, &ItemTypeFilter::includeWeapon,
			 &ItemTypeFilter::includeShield, &ItemTypeFilter::includePotion, &ItemTypeFilter::includeAmmo,
			 &ItemTypeFilter::includeBuilding, &ItemTypeFilter::includePet, &ItemTypeFilter::includeSocketEnhancer,
			 &ItemTypeFilter::includeMount, &ItemTypeFilter::includeSkill, &ItemTypeFilter::includeFish>();
}

bool ItemTypeFilter::Filter(const Shared<CharacterItem> &characterItem) const
{
	if (IsEmptySlot(characterItem))
		return false;
	const BaseItem &item = *characterItem->GetItem();
	const bool includes[] = {includeJunk,           includeArmor, includeWeapon,   includeShield,
							 includePotion,         includeAmmo,  includeBuilding, includePet,
							 includeSocketEnhancer, includeMount, includeSkill};
	static_assert(std::size(includes) == static_cast<int>(ItemType::Skill) + 1); // by item type
	return includes[static_cast<int>(item.GetItemType())] || (includeFish && ItemExtension::IsFish(item));
}

std::vector<Shared<CharacterItem>> ItemTypeFilter::Filters(const std::vector<Shared<CharacterItem>> &list) const
{
	std::vector<Shared<CharacterItem>> result;
	for (const Shared<CharacterItem> &item : list)
		if (Filter(item))
			result.push_back(item);
	return result;
}

}
