#include "entity/combat/UnHittable.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void UnHittable::Describe(ClassInfo<UnHittable> &c)
{
	c.Base<Component>();
}

}
