#include "world/harvesting/Fishing_Main.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Fishing_Main::Describe(ClassInfo<Fishing_Main> &c)
{
	c.Base<Component>();
}

}
