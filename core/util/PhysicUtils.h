#pragma once

#include <span>

#include "engine/physics/collision/Query.h"

namespace Talvaro
{

struct Ray;

// Physics queries of the current peer whose results come nearest first. Each fills the caller's buffer, which bounds
// the number of results, allocates nothing and returns the count. Triggers are reported.
namespace PhysicUtils
{

// Overlaps are ordered by the distance from `position` to each collider's object.
int SortedOverlapCircleNonAlloc(Vector3 position, float distance, std::span<QueryHit> colliders, LayerMask layerMask);
int SortedOverlapSphereNonAlloc(Vector3 position, float distance, std::span<QueryHit> colliders, LayerMask layerMask);

// Casts are ordered by hit distance. The 2D forms ignore z.
int SortedRaycastNonAlloc2D(Vector3 origin, Vector3 direction, std::span<QueryHit> hits, float distance,
							LayerMask layerMask);
int SortedRaycastNonAlloc2D(const Ray &ray, std::span<QueryHit> hits, float distance, LayerMask layerMask);
int SortedRaycastNonAlloc3D(Vector3 origin, Vector3 direction, std::span<QueryHit> hits, float distance,
							LayerMask layerMask);
int SortedRaycastNonAlloc3D(const Ray &ray, std::span<QueryHit> hits, float distance, LayerMask layerMask);
// A point query if `start` equals `end`.
int SortedLinecastNonAlloc2D(Vector3 start, Vector3 end, std::span<QueryHit> hits, LayerMask layerMask);

}

}
