#pragma once

#include <algorithm>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

// What one client sees, and from where: slots of the grid, in order.
struct GridViewer
{
	std::vector<std::uint32_t> seen;
	std::vector<std::uint32_t> owned; // that it looks from
	double nextLook = 0.0;

	bool Sees(std::uint32_t slot) const { return std::binary_search(seen.begin(), seen.end(), slot); }
};

// Finds out which objects lie near which others, so that a client costs what is around it and not what the world holds.
// Objects have slots; positions may be a fraction of a second old.
class ObserverGrid
{
public:
	// The usual range: how large cells must be. 0 when everything is seen from everywhere.
	void SetRange(float value);

	// `range`: from how far the object is seen; 0: the usual range, below 0: from everywhere.
	std::uint32_t Add(void *object, Vector3 position, float range);
	void Remove(std::uint32_t slot);
	void Move(std::uint32_t slot, Vector3 position);
	void *Object(std::uint32_t slot) const { return entries[slot].object; }
	std::uint32_t SlotCount() const { return static_cast<std::uint32_t>(entries.size()); }

	bool IsInSight(const GridViewer &viewer, std::uint32_t slot) const;
	// All slots in sight, in order; and those at the edge, which are shown on when they were seen before: nothing
	// flickers.
	void Look(const GridViewer &viewer, std::vector<std::uint32_t> &inside, std::vector<std::uint32_t> &edge) const;

private:
	struct Item // side by side in a cell, for a quick look
	{
		Vector3 position = Zero;
		float range = 0.0f;
		std::uint32_t slot = 0;
	};
	struct Entry
	{
		void *object = nullptr; // none: free
		std::uint64_t cell = 0;
		std::uint32_t place = 0; // in the cell
		Item item;
	};

	bool IsSeenEverywhere(const Item &item) const
	{
		return item.range < 0.0f || (item.range == 0.0f && usualRange <= 0.0f);
	}
	// Seen from further away than the cells reach.
	bool IsWide(const Item &item) const { return usualRange <= 0.0f || item.range < 0.0f || item.range > usualRange; }
	std::uint64_t CellOf(Vector3 position, int x, int y) const;
	std::vector<Item> &ListOf(const Entry &entry) { return IsWide(entry.item) ? wide : cells[entry.cell]; }
	void Enter(std::uint32_t slot);
	void Leave(std::uint32_t slot);
	float Nearness(const Item &item, Vector3 from) const;

	float usualRange = 0.0f;
	std::vector<Entry> entries;
	std::vector<std::uint32_t> free;
	std::vector<Item> wide;
	std::unordered_map<std::uint64_t, std::vector<Item>> cells;
};

}
