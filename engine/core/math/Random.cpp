/*
 * Turns the output of one 64-bit engine into floats, integers and points. The numeric helpers draw
 * through NextUnit, which uses up queued values first, and the shape helpers build on them, so
 * queued values steer them too. SecureRandomBytes shares none of this state and draws from
 * libsodium.
 */
#include "engine/core/math/Random.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include <sodium.h>

namespace Talvaro
{

double Random::NextUnit()
{
	if (!queued.empty())
	{
		const double next = std::clamp(static_cast<double>(queued.back()), 0.0, 1.0);
		queued.pop_back();
		return next;
	}
	// Dividing the top 53 bits by 2^53 - 1 rather than 2^53 makes 1.0 reachable.
	constexpr double maxValue = static_cast<double>((std::uint64_t{1} << 53) - 1);
	return static_cast<double>(engine() >> 11) / maxValue;
}

float Random::Range(float low, float high)
{
	return static_cast<float>(low + (static_cast<double>(high) - low) * NextUnit());
}

int Random::Range(int low, int high)
{
	if (high <= low)
		return low;
	const auto count = static_cast<std::int64_t>(high) - low;
	const auto step = static_cast<std::int64_t>(NextUnit() * static_cast<double>(count));
	// A draw of 1.0 gives step == count: for Range(0, 6) that is 6, cut here to 5.
	return static_cast<int>(low + std::min(step, count - 1));
}

Vector3 Random::OnSphere()
{
	const float z = Range(-1.0f, 1.0f);
	const Vector2 around = OnCircle() * std::sqrt(std::max(0.0f, 1.0f - z * z));
	return {around.x, around.y, z};
}

Vector3 Random::InSphere()
{
	// A separate statement fixes the draw order: direction first, then radius.
	const Vector3 direction = OnSphere();
	return direction * std::cbrt(Value());
}

Vector2 Random::OnCircle()
{
	const float angle = Value() * 2.0f * 3.14159265f;
	return {std::cos(angle), std::sin(angle)};
}

Vector2 Random::InCircle()
{
	const Vector2 direction = OnCircle();
	return direction * std::sqrt(Value());
}

void Random::QueueValues(std::vector<float> values)
{
	std::reverse(values.begin(), values.end());
	queued = std::move(values);
}

void SecureRandomBytes(void *target, std::size_t count)
{
	static const bool isReady = sodium_init() >= 0;
	if (!isReady)
		std::abort(); // never fall back to a weaker source
	randombytes_buf(target, count);
}

}
