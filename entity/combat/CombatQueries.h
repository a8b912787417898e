#pragma once

#include <cstddef>
#include <span>

#include "engine/physics/collision/Query.h"

// Physics queries for attacks and searches. They use the 2D or the 3D world, depending on the game's dimension.
namespace Talvaro
{

class Application;
class BaseGameEntity;

// The hits of one query, in a buffer leased from the peer for the lifetime of this object. Queries therefore don't
// allocate and may be nested, and characters need no buffers of their own.
class QueryResults
{
public:
	static constexpr std::size_t Capacity = 512; // further hits are dropped

	explicit QueryResults(Application &app);
	QueryResults(QueryResults &&other) noexcept;
	QueryResults &operator=(QueryResults &&) = delete;
	~QueryResults();

	std::span<QueryHit> Buffer() const { return {hits, Capacity}; }
	void SetCount(int value) { count = value; }

	int Count() const { return count; }
	QueryHit *begin() const { return hits; }
	QueryHit *end() const { return hits + count; }

private:
	struct Pool;

	Pool &pool;
	QueryHit *hits;
	int count = 0;
};

bool IsGame2D();

// The colliders within `distance` of `position`, unordered.
QueryResults OverlapObjects(Application &app, Vector3 position, float distance, LayerMask layers);
// The same, sorted by the distance to each collider's object, which replaces QueryHit::distance.
QueryResults SortedOverlapObjects(Application &app, Vector3 position, float distance, LayerMask layers);
// All hits of a ray, nearest first.
QueryResults RaycastObjects(Application &app, Vector3 origin, Vector3 direction, float distance, LayerMask layers);
// All colliders that a moving sphere touches, nearest first. Those that it overlaps at the start have distance 0.
QueryResults SweepObjects(Application &app, Vector3 origin, float radius, Vector3 direction, float distance,
						  LayerMask layers);

// A horizontal view cone, prepared once to test many positions. The angle must be less than half the field of view, so
// even 360 degrees exclude a position exactly behind. In 2D the entity's Direction2D replaces `forward`.
class ViewCone
{
public:
	ViewCone(const BaseGameEntity &entity, float fov);
	ViewCone(const BaseGameEntity &entity, float fov, Vector3 forward);

	bool Contains(Vector3 position) const;

private:
	Vector2 Project(Vector3 value) const { return {value.x, is2D ? value.y : value.z}; }

	bool is2D;
	Vector2 origin, direction;
	float minCosine;
};

bool IsPositionInFov(const BaseGameEntity &entity, float fov, Vector3 position);
bool IsPositionInFov(const BaseGameEntity &entity, float fov, Vector3 position, Vector3 forward);

}
