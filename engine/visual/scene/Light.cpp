#include "engine/visual/scene/Light.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Light::Describe(ClassInfo<Light> &c)
{
	c.Base<Visual>();
	c.Field("kind", &Light::kind);
	c.Field("color", &Light::color);
	c.Field("intensity", &Light::intensity);
	c.Field("range", &Light::range);
	c.Field("castsShadows", &Light::castsShadows);
}

}
