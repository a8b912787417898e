#pragma once

#include <cstddef>
#include <cstdint>

namespace Talvaro
{

// Prefetches the cache lines of a memory range, for loops over more data than the CPU cache holds. The address is never
// dereferenced and may be invalid.
inline void Prefetch(const void *memory, std::size_t size = 1)
{
	const auto address = reinterpret_cast<std::uintptr_t>(memory);
	for (std::size_t i = 0; i < size; i += 64)
		__builtin_prefetch(reinterpret_cast<const void *>(address + i));
}

}
