/*
 * Describes the tag string as the struct's main field.
 */
#include "core/scene/ObjectTag.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void ObjectTag::Describe(ClassInfo<ObjectTag> &c)
{
	c.MainField<&ObjectTag::tag>();
}

}
