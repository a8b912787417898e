#include "world/harvesting/Fishing_Water.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Fishing_Water::Describe(ClassInfo<Fishing_Water> &c)
{
	c.Base<Component>();
	c.Fields<&Fishing_Water::canBeFished>();
}

}
