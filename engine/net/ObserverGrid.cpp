#include "engine/net/ObserverGrid.h"

#include <algorithm>
#include <cmath>

namespace Talvaro
{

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
	Entry &entry = entries[slot];
	entry = {object, entry.use + 1, position, range, 0};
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
	entry.position = position;
	if (IsWide(entry) || CellOf(position, 0, 0) == entry.cell)
		return;
	Leave(slot);
	Enter(slot);
}

bool ObserverGrid::IsInSight(const GridViewer &viewer, std::uint32_t slot, bool sawItBefore) const
{
	const Entry &entry = entries[slot];
	float range = RangeOf(entry);
	if (range <= 0.0f)
		return true;
	if (sawItBefore)
		range *= 1.15f; // nothing flickers at the edge
	return std::any_of(viewer.owned.begin(), viewer.owned.end(),
					   [&](std::uint32_t own)
					   {
						   const Vector3 way = entries[own].position - entry.position;
						   return own == slot || glm::dot(way, way) <= range * range;
					   });
}

// Worlds lie flat, either on the ground (x and z) or, in 2D, upright (x and y): adding y and z serves both, with cells
// that are larger than the range by the square root of 2.
std::uint64_t ObserverGrid::CellOf(Vector3 position, int x, int y) const
{
	const float size = usualRange * 1.4143f;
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
	if (IsWide(entry))
		return wide.push_back(slot);
	entry.cell = CellOf(entry.position, 0, 0);
	cells[entry.cell].push_back(slot);
}

void ObserverGrid::Leave(std::uint32_t slot)
{
	const Entry &entry = entries[slot];
	auto &list = IsWide(entry) ? wide : cells[entry.cell];
	const auto place = std::find(list.begin(), list.end(), slot);
	*place = list.back();
	list.pop_back();
	if (list.empty() && &list != &wide)
		cells.erase(entry.cell);
}

}
