/*
 * Describes an object tag by its single main field.
 */
#include "core/ObjectTag.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void ObjectTag::Describe(ClassInfo<ObjectTag> &c)
{
	c.MainField("tag", &ObjectTag::tag);
}

}
