#include "core/BaseDefendEquipmentItem.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void BaseDefendEquipmentItem::Describe(ClassInfo<BaseDefendEquipmentItem> &c)
{
	c.Base<BaseEquipmentItem>();
	c.Field("armorAmount", &BaseDefendEquipmentItem::armorAmount);
}

}
