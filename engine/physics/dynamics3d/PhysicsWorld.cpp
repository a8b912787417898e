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

// No ray is longer than the world.
constexpr float LongestRay = 4.0f * LargestPosition;

// The visits of a sweep take the shape's own size into account.
template <class F>
void VisitSweep(const PhysicsWorld::Inner &space, const Solid &moving, Vector3 direction, float length,
				LayerMask layers, Triggers triggers, F &&visit)
{
	const Bounds bounds = BoundsOf(moving);
	space.VisitRay(bounds.Center(), direction, length, bounds.Size() * 0.5f, layers, triggers == Triggers::Report,
				   visit);
}

std::optional<Hit> SweepNearest(PhysicsWorld::Inner &space, const Solid &moving, Vector3 direction, float length,
								LayerMask layers, Triggers triggers)
{
	const std::optional<Line> line = MakeLine(BoundsOf(moving).Center(), direction, std::min(length, LongestRay));
	if (!line)
		return std::nullopt;
	space.Update();
	std::optional<Hit> best;
	float nearest = line->length;
	VisitSweep(space, moving, line->direction, nearest, layers, triggers,
			   [&](ColliderState &state)
			   {
				   Contact contact;
				   if (!state.collider.IsDestroyed() &&
					   Sweep(moving, line->direction, nearest, static_cast<SolidState &>(state).solid, contact) ==
						   SweepResult::Hit &&
					   (!best || contact.distance < nearest))
				   {
					   nearest = contact.distance;
					   best = Hit{&state.collider, contact.point, contact.normal, contact.distance};
				   }
				   return nearest;
			   });
	return best;
}

int SweepEvery(PhysicsWorld::Inner &space, const Solid &moving, Vector3 direction, std::span<Hit> hits, float length,
			   LayerMask layers, Triggers triggers)
{
	const std::optional<Line> line = MakeLine(BoundsOf(moving).Center(), direction, std::min(length, LongestRay));
	if (!line)
		return 0;
	space.Update();
	HitBuffer buffer(hits);
	VisitSweep(space, moving, line->direction, line->length, layers, triggers,
			   [&](ColliderState &state)
			   {
				   if (state.collider.IsDestroyed())
					   return line->length;
				   Contact contact;
				   const SweepResult result =
					   Sweep(moving, line->direction, line->length, static_cast<SolidState &>(state).solid, contact);
				   if (result == SweepResult::Hit)
					   buffer.Add({&state.collider, contact.point, contact.normal, contact.distance});
				   else if (result == SweepResult::Inside)
					   buffer.Add({&state.collider, line->origin, -line->direction, 0.0f});
				   return line->length;
			   });
	return buffer.Finish();
}

}

PhysicsWorld::PhysicsWorld(Application &app) : inner(std::make_unique<Inner>(app))
{
	app.AddWork(FramePart::Physics, [this] { inner->Step(); });
}

PhysicsWorld::~PhysicsWorld() = default;

std::optional<Hit> PhysicsWorld::Ray(Vector3 origin, Vector3 direction, float length, LayerMask layers,
									 Triggers triggers)
{
	const std::optional<Line> line = MakeLine(origin, direction, std::min(length, LongestRay));
	if (!line)
		return std::nullopt;
	inner->Update();
	std::optional<Contact> best;
	Collider *collider = nullptr;
	float nearest = line->length;
	inner->VisitRay(origin, line->direction, nearest, Zero, layers, triggers == Triggers::Report,
					[&](ColliderState &state)
					{
						const auto contact = RayAgainst(static_cast<SolidState &>(state).solid, state.bounds, origin,
														line->direction, nearest);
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
	return Hit{collider, best->point, best->normal, best->distance};
}

int PhysicsWorld::RayAll(Vector3 origin, Vector3 direction, std::span<Hit> hits, float length, LayerMask layers,
						 Triggers triggers)
{
	const std::optional<Line> line = MakeLine(origin, direction, std::min(length, LongestRay));
	if (!line)
		return 0;
	inner->Update();
	HitBuffer buffer(hits);
	inner->VisitRay(origin, line->direction, line->length, Zero, layers, triggers == Triggers::Report,
					[&](ColliderState &state)
					{
						const auto contact = RayAgainst(static_cast<SolidState &>(state).solid, state.bounds, origin,
														line->direction, line->length);
						if (contact && !state.collider.IsDestroyed())
							buffer.Add({&state.collider, contact->point, contact->normal, contact->distance});
						return line->length;
					});
	return buffer.Finish();
}

std::optional<Hit> PhysicsWorld::SweepSphere(Vector3 center, float radius, Vector3 direction, float length,
											 LayerMask layers, Triggers triggers)
{
	return SweepNearest(*inner, MakeSphere(center, radius), direction, length, layers, triggers);
}

int PhysicsWorld::SweepSphereAll(Vector3 center, float radius, Vector3 direction, std::span<Hit> hits, float length,
								 LayerMask layers, Triggers triggers)
{
	return SweepEvery(*inner, MakeSphere(center, radius), direction, hits, length, layers, triggers);
}

std::optional<Hit> PhysicsWorld::SweepBox(Vector3 center, Vector3 halfSize, const Quaternion &rotation,
										  Vector3 direction, float length, LayerMask layers, Triggers triggers)
{
	return SweepNearest(*inner, MakeBox(center, halfSize, rotation), direction, length, layers, triggers);
}

int PhysicsWorld::SweepBoxAll(Vector3 center, Vector3 halfSize, const Quaternion &rotation, Vector3 direction,
							  std::span<Hit> hits, float length, LayerMask layers, Triggers triggers)
{
	return SweepEvery(*inner, MakeBox(center, halfSize, rotation), direction, hits, length, layers, triggers);
}

int PhysicsWorld::OverlapSphere(Vector3 center, float radius, std::span<Hit> hits, LayerMask layers, Triggers triggers)
{
	if (!IsWithin(center, LargestPosition) || !(radius >= 0.0f))
		return 0;
	inner->Update();
	int count = 0;
	inner->Visit({center - radius, center + radius}, layers, true, triggers == Triggers::Report,
				 [&](ColliderState &state)
				 {
					 if (count == static_cast<int>(hits.size()))
						 return;
					 const auto point = ClosestPoint(static_cast<SolidState &>(state).solid, center, radius);
					 if (!point || state.collider.IsDestroyed())
						 return;
					 const Vector3 way = *point - center;
					 const float square = glm::dot(way, way);
					 if (square > radius * radius)
						 return;
					 const float distance = std::sqrt(square);
					 hits[static_cast<std::size_t>(count++)] = {&state.collider, *point,
																distance > 0.0f ? -way / distance : Zero, distance};
				 });
	return count;
}

Vector3 PhysicsWorld::Gravity() const
{
	return inner->gravity;
}

void PhysicsWorld::SetGravity(Vector3 value)
{
	if (IsWithin(value, LargestSpeed))
		inner->gravity = value;
}

bool PhysicsWorld::LayersMeet(int a, int b) const
{
	return inner->LayersMeet(a, b);
}
void PhysicsWorld::SetLayersMeet(int a, int b, bool value)
{
	inner->SetLayersMeet(a, b, value);
}

}
