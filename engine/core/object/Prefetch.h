#pragma once

#include <cstddef>
#include <cstdint>

namespace Talvaro
{

// Large worlds don't fit into the processor's cache. What a loop needs soon is asked for early. The memory is not
// touched: any address will do.
inline void Fetch(const void *memory, std::size_t size = 1)
{
	const auto address = reinterpret_cast<std::uintptr_t>(memory);
	for (std::size_t i = 0; i < size; i += 64)
		__builtin_prefetch(reinterpret_cast<const void *>(address + i));
}

}
