#pragma once

#include <vector>

#include "character/records/Shared.h"

namespace Talvaro
{

template <class T> class ClassInfo;
class CharacterItem;

// Filters items by item type.
struct ItemTypeFilter
{
	bool includeJunk = false;
	bool includeArmor = false;
	bool includeWeapon = false;
	bool includeShield = false;
	bool includePotion = false;
	bool includeAmmo = false;
	bool includeBuilding = false;
	bool includePet = false;
	bool includeSocketEnhancer = false;
	bool includeMount = false;
	bool includeSkill = false;
	bool includeFish = false; // anything that can be dismantled

	static void Describe(ClassInfo<ItemTypeFilter> &c);

	bool Filter(const Shared<CharacterItem> &item) const;
	std::vector<Shared<CharacterItem>> Filters(const std::vector<Shared<CharacterItem>> &list) const;
};

}
