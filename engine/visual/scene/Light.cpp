#include "engine/visual/scene/Light.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Light::Describe(ClassInfo<Light> &c)
{
	c.Base<Visual>();
	c.Fields<&Light::kind, &Light::color, &Light::intensity, &Light::range, &Light::castsShadows>();
}

}
