/*
 * Describes a float range and draws random values from it with the application's shared random
 * generator.
 */
#include "core/MinMaxFloat.h"

#include "engine/core/Application.h"
#include "engine/core/Describe.h"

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
