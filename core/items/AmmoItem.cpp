#include "core/items/AmmoItem.h"

#include "core/items/AmmoType.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void AmmoItem::Describe(ClassInfo<AmmoItem> &c)
{
	c.Base<BaseItem>();
	c.Fields<&AmmoItem::ammoType, &AmmoItem::increaseDamages>();
}

}
