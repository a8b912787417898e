#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "engine/core/Maths.h"

namespace Talvaro
{

// What one client sees, and from where.
struct GridViewer
{
	struct Seen
	{
		std::uint32_t slot;
		std::uint32_t use;
	};
	std::vector<std::uint8_t> sees; // by slot
	std::vector<Seen> list;
	std::vector<std::uint32_t> owned; // slots of the objects that it looks from
	double nextLook = 0.0;
	bool isNew = true;
};

// Finds out which objects lie near which others, so that a client costs what is around it and not what the world holds.
// Objects have slots; positions may be a fraction of a second old.
class ObserverGrid
{
public:
	struct Entry
	{
		void *object = nullptr; // none: free
		std::uint32_t use = 0;  // rises with each new object in this slot
		Vector3 position = Zero;
		float range = 0.0f; // from how far it is seen; 0: the usual range, below 0: from everywhere
		std::uint64_t cell = 0;
	};

	// The usual range: how large cells must be. 0 when everything is seen from everywhere.
	void SetRange(float value);
	float Range() const { return usualRange; }

	std::uint32_t Add(void *object, Vector3 position, float range);
	void Remove(std::uint32_t slot);
	void Move(std::uint32_t slot, Vector3 position);
	const Entry &At(std::uint32_t slot) const { return entries[slot]; }
	std::uint32_t SlotCount() const { return static_cast<std::uint32_t>(entries.size()); }

	// Whether the viewer sees it, from one of its own objects; a little further away when it saw it before.
	bool IsInSight(const GridViewer &viewer, std::uint32_t slot, bool sawItBefore) const;
	// All slots that come into question.
	template <class F> void VisitNear(const GridViewer &viewer, F visit) const
	{
		for (std::uint32_t slot : wide)
			visit(slot);
		if (usualRange > 0.0f)
			for (std::uint32_t own : viewer.owned)
				for (int x = -1; x <= 1; ++x)
					for (int y = -1; y <= 1; ++y)
						if (const auto found = cells.find(CellOf(entries[own].position, x, y)); found != cells.end())
							for (std::uint32_t slot : found->second)
								visit(slot);
	}

private:
	float RangeOf(const Entry &entry) const { return entry.range == 0.0f ? usualRange : entry.range; }
	bool IsWide(const Entry &entry) const { return RangeOf(entry) <= 0.0f || entry.range > usualRange; }
	std::uint64_t CellOf(Vector3 position, int x, int y) const;
	void Enter(std::uint32_t slot);
	void Leave(std::uint32_t slot);

	float usualRange = 0.0f;
	std::vector<Entry> entries;
	std::vector<std::uint32_t> free;
	std::vector<std::uint32_t> wide; // seen from further away than the cells reach
	std::unordered_map<std::uint64_t, std::vector<std::uint32_t>> cells;
};

}
