#include "core/util/MinMaxFloat.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void MinMaxFloat::Describe(ClassInfo<MinMaxFloat> &c)
{
	c.Field("min", &MinMaxFloat::min);
	c.Field("max", &MinMaxFloat::max);
}

float MinMaxFloat::Random() const
{
	return Application::Current().random.Range(min, max);
}

}
