#include "core/items/BaseDefendEquipmentItem.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseDefendEquipmentItem::Describe(ClassInfo<BaseDefendEquipmentItem> &c)
{
	c.Base<BaseEquipmentItem>();
	c.Fields<&BaseDefendEquipmentItem::armorAmount>();
}

}
