#pragma once

#include <cstddef>
#include <cstdint>

namespace Talvaro
{

// Continues the 64-bit FNV-1a hash `digest` over `size` bytes.
inline std::uint64_t Fnv1a(std::uint64_t digest, const void *data, std::size_t size)
{
	const auto *bytes = static_cast<const unsigned char *>(data);
	for (std::size_t i = 0; i < size; ++i)
		digest = (digest ^ bytes[i]) * 0x100000001b3ull;
	return digest;
}

}
