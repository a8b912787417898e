#include "core/rules/BaseGameplayRule.h"

#include "core/items/BaseItem.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void NpcSellItem::Describe(ClassInfo<NpcSellItem> &c)
{
	c.Fields<&NpcSellItem::item, &NpcSellItem::sellPrice>();
}

void BaseGameplayRule::Describe(ClassInfo<BaseGameplayRule> &c)
{
	c.Base<Asset>();
}

}
