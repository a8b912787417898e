#pragma once

#include <vector>

#include "core/rules/Amounts.h"
#include "engine/core/content/Content.h"

namespace Talvaro
{

class ItemListTable;

// Starting gold and items of new characters.
class NewCharacterSetting : public Asset
{
public:
	static void Describe(ClassInfo<NewCharacterSetting> &c);
	int startGold = 0;
	std::vector<ItemListTable *> singleItemTables;
	std::vector<ItemListTable *> ammosTables;
	std::vector<ItemListTable *> junk_Food_Skill_BuildingsTables;
	std::vector<ItemListTable *> skillItemTables;
	std::vector<ItemListTable *> etcItemTables;
	std::vector<ItemAmount> startItems;
};

}
