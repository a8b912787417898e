#include "engine/net/wire/WireTypes.h"

#include <algorithm>
#include <cmath>

namespace Talvaro
{

namespace
{

std::int8_t Quantize(float component)
{
	// Clamped, so that an out-of-range component or NaN cannot wrap around into another direction.
	const float scaled = component * 100.0f;
	return std::isnan(scaled) ? std::int8_t{0} : static_cast<std::int8_t>(std::clamp(scaled, -128.0f, 127.0f));
}

}

PackedDirection2D::PackedDirection2D(Vector2 direction) : x(Quantize(direction.x)), y(Quantize(direction.y)) {}

PackedDirection::PackedDirection(Vector3 direction)
	: x(Quantize(direction.x)), y(Quantize(direction.y)), z(Quantize(direction.z))
{
}

}
