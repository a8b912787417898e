#include "engine/net/wire/NetReader.h"

#include <cmath>

namespace Talvaro
{

NetReader NetReader::Keep() const
{
	NetReader copy = *this;
	copy.kept = std::make_shared<const std::vector<std::uint8_t>>(rest.begin(), rest.end());
	copy.rest = *copy.kept;
	return copy;
}

int NetReader::Count(std::size_t bytesOfEach)
{
	const auto count = Read<std::int32_t>();
	if (count <= 0)
		return 0;
	if (static_cast<std::size_t>(count) > rest.size() / bytesOfEach)
	{
		Fail();
		return 0;
	}
	return count;
}

void NetReader::Text(std::string &text)
{
	const auto bytes = Take(static_cast<std::size_t>(Count()));
	text.assign(bytes.begin(), bytes.end());
}

void NetReader::Floats(float *values, int count)
{
	Raw(values, sizeof(float) * static_cast<std::size_t>(count));
	if (!refuseNonFinite)
		return;
	for (int i = 0; i < count; ++i)
		if (!std::isfinite(values[i]))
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
		const auto more = Take(first == 249 ? 2 : 1);
		if (more.empty())
			return 0;
		return first == 249 ? 2288 + 256 * more[0] + more[1] : 240 + 256 * (first - 241) + more[0];
	}
	std::uint64_t value = 0;
	Raw(&value, first - 247u);
	return value;
}

}
