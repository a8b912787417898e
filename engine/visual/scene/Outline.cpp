#include "engine/visual/scene/Outline.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Outline::Describe(ClassInfo<Outline> &c)
{
	c.Base<Visual>();
	c.Fields<&Outline::color, &Outline::width>();
}

}
