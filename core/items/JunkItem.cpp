#include "core/items/JunkItem.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void JunkItem::Describe(ClassInfo<JunkItem> &c)
{
	c.Base<BaseItem>();
}

}
