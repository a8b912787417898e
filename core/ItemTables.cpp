/*
 * Describes two assets that each wrap one list, items in the first and skills in the second.
 */
#include "core/ItemTables.h"

#include "core/BaseItem.h"
#include "core/BaseSkill.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void ItemListTable::Describe(ClassInfo<ItemListTable> &c)
{
	c.Base<Asset>();
	c.Field("tableItems", &ItemListTable::tableItems);
}

void SkillTable::Describe(ClassInfo<SkillTable> &c)
{
	c.Base<Asset>();
	c.Field("skills", &SkillTable::skills);
}

}
