/*
 * Describes a shield, which adds no fields to its base.
 */
#include "core/ShieldItem.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void ShieldItem::Describe(ClassInfo<ShieldItem> &c)
{
	c.Base<BaseDefendEquipmentItem>();
}

}
