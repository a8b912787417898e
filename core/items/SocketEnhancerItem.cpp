#include "core/items/SocketEnhancerItem.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void SocketEnhancerItem::Describe(ClassInfo<SocketEnhancerItem> &c)
{
	c.Base<BaseItem>();
	c.Fields<&SocketEnhancerItem::socketEnhanceEffect>();
}

}
