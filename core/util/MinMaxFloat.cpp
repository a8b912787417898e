/*
 * Registers both ends of the range and rolls values with the current Application's random
 * generator.
 */
#include "core/util/MinMaxFloat.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void MinMaxFloat::Describe(ClassInfo<MinMaxFloat> &c)
{
	c.Fields<&MinMaxFloat::min, &MinMaxFloat::max>();
}

float MinMaxFloat::Random() const
{
	return Application::Current().random.Range(min, max);
}

}
