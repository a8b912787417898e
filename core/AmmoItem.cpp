#include "core/AmmoItem.h"

#include "core/AmmoType.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void AmmoItem::Describe(ClassInfo<AmmoItem> &c)
{
	c.Base<BaseItem>();
	c.Field("ammoType", &AmmoItem::ammoType);
	c.Field("increaseDamages", &AmmoItem::increaseDamages);
}

}
