#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>

// Conversions that clamp to the limits of the target type instead of wrapping.
namespace Talvaro
{

template <std::integral T> constexpr T Saturate(std::int64_t value)
{
	return static_cast<T>(
		std::clamp<std::int64_t>(value, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

// Rounds towards zero. NaN gives 0.
inline int TruncateToInt(float value)
{
	return std::isnan(value) ? 0 : Saturate<int>(static_cast<std::int64_t>(std::clamp(value, -4e9f, 4e9f)));
}

constexpr int SaturatingAdd(int a, std::int64_t b)
{
	return Saturate<int>(a + b);
}

}
