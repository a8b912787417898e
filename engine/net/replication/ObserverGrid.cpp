#include "engine/net/replication/ObserverGrid.h"

#include <cmath>

namespace Talvaro
{

namespace
{

constexpr float edgeWidth = 1.15f; // times the range

void SortOnce(std::vector<std::uint32_t> &slots)
{
	std::sort(slots.begin(), slots.end());
	slots.erase(std::unique(slots.begin(), slots.end()), slots.end());
}

}

void ObserverGrid::SetRange(float value)
{
	if (value == usualRange)
		return;
	for (std::uint32_t slot = 0; slot < entries.size(); ++slot)
		if (entries[slot].object)
			Leave(slot);
	usualRange = value;
	for (std::uint32_t slot = 0; slot < entries.size(); ++slot)
		if (entries[slot].object)
			Enter(slot);
}

std::uint32_t ObserverGrid::Add(void *object, Vector3 position, float range)
{
	if (free.empty())
	{
		free.push_back(static_cast<std::uint32_t>(entries.size()));
		entries.emplace_back();
	}
	const std::uint32_t slot = free.back();
	free.pop_back();
	entries[slot] = {object, 0, 0, {position, range, slot}};
	Enter(slot);
	return slot;
}

void ObserverGrid::Remove(std::uint32_t slot)
{
	Leave(slot);
	entries[slot].object = nullptr;
	free.push_back(slot);
}

void ObserverGrid::Move(std::uint32_t slot, Vector3 position)
{
	Entry &entry = entries[slot];
	if (position == entry.item.position)
		return;
	if (!IsWide(entry.item) && CellOf(position, 0, 0) != entry.cell)
	{
		Leave(slot);
		entry.item.position = position;
		Enter(slot);
		return;
	}
	entry.item.position = position;
	ListOf(entry)[entry.place].position = position;
}

// 0 at the object, 1 at the border of its range.
float ObserverGrid::Nearness(const Item &item, Vector3 from) const
{
	const float range = item.range == 0.0f ? usualRange : item.range;
	const Vector3 way = from - item.position;
	return range <= 0.0f ? 0.0f : glm::dot(way, way) / (range * range);
}

bool ObserverGrid::IsInSight(const GridViewer &viewer, std::uint32_t slot) const
{
	const Item &item = entries[slot].item;
	if (IsSeenEverywhere(item))
		return true;
	return std::any_of(viewer.owned.begin(), viewer.owned.end(),
					   [&](std::uint32_t own)
					   { return own == slot || Nearness(item, entries[own].item.position) <= 1.0f; });
}

void ObserverGrid::Look(const GridViewer &viewer, std::vector<std::uint32_t> &inside,
						std::vector<std::uint32_t> &edge) const
{
	inside = viewer.owned;
	edge.clear();
	const auto look = [&](const Item &item, Vector3 from)
	{
		const float nearness = Nearness(item, from);
		if (nearness <= 1.0f)
			inside.push_back(item.slot);
		else if (nearness <= edgeWidth * edgeWidth)
			edge.push_back(item.slot);
	};
	for (const Item &item : wide)
		if (IsSeenEverywhere(item))
			inside.push_back(item.slot);
		else
			for (std::uint32_t own : viewer.owned)
				look(item, entries[own].item.position);
	for (std::uint32_t own : viewer.owned)
	{
		const Vector3 from = entries[own].item.position;
		for (int x = -1; usualRange > 0.0f && x <= 1; ++x)
			for (int y = -1; y <= 1; ++y)
				if (const auto found = cells.find(CellOf(from, x, y)); found != cells.end())
					for (const Item &item : found->second)
						look(item, from);
	}
	SortOnce(inside);
	SortOnce(edge);
}

// Worlds lie flat, either on the ground (x and z) or, in 2D, upright (x and y): adding y and z serves both, with cells
// that are larger than the range by the square root of 2.
std::uint64_t ObserverGrid::CellOf(Vector3 position, int x, int y) const
{
	const float size = usualRange * 1.4143f * edgeWidth;
	const auto part = [&](float value, int step)
	{
		const float cell = std::isfinite(value) ? std::clamp(std::floor(value / size), -1e9f, 1e9f) : 0.0f;
		return static_cast<std::uint32_t>(static_cast<std::int32_t>(cell) + step);
	};
	return std::uint64_t{part(position.x, x)} << 32 | part(position.y + position.z, y);
}

void ObserverGrid::Enter(std::uint32_t slot)
{
	Entry &entry = entries[slot];
	if (!IsWide(entry.item))
		entry.cell = CellOf(entry.item.position, 0, 0);
	auto &list = ListOf(entry);
	entry.place = static_cast<std::uint32_t>(list.size());
	list.push_back(entry.item);
}

void ObserverGrid::Leave(std::uint32_t slot)
{
	const Entry &entry = entries[slot];
	auto &list = ListOf(entry);
	list[entry.place] = list.back();
	entries[list.back().slot].place = entry.place;
	list.pop_back();
	if (list.empty() && &list != &wide)
		cells.erase(entry.cell);
}

}
