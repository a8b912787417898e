#pragma once

#include <algorithm>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

// One client's area of interest, as grid slots.
struct AreaOfInterest
{
	std::vector<std::uint32_t> visible; // sorted
	std::vector<std::uint32_t> waiting; // in range, but yet to be shown; the next one is the last
	std::vector<std::uint32_t> owned;   // its viewpoints
	double nextUpdateTime = 0.0;

	bool IsVisible(std::uint32_t slot) const { return std::binary_search(visible.begin(), visible.end(), slot); }
};

// A spatial hash grid for interest management: a client's cost depends on the objects near it, not on the size of the
// world. Objects are addressed by slot. Their positions may be a fraction of a second old.
class ObserverGrid
{
public:
	// Sets the default range, which determines the cell size. 0: unlimited.
	void SetRange(float value);

	// Returns the object's slot. `range` is its visibility distance; 0: the default, negative: unlimited.
	std::uint32_t Add(void *object, Vector3 position, float range);
	void Remove(std::uint32_t slot);
	void Move(std::uint32_t slot, Vector3 position);
	void *ObjectAt(std::uint32_t slot) const { return entries[slot].object; }
	std::uint32_t SlotCount() const { return static_cast<std::uint32_t>(entries.size()); }

	bool IsInRange(const AreaOfInterest &area, std::uint32_t slot) const;
	// Fills two sorted lists: the slots in range, and those in the hysteresis band just outside it. The latter stay
	// visible if they already were, which prevents flicker at the boundary.
	void Query(const AreaOfInterest &area, std::vector<std::uint32_t> &inside, std::vector<std::uint32_t> &edge) const;

private:
	struct Item // stored contiguously per cell for fast queries
	{
		Vector3 position = Zero;
		float range = 0.0f;
		std::uint32_t slot = 0;
	};
	struct Entry
	{
		void *object = nullptr; // null if the slot is free
		std::uint64_t cell = 0;
		std::uint32_t index = 0; // within the cell
		Item item;
	};

	bool IsAlwaysVisible(const Item &item) const
	{
		return item.range < 0.0f || (item.range == 0.0f && defaultRange <= 0.0f);
	}
	// Its range exceeds the neighbouring cells, so every query tests it.
	bool IsLongRange(const Item &item) const
	{
		return defaultRange <= 0.0f || item.range < 0.0f || item.range > defaultRange;
	}
	std::uint64_t CellOf(Vector3 position, int x, int y) const;
	std::vector<Item> &ListOf(const Entry &entry)
	{
		return IsLongRange(entry.item) ? longRangeItems : cells[entry.cell];
	}
	void Link(std::uint32_t slot);
	void Unlink(std::uint32_t slot);
	float RelativeDistanceSquared(const Item &item, Vector3 from) const;

	float defaultRange = 0.0f;
	std::vector<Entry> entries;
	std::vector<std::uint32_t> freeSlots;
	std::vector<Item> longRangeItems;
	std::unordered_map<std::uint64_t, std::vector<Item>> cells;
};

}
