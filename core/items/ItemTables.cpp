#include "core/items/ItemTables.h"

#include "core/items/BaseItem.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void ItemListTable::Describe(ClassInfo<ItemListTable> &c)
{
	c.Base<Asset>();
	c.Fields<&ItemListTable::tableItems>();
}

void SkillTable::Describe(ClassInfo<SkillTable> &c)
{
	c.Base<Asset>();
	c.Fields<&SkillTable::skills>();
}

}
