/*
 * Holds the reading steps that are not templates: checked counts, strings, floats with an optional
 * range check, and varints. They take their bytes through ReadBytes, so a short message ends in
 * Fail.
 */
#include "engine/net/wire/NetReader.h"

#include <cmath>
#include <limits>

namespace Talvaro
{

NetReader NetReader::OwningCopy() const
{
	NetReader copy = *this;
	copy.storage = std::make_shared<const std::vector<std::uint8_t>>(remaining.begin(), remaining.end());
	// The copied span still points at the caller's bytes until it is redirected to the new buffer.
	copy.remaining = *copy.storage;
	return copy;
}

int NetReader::ReadCount(std::size_t minElementSize)
{
	const auto count = Read<std::int32_t>();
	if (count <= 0)
		return 0;
	// Dividing avoids an overflowing product. With 10 bytes left and entries of at least 2, a
	// count of 6 fails.
	if (static_cast<std::size_t>(count) > remaining.size() / minElementSize)
	{
		Fail();
		return 0;
	}
	return count;
}

void NetReader::String(std::string &text)
{
	const auto bytes = ReadBytes(static_cast<std::size_t>(ReadCount()));
	text.assign(bytes.begin(), bytes.end());
}

void NetReader::ReadFloats(float *values, int count)
{
	ReadRaw(values, sizeof(float) * static_cast<std::size_t>(count));
	if (!rejectsNonFinite)
		return;
	// Vectors also have a limit: squares of far positions overflow in physics and rendering.
	const float max = count > 1 ? 1e6f : std::numeric_limits<float>::max();
	for (int i = 0; i < count; ++i)
		if (!(std::abs(values[i]) <= max)) // false for NaN
		{
			Fail();
			std::memset(values, 0, sizeof(float) * static_cast<std::size_t>(count));
			return;
		}
}

std::uint64_t NetReader::PackedUnsigned()
{
	const auto first = Read<std::uint8_t>();
	if (first <= 240)
		return first;
	if (first <= 249)
	{
		const auto tail = ReadBytes(first == 249 ? 2 : 1);
		if (tail.empty())
			return 0;
		// For example, 242 followed by 10 gives 240 + 256 + 10 = 506.
		return first == 249 ? 2288 + 256 * tail[0] + tail[1] : 240 + 256 * (first - 241) + tail[0];
	}
	std::uint64_t value = 0;
	ReadRaw(&value, first - 247u);
	return value;
}

}
