#include "core/util/PhysicUtils.h"

#include <algorithm>

#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics2d/PhysicsWorld2D.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/visual/scene/Camera.h"

namespace Talvaro::PhysicUtils
{

namespace
{

// Replaces each hit's distance with that of its object, and sorts by it.
int SortByObjectDistance(Vector3 position, std::span<QueryHit> buffer, int count)
{
	const std::span<QueryHit> hits = buffer.first(static_cast<std::size_t>(count));
	for (QueryHit &hit : hits)
		hit.distance = Distance(position, hit.Object()->Position());
	std::sort(hits.begin(), hits.end(), [](const QueryHit &a, const QueryHit &b) { return a.distance < b.distance; });
	return count;
}

}

int SortedOverlapCircleNonAlloc(Vector3 position, float distance, std::span<QueryHit> colliders, LayerMask layerMask)
{
	auto &physics = Application::Current().Get<PhysicsWorld2D>();
	return SortByObjectDistance(position, colliders,
								physics.OverlapCircle(Vector2(position), distance, colliders, layerMask));
}

int SortedOverlapSphereNonAlloc(Vector3 position, float distance, std::span<QueryHit> colliders, LayerMask layerMask)
{
	auto &physics = Application::Current().Get<PhysicsWorld>();
	return SortByObjectDistance(position, colliders, physics.OverlapSphere(position, distance, colliders, layerMask));
}

int SortedRaycastNonAlloc2D(Vector3 origin, Vector3 direction, std::span<QueryHit> hits, float distance,
							LayerMask layerMask)
{
	auto &physics = Application::Current().Get<PhysicsWorld2D>();
	return physics.RaycastAll(Vector2(origin), Vector2(direction), hits, distance, layerMask);
}

int SortedRaycastNonAlloc2D(const Ray &ray, std::span<QueryHit> hits, float distance, LayerMask layerMask)
{
	return SortedRaycastNonAlloc2D(ray.origin, ray.direction, hits, distance, layerMask);
}

int SortedRaycastNonAlloc3D(Vector3 origin, Vector3 direction, std::span<QueryHit> hits, float distance,
							LayerMask layerMask)
{
	return Application::Current().Get<PhysicsWorld>().RaycastAll(origin, direction, hits, distance, layerMask);
}

int SortedRaycastNonAlloc3D(const Ray &ray, std::span<QueryHit> hits, float distance, LayerMask layerMask)
{
	return SortedRaycastNonAlloc3D(ray.origin, ray.direction, hits, distance, layerMask);
}

int SortedLinecastNonAlloc2D(Vector3 start, Vector3 end, std::span<QueryHit> hits, LayerMask layerMask)
{
	return Application::Current().Get<PhysicsWorld2D>().LinecastAll(Vector2(start), Vector2(end), hits, layerMask);
}

}
