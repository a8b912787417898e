#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/core/object/Prefetch.h"

namespace Talvaro
{

// The cache lines that a component's callback reads in every frame. The scheduler prefetches them while it still runs
// the components before it, so that their misses overlap. They are never dereferenced: a stale one only wastes time.
class WorkingSet
{
public:
	static constexpr std::size_t LineSize = 64;

	void AddRange(const void *memory, std::size_t size)
	{
		const auto begin = reinterpret_cast<std::uintptr_t>(memory);
		if (offsets.empty())
			first = begin / LineSize;
		for (std::uintptr_t line = begin / LineSize; line * LineSize < begin + size; ++line)
			if (const auto offset = static_cast<std::int32_t>(line - first);
				first + static_cast<std::uintptr_t>(offset) == line &&
				std::ranges::find(offsets, offset) == offsets.end())
				offsets.push_back(offset);
	}
	template <class... T> void Add(const T &...members) { (AddRange(&members, sizeof(T)), ...); }

	// Two steps, so that this list isn't missing itself.
	void PrefetchOffsets() const { Prefetch(offsets.data(), offsets.size() * sizeof(std::int32_t)); }
	void PrefetchLines() const
	{
		for (const std::int32_t offset : offsets)
			Prefetch(reinterpret_cast<const void *>((first + static_cast<std::uintptr_t>(offset)) * LineSize));
	}

private:
	std::uintptr_t first = 0;          // counted in lines, like the offsets from it
	std::vector<std::int32_t> offsets; // half the size of addresses; memory too far away for them is left out
};

struct WorkingSets
{
	WorkingSet update, lateUpdate, physicsStep;
};

}
