/*
 * Describes a junk item, which adds no fields to BaseItem.
 */
#include "core/JunkItem.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void JunkItem::Describe(ClassInfo<JunkItem> &c)
{
	c.Base<BaseItem>();
}

}
