#include "core/items/ShieldItem.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void ShieldItem::Describe(ClassInfo<ShieldItem> &c)
{
	c.Base<BaseDefendEquipmentItem>();
}

}
