/*
 * Answers ray, sweep and overlap queries against the colliders of the 3D world and hooks the fixed
 * step into the frame. A query first checks its input, then calls Update for the wanted layers so
 * that moved colliders are seen, then lets the broadphase visit candidates and tests their exact
 * shapes. Single-hit queries shorten the search with each nearer hit, while those that fill a
 * buffer keep the full length. Colliders that are destroyed but still listed are skipped, and an
 * invalid query finds nothing.
 */
#include "engine/physics/dynamics3d/PhysicsWorld.h"

#include <algorithm>

#include <glm/geometric.hpp>

#include "engine/core/scene/Application.h"
#include "engine/physics/collision/HitBuffer.h"
#include "engine/physics/dynamics3d/Simulation.h"

namespace Talvaro
{

namespace
{

// Rays are clamped to the extent of the world.
constexpr float maxRayLength = 4.0f * MaxPosition;

// The broadphase of a sweep: a ray query against AABBs expanded by the shape's half extents.
template <class F>
void QuerySweep(const PhysicsWorld::Impl &space, const WorldShape &moving, Vector3 direction, float length,
				LayerMask layers, Triggers triggers, F &&visit)
{
	// The ray runs through the centre of the shape's bounds. A sphere of radius 0.5 becomes a ray
	// against bounds grown by 0.5 on each side, which can admit a collider that the exact Sweep
	// then rejects.
	const Aabb bounds = ComputeAabb(moving);
	space.QueryRay(bounds.Center(), direction, length, bounds.Size() * 0.5f, layers, triggers == Triggers::Report,
				   visit);
}

// Passes the shrinking `nearest` both to the exact test and back to the broadphase. With a hit at
// 3 on a sweep of 10, whatever lies beyond 3 needs no further look.
std::optional<QueryHit> SweepNearest(PhysicsWorld::Impl &space, const WorldShape &moving, Vector3 direction,
									 float length, LayerMask layers, Triggers triggers)
{
	const std::optional<RaySegment> ray =
		MakeRaySegment(ComputeAabb(moving).Center(), direction, std::min(length, maxRayLength));
	if (!ray)
		return std::nullopt;
	// Must come before the query, or colliders created or moved in this frame would be tested at
	// their old place.
	space.Update(layers);
	std::optional<QueryHit> best;
	float nearest = ray->length;
	QuerySweep(space, moving, ray->direction, nearest, layers, triggers,
			   [&](ColliderState &state)
			   {
				   ShapeHit contact;
				   // Only SweepResult::Hit counts, so an initial overlap is passed over. `!best`
				   // lets the first hit through even when it lies exactly at the full length,
				   // where `<` alone would refuse it.
				   if (!state.collider.IsDestroyed() &&
					   Sweep(moving, ray->direction, nearest, static_cast<ColliderState3D &>(state).shape, contact) ==
						   SweepResult::Hit &&
					   (!best || contact.distance < nearest))
				   {
					   nearest = contact.distance;
					   best = QueryHit{&state.collider, contact.point, contact.normal, contact.distance};
				   }
				   return nearest;
			   });
	return best;
}

// Unlike SweepNearest, returns the full length from each visit, because a near hit must not hide
// the ones behind it.
int SweepAll(PhysicsWorld::Impl &space, const WorldShape &moving, Vector3 direction, std::span<QueryHit> hits,
			 float length, LayerMask layers, Triggers triggers)
{
	const std::optional<RaySegment> ray =
		MakeRaySegment(ComputeAabb(moving).Center(), direction, std::min(length, maxRayLength));
	if (!ray)
		return 0;
	space.Update(layers);
	HitBuffer buffer(hits);
	QuerySweep(space, moving, ray->direction, ray->length, layers, triggers,
			   [&](ColliderState &state)
			   {
				   if (state.collider.IsDestroyed())
					   return ray->length;
				   ShapeHit contact;
				   // An initial overlap has no contact point of its own, so the start of the ray,
				   // the centre of the bounds, stands in for it.
				   const SweepResult result =
					   Sweep(moving, ray->direction, ray->length, static_cast<ColliderState3D &>(state).shape, contact);
				   if (result == SweepResult::Hit)
					   buffer.Add({&state.collider, contact.point, contact.normal, contact.distance});
				   else if (result == SweepResult::InitialOverlap)
					   buffer.Add({&state.collider, ray->origin, -ray->direction, 0.0f});
				   return ray->length;
			   });
	return buffer.Finish();
}

}

PhysicsWorld::PhysicsWorld(Application &app) : impl(std::make_unique<Impl>(app))
{
	// The callback captures `this`, so this world must stay at its address and exist for as long
	// as the application calls it.
	app.AddFrameCallback(FramePhase::Physics, [this] { impl->Step(); });
}

// Defined here, where Simulation.h makes Impl complete; unique_ptr can't destroy an incomplete
// type.
PhysicsWorld::~PhysicsWorld() = default;

std::optional<QueryHit> PhysicsWorld::Raycast(Vector3 origin, Vector3 direction, float length, LayerMask layers,
											  Triggers triggers)
{
	// The clamp turns the default infinite length into a finite one before the segment is made.
	const std::optional<RaySegment> ray = MakeRaySegment(origin, direction, std::min(length, maxRayLength));
	if (!ray)
		return std::nullopt;
	impl->Update(layers);
	std::optional<ShapeHit> best;
	Collider *collider = nullptr;
	float nearest = ray->length;
	// Zero extents make this a plain ray, where a sweep passes half the size of its bounds.
	impl->QueryRay(origin, ray->direction, nearest, Zero, layers, triggers == Triggers::Report,
				   [&](ColliderState &state)
				   {
					   const auto contact = RaycastShape(static_cast<ColliderState3D &>(state).shape, state.bounds,
														 origin, ray->direction, nearest);
					   // The same rule as in SweepNearest: the first contact always counts, later
					   // ones must be strictly nearer, so of two equal distances the first visited
					   // wins.
					   if (contact && (!best || contact->distance < nearest) && !state.collider.IsDestroyed())
					   {
						   best = contact;
						   nearest = contact->distance;
						   collider = &state.collider;
					   }
					   return nearest;
				   });
	if (!best)
		return std::nullopt;
	return QueryHit{collider, best->point, best->normal, best->distance};
}

int PhysicsWorld::RaycastAll(Vector3 origin, Vector3 direction, std::span<QueryHit> hits, float length,
							 LayerMask layers, Triggers triggers)
{
	const std::optional<RaySegment> ray = MakeRaySegment(origin, direction, std::min(length, maxRayLength));
	if (!ray)
		return 0;
	impl->Update(layers);
	HitBuffer buffer(hits);
	impl->QueryRay(origin, ray->direction, ray->length, Zero, layers, triggers == Triggers::Report,
				   [&](ColliderState &state)
				   {
					   const auto contact = RaycastShape(static_cast<ColliderState3D &>(state).shape, state.bounds,
														 origin, ray->direction, ray->length);
					   if (contact && !state.collider.IsDestroyed())
						   buffer.Add({&state.collider, contact->point, contact->normal, contact->distance});
					   return ray->length;
				   });
	return buffer.Finish();
}

std::optional<QueryHit> PhysicsWorld::SweepSphere(Vector3 center, float radius, Vector3 direction, float length,
												  LayerMask layers, Triggers triggers)
{
	return SweepNearest(*impl, MakeSphere(center, radius), direction, length, layers, triggers);
}

int PhysicsWorld::SweepSphereAll(Vector3 center, float radius, Vector3 direction, std::span<QueryHit> hits,
								 float length, LayerMask layers, Triggers triggers)
{
	return SweepAll(*impl, MakeSphere(center, radius), direction, hits, length, layers, triggers);
}

std::optional<QueryHit> PhysicsWorld::SweepBox(Vector3 center, Vector3 halfSize, const Quaternion &rotation,
											   Vector3 direction, float length, LayerMask layers, Triggers triggers)
{
	return SweepNearest(*impl, MakeBox(center, halfSize, rotation), direction, length, layers, triggers);
}

int PhysicsWorld::SweepBoxAll(Vector3 center, Vector3 halfSize, const Quaternion &rotation, Vector3 direction,
							  std::span<QueryHit> hits, float length, LayerMask layers, Triggers triggers)
{
	return SweepAll(*impl, MakeBox(center, halfSize, rotation), direction, hits, length, layers, triggers);
}

int PhysicsWorld::OverlapSphere(Vector3 center, float radius, std::span<QueryHit> hits, LayerMask layers,
								Triggers triggers)
{
	// Written as a negation so that a NaN radius is refused too, since comparisons with NaN are
	// false.
	if (!IsWithin(center, MaxPosition) || !(radius >= 0.0f))
		return 0;
	impl->Update(layers);
	HitBuffer buffer(hits);
	impl->QueryAabb({center - radius, center + radius}, layers, true, triggers == Triggers::Report,
					[&](ColliderState &state)
					{
						// The box query also returns colliders near the corners of the box,
						// outside the sphere, so the distance to the closest point decides.
						const auto point = ClosestPoint(static_cast<ColliderState3D &>(state).shape, center, radius);
						if (!point || state.collider.IsDestroyed())
							return;
						const Vector3 delta = *point - center;
						const float distanceSquared = glm::dot(delta, delta);
						if (distanceSquared > radius * radius)
							return;
						const float distance = std::sqrt(distanceSquared);
						// The normal points from the collider to the centre. With the centre at
						// height 1 and the closest point at height 0, delta is (0, -1, 0), the
						// normal (0, 1, 0) and the distance 1. A centre on or in the shape has
						// distance 0 and gets a zero normal, which avoids dividing by zero.
						buffer.Add({&state.collider, *point, distance > 0.0f ? -delta / distance : Zero, distance});
					});
	return buffer.Count();
}

Vector3 PhysicsWorld::Gravity() const
{
	return impl->gravity;
}

void PhysicsWorld::SetGravity(Vector3 value)
{
	// A value that is out of range is dropped without a message and the old gravity stays.
	if (IsWithin(value, MaxSpeed))
		impl->gravity = value;
}

void PhysicsWorld::SetLayersCollide(int a, int b, bool value)
{
	impl->SetLayersCollide(a, b, value);
}

}
