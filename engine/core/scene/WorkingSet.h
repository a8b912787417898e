#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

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
		for (std::uintptr_t line = begin / LineSize * LineSize; line < begin + size; line += LineSize)
			if (std::ranges::find(lines, line) == lines.end())
				lines.push_back(line);
	}
	template <class... T> void Add(const T &...members) { (AddRange(&members, sizeof(T)), ...); }

	const std::vector<std::uintptr_t> &Lines() const { return lines; }

private:
	std::vector<std::uintptr_t> lines;
};

struct WorkingSets
{
	WorkingSet update, lateUpdate, physicsStep;
};

}
