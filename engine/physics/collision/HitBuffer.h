#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include <glm/geometric.hpp>

#include "engine/physics/collision/ColliderSpace.h"
#include "engine/physics/collision/Query.h"

// Helpers of queries, for the sources of this folder only.
namespace Talvaro
{

// A usable ray: its direction has a length of 1.
struct Line
{
	Vector3 origin;
	Vector3 direction;
	float length;
};

inline std::optional<Line> MakeLine(Vector3 origin, Vector3 direction, float length)
{
	const float size = glm::length(direction);
	if (!IsWithin(origin, 4.0f * LargestPosition) || !(size > 0.0f) || !std::isfinite(size) || !(length >= 0.0f))
		return std::nullopt;
	return Line{origin, direction / size, length};
}

// Fills the caller's buffer, nearest first; once it is full, nearer hits push out the farthest.
class HitBuffer
{
public:
	explicit HitBuffer(std::span<Hit> value) : hits(value) {}

	void Add(const Hit &hit)
	{
		if (count < hits.size())
		{
			hits[count++] = hit;
			if (count == hits.size())
				std::make_heap(hits.begin(), hits.end(), Nearer);
		}
		else if (count > 0 && Nearer(hit, hits[0]))
		{
			std::pop_heap(hits.begin(), hits.end(), Nearer);
			hits.back() = hit;
			std::push_heap(hits.begin(), hits.end(), Nearer);
		}
	}

	int Finish()
	{
		std::sort(hits.begin(), hits.begin() + static_cast<std::ptrdiff_t>(count), Nearer);
		return static_cast<int>(count);
	}

private:
	// Equal distances keep the order in which the colliders were made.
	static bool Nearer(const Hit &a, const Hit &b)
	{
		return a.distance != b.distance ? a.distance < b.distance : a.collider.Identity() < b.collider.Identity();
	}

	std::span<Hit> hits;
	std::size_t count = 0;
};

}
