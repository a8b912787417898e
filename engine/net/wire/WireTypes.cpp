#include "engine/net/wire/WireTypes.h"

#include <algorithm>
#include <cmath>

namespace Talvaro
{

namespace
{

std::int8_t Hundredths(float component)
{
	// Anything too long for a byte, or no number at all, must not wrap around into another direction.
	const float scaled = component * 100.0f;
	return std::isnan(scaled) ? std::int8_t{0} : static_cast<std::int8_t>(std::clamp(scaled, -128.0f, 127.0f));
}

}

PackedDirection2D::PackedDirection2D(Vector2 direction) : x(Hundredths(direction.x)), y(Hundredths(direction.y)) {}

PackedDirection::PackedDirection(Vector3 direction)
	: x(Hundredths(direction.x)), y(Hundredths(direction.y)), z(Hundredths(direction.z))
{
}

}
