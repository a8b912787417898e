#include "core/scene/ObjectTag.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void ObjectTag::Describe(ClassInfo<ObjectTag> &c)
{
	c.MainField("tag", &ObjectTag::tag);
}

}
