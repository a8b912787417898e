/*
 * Sorts objects into lists by grid cell, so that a query for a client reads just the cells around
 * its own objects plus one list of long-range items. An occupied slot's item exists twice: in its
 * entry, and as a copy in the list that ListOf chooses, at entry.index. Link and Unlink keep the
 * two in step, and Move updates both. Which list and cell an item belongs to depends on
 * defaultRange, so that value may change only while nothing is linked.
 */
#include "engine/net/replication/ObserverGrid.h"

#include <cmath>

namespace Talvaro
{

namespace
{

constexpr float hysteresis = 1.15f; // an observed object stays visible up to this multiple of its range

void SortUnique(std::vector<std::uint32_t> &slots)
{
	if (!std::is_sorted(slots.begin(), slots.end()))
		std::sort(slots.begin(), slots.end());
	slots.erase(std::unique(slots.begin(), slots.end()), slots.end());
}

}

void ObserverGrid::SetRange(float value)
{
	if (value == defaultRange)
		return;
	// Unlink finds an item through the old range, so all items must leave their lists before the
	// range changes.
	for (std::uint32_t slot = 0; slot < entries.size(); ++slot)
		if (entries[slot].object)
			Unlink(slot);
	defaultRange = value;
	for (std::uint32_t slot = 0; slot < entries.size(); ++slot)
		if (entries[slot].object)
			Link(slot);
}

std::uint32_t ObserverGrid::Add(void *object, Vector3 position, float range)
{
	// A new slot goes through the free list too, so both cases continue alike. Freed slots are
	// reused, the last one first.
	if (freeSlots.empty())
	{
		freeSlots.push_back(static_cast<std::uint32_t>(entries.size()));
		entries.emplace_back();
	}
	const std::uint32_t slot = freeSlots.back();
	freeSlots.pop_back();
	entries[slot] = {object, 0, 0, {position, range, slot}};
	Link(slot);
	return slot;
}

void ObserverGrid::Remove(std::uint32_t slot)
{
	// Unlink needs the entry's item and index, so it comes before the slot is offered for reuse.
	Unlink(slot);
	entries[slot].object = nullptr;
	freeSlots.push_back(slot);
}

void ObserverGrid::Move(std::uint32_t slot, Vector3 position)
{
	Entry &entry = entries[slot];
	if (position == entry.item.position)
		return;
	// Long-range items have no cell, so they can move anywhere in place. The others are relinked
	// only when they cross a cell border.
	if (!IsLongRange(entry.item) && CellOf(position, 0, 0) != entry.cell)
	{
		Unlink(slot);
		entry.item.position = position;
		Link(slot);
		return;
	}
	entry.item.position = position;
	// Query tests this copy, while IsInRange and the viewpoints use the one in the entry.
	ListOf(entry)[entry.index].position = position;
}

// Squared distance relative to the item's range: 0 at the object, 1 at the limit.
float ObserverGrid::RelativeDistanceSquared(const Item &item, Vector3 from) const
{
	const float range = item.range == 0.0f ? defaultRange : item.range;
	const Vector3 offset = from - item.position;
	return range <= 0.0f ? 0.0f : glm::dot(offset, offset) / (range * range);
}

bool ObserverGrid::IsInRange(const AreaOfInterest &area, std::uint32_t slot) const
{
	const Item &item = entries[slot].item;
	if (IsAlwaysVisible(item))
		return true;
	return std::any_of(area.owned.begin(), area.owned.end(),
					   [&](std::uint32_t own)
					   { return own == slot || RelativeDistanceSquared(item, entries[own].item.position) <= 1.0f; });
}

void ObserverGrid::Query(const AreaOfInterest &area, std::vector<std::uint32_t> &inside,
						 std::vector<std::uint32_t> &edge) const
{
	inside.clear();
	edge.clear();
	// With a range of 100, an object at 110 has a relative square of 1.21. That is above 1 but
	// below 1.15 squared, 1.3225, so it goes to the edge list.
	const auto classify = [&](const Item &item, Vector3 from)
	{
		const float distanceSquared = RelativeDistanceSquared(item, from);
		if (distanceSquared <= 1.0f)
			inside.push_back(item.slot);
		else if (distanceSquared <= hysteresis * hysteresis)
			edge.push_back(item.slot);
	};
	for (const Item &item : longRangeItems)
		if (IsAlwaysVisible(item))
			inside.push_back(item.slot);
		else
			for (std::uint32_t own : area.owned)
				classify(item, entries[own].item.position);
	// Without a default range every item is in longRangeItems, and the cell size would be 0, so
	// the cells are skipped.
	for (std::uint32_t own : area.owned)
	{
		const Vector3 from = entries[own].item.position;
		for (int x = -1; defaultRange > 0.0f && x <= 1; ++x)
			for (int y = -1; y <= 1; ++y)
				if (const auto found = cells.find(CellOf(from, x, y)); found != cells.end())
					for (const Item &item : found->second)
						classify(item, from);
	}
	// Several viewpoints can find the same item. A slot can still be in both lists, if it is in
	// range of one viewpoint and in the band of another.
	SortUnique(inside);
	SortUnique(edge);
	// An own object with a NaN position fails every distance comparison, so it is added here.
	// Inserting at the lower bound keeps the list sorted.
	for (std::uint32_t own : area.owned)
		if (const auto at = std::lower_bound(inside.begin(), inside.end(), own); at == inside.end() || *at != own)
			inside.insert(at, own);
}

// Worlds are flat: in the x-z plane in 3D, in the x-y plane in 2D. Using y + z as the second axis serves both, provided
// that cells are larger than the range by a factor of sqrt(2).
std::uint64_t ObserverGrid::CellOf(Vector3 position, int x, int y) const
{
	// The hysteresis factor makes the band fit into the neighbouring cells as well. For a range of
	// 100 the size is about 162.64, and an object 115 away differs by at most 162.63 in y + z.
	const float size = defaultRange * 1.4143f * hysteresis;
	const auto coordinate = [&](float value, int step)
	{
		// The clamp keeps the conversion to an integer defined, with room for the step.
		const float cell = std::isfinite(value) ? std::clamp(std::floor(value / size), -1e9f, 1e9f) : 0.0f;
		return static_cast<std::uint32_t>(static_cast<std::int32_t>(cell) + step);
	};
	return std::uint64_t{coordinate(position.x, x)} << 32 | coordinate(position.y + position.z, y);
}

void ObserverGrid::Link(std::uint32_t slot)
{
	Entry &entry = entries[slot];
	if (!IsLongRange(entry.item))
		entry.cell = CellOf(entry.item.position, 0, 0);
	auto &list = ListOf(entry);
	entry.index = static_cast<std::uint32_t>(list.size());
	list.push_back(entry.item);
}

void ObserverGrid::Unlink(std::uint32_t slot)
{
	const Entry &entry = entries[slot];
	auto &list = ListOf(entry);
	// The last item fills the gap, and its entry learns the new index. This also works if the
	// removed item is the last one itself.
	list[entry.index] = list.back();
	entries[list.back().slot].index = entry.index;
	list.pop_back();
	if (list.empty() && &list != &longRangeItems)
		cells.erase(entry.cell);
}

}
