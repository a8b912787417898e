/*
 * Appends strings and varints to the message, picking the shortest varint form whose range holds
 * the value.
 */
#include "engine/net/wire/NetWriter.h"

#include <bit>

namespace Talvaro
{

static_assert(std::endian::native == std::endian::little, "values are written in host byte order");

void NetWriter::String(std::string_view text)
{
	Value(static_cast<std::int32_t>(text.size()));
	WriteRaw(text.data(), text.size());
}

void NetWriter::PackedUnsigned(std::uint64_t value)
{
	const auto put = [this](auto... parts) { (bytes.push_back(static_cast<std::uint8_t>(parts)), ...); };
	if (value <= 240)
		put(value);
	else if (value <= 2287)
		put(241 + ((value - 240) >> 8), value - 240);
	else if (value <= 67823)
		put(249, (value - 2288) >> 8, value - 2288);
	else
	{
		// 67823 is the limit of the form above. Checking size < 8 first also keeps the shift below
		// 64 bits.
		int size = 3;
		while (size < 8 && value >> (8 * size))
			++size;
		put(247 + size);
		WriteRaw(&value, static_cast<std::size_t>(size));
	}
}

}
