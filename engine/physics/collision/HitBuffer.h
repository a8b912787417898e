#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include <glm/geometric.hpp>

#include "engine/physics/collision/ColliderSpace.h"
#include "engine/physics/collision/Query.h"

// Helpers shared by the 2D and 3D queries. Internal to engine/physics.
namespace Talvaro
{

// A validated ray with a normalised direction.
struct RaySegment
{
	Vector3 origin;
	Vector3 direction;
	float length;
};

inline std::optional<RaySegment> MakeRaySegment(Vector3 origin, Vector3 direction, float length)
{
	const float size = glm::length(direction);
	if (!IsWithin(origin, 4.0f * MaxPosition) || !(size > 0.0f) || !std::isfinite(size) || !(length >= 0.0f))
		return std::nullopt;
	return RaySegment{origin, direction / size, length};
}

// Collects the nearest hits in the caller's buffer. Once full it is a max-heap, and a nearer hit evicts the farthest.
// Finish sorts by distance.
class HitBuffer
{
public:
	explicit HitBuffer(std::span<QueryHit> value) : hits(value) {}

	void Add(const QueryHit &hit)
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

	int Count() const { return static_cast<int>(count); }

	int Finish()
	{
		std::sort(hits.begin(), hits.begin() + static_cast<std::ptrdiff_t>(count), Nearer);
		return static_cast<int>(count);
	}

private:
	// Ties are broken by the colliders' creation order, which keeps results deterministic.
	static bool Nearer(const QueryHit &a, const QueryHit &b)
	{
		return a.distance != b.distance ? a.distance < b.distance : a.collider.Identity() < b.collider.Identity();
	}

	std::span<QueryHit> hits;
	std::size_t count = 0;
};

}
