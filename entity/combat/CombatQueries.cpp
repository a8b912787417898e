#include "entity/combat/CombatQueries.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include <glm/geometric.hpp>

#include "core/game/GameInstance.h"
#include "core/util/PhysicUtils.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics2d/PhysicsWorld2D.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

struct QueryResults::Pool
{
	std::vector<std::unique_ptr<QueryHit[]>> available;

	QueryHit *Acquire()
	{
		if (available.empty())
			return new QueryHit[Capacity];
		QueryHit *buffer = available.back().release();
		available.pop_back();
		return buffer;
	}
};

QueryResults::QueryResults(Application &app) : pool(app.Get<Pool>()), hits(pool.Acquire()) {}

QueryResults::QueryResults(QueryResults &&other) noexcept
	: pool(other.pool), hits(std::exchange(other.hits, nullptr)), count(std::exchange(other.count, 0))
{
}

QueryResults::~QueryResults()
{
	if (hits)
		pool.available.emplace_back(hits);
}

bool IsGame2D()
{
	const GameInstance *instance = GameInstance::Singleton();
	return instance && instance->GetDimensionType() == DimensionType::Dimension2D;
}

QueryResults OverlapObjects(Application &app, Vector3 position, float distance, LayerMask layers)
{
	QueryResults results(app);
	results.SetCount(
		IsGame2D() ? app.Get<PhysicsWorld2D>().OverlapCircle(Vector2(position), distance, results.Buffer(), layers)
				   : app.Get<PhysicsWorld>().OverlapSphere(position, distance, results.Buffer(), layers));
	return results;
}

QueryResults SortedOverlapObjects(Application &app, Vector3 position, float distance, LayerMask layers)
{
	QueryResults results(app);
	const auto query = IsGame2D() ? PhysicUtils::SortedOverlapCircleNonAlloc : PhysicUtils::SortedOverlapSphereNonAlloc;
	results.SetCount(query(position, distance, results.Buffer(), layers));
	return results;
}

QueryResults RaycastObjects(Application &app, Vector3 origin, Vector3 direction, float distance, LayerMask layers)
{
	QueryResults results(app);
	results.SetCount(IsGame2D()
						 ? PhysicUtils::SortedRaycastNonAlloc2D(origin, direction, results.Buffer(), distance, layers)
						 : PhysicUtils::SortedRaycastNonAlloc3D(origin, direction, results.Buffer(), distance, layers));
	return results;
}

QueryResults SweepObjects(Application &app, Vector3 origin, float radius, Vector3 direction, float distance,
						  LayerMask layers)
{
	QueryResults results(app);
	const std::span<QueryHit> hits = results.Buffer();
	if (!IsGame2D())
	{
		results.SetCount(app.Get<PhysicsWorld>().SweepSphereAll(origin, radius, direction, hits, distance, layers));
		return results;
	}
	// The 2D world has no sweeps: a ray along the path, then the circle at its end.
	auto &physics = app.Get<PhysicsWorld2D>();
	const auto rayCount =
		static_cast<std::size_t>(physics.RaycastAll(Vector2(origin), Vector2(direction), hits, distance, layers));
	const Vector2 end(origin + Normalized(direction) * distance);
	const auto overlapCount =
		static_cast<std::size_t>(physics.OverlapCircle(end, radius, hits.subspan(rayCount), layers));
	for (QueryHit &hit : hits.subspan(rayCount, overlapCount))
		hit.distance = distance;
	results.SetCount(static_cast<int>(rayCount + overlapCount));
	return results;
}

ViewCone::ViewCone(const BaseGameEntity &entity, float fov) : ViewCone(entity, fov, entity.Self().Forward()) {}

ViewCone::ViewCone(const BaseGameEntity &entity, float fov, Vector3 forward)
	: is2D(IsGame2D()), origin(Project(entity.Position())), direction(is2D ? entity.Direction2D() : Project(forward)),
	  minCosine(fov > 360.0f ? -2.0f : std::cos(glm::radians(std::max(fov, 0.0f) * 0.5f)))
{
}

bool ViewCone::Contains(Vector3 position) const
{
	const Vector2 offset = Project(position) - origin;
	const float lengths = std::sqrt(glm::dot(offset, offset) * glm::dot(direction, direction));
	// The angle to a zero vector counts as 0.
	const float cosine = lengths > 1e-10f ? std::clamp(glm::dot(offset, direction) / lengths, -1.0f, 1.0f) : 1.0f;
	return cosine > minCosine;
}

bool IsPositionInFov(const BaseGameEntity &entity, float fov, Vector3 position)
{
	return ViewCone(entity, fov).Contains(position);
}

bool IsPositionInFov(const BaseGameEntity &entity, float fov, Vector3 position, Vector3 forward)
{
	return ViewCone(entity, fov, forward).Contains(position);
}

}
