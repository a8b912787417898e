#include "engine/physics/dynamics3d/CapsuleMover.h"

#include <algorithm>
#include <cmath>

#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/dynamics3d/Simulation.h"

namespace Talvaro
{

namespace
{

constexpr float Gap = 0.01f; // kept to everything, so that the next sweep begins outside
constexpr int MostTurns = 4; // along walls and into corners in one move

}

void CapsuleMover::Describe(ClassInfo<CapsuleMover> &c)
{
	c.Base<Component>();
	c.Field("maxSlope", &CapsuleMover::maxSlope);
	c.Field("maxStep", &CapsuleMover::maxStep);
}

void CapsuleMover::OnCreate()
{
	Self().GetOrAdd<CapsuleCollider>();
}

Vector3 CapsuleMover::Move(Vector3 distance)
{
	const ColliderState *own = ColliderSpace::StateOf(Self().GetOrAdd<CapsuleCollider>());
	if (!own || !IsWithin(distance, LargestPosition))
		return Zero;
	PhysicsWorld::Inner &space = App().Get<PhysicsWorld>().GetInner();
	space.Update();
	Solid capsule = static_cast<const SolidState *>(own)->solid;
	const Vector3 start = capsule.a;
	const float steepest = std::cos(glm::radians(maxSlope));

	// The nearest solid thing on the way, its own body left out.
	const auto sweep = [&](Vector3 way) -> std::optional<Contact>
	{
		const float length = glm::length(way);
		if (length <= 1.0e-6f)
			return std::nullopt;
		const Vector3 direction = way / length;
		const Bounds bounds = BoundsOf(capsule);
		std::optional<Contact> best;
		float reach = length + Gap;
		space.VisitRay(bounds.Center(), direction, reach, bounds.Size() * 0.5f, space.LayersMeeting(own->layer), false,
					   [&](ColliderState &state)
					   {
						   Contact contact;
						   if (&state != own && !(own->body && own->body == state.body) &&
							   !state.collider.IsDestroyed() &&
							   Sweep(capsule, direction, reach, static_cast<SolidState &>(state).solid, contact) ==
								   SweepResult::Hit &&
							   (!best || contact.distance < best->distance))
						   {
							   best = contact;
							   reach = contact.distance;
						   }
						   return reach;
					   });
		return best;
	};
	const auto shift = [&](Vector3 way)
	{
		capsule.a += way;
		capsule.b += way;
	};
	// As far as it is free; returns what stopped it.
	const auto go = [&](Vector3 way)
	{
		const std::optional<Contact> hit = sweep(way);
		shift(hit ? Normalized(way) * std::max(0.0f, hit->distance - Gap) : way);
		return hit;
	};
	const auto slide = [&](Vector3 way)
	{
		for (int turn = 0; turn < MostTurns && glm::dot(way, way) > 1.0e-8f; ++turn)
		{
			const Vector3 before = capsule.a;
			const std::optional<Contact> hit = go(way);
			if (!hit)
				return;
			way -= capsule.a - before;
			Vector3 normal = hit->normal;
			if (normal.y > 0.0f && normal.y < steepest) // too steep to climb: a wall
				normal = Normalized({normal.x, 0.0f, normal.z});
			way -= normal * std::min(0.0f, glm::dot(way, normal));
		}
	};

	// The round foot of a capsule touches the edge of a step aslant: then what lies behind the edge counts.
	const auto canStand = [&](const Contact &ground)
	{
		if (ground.normal.y >= steepest)
			return true;
		const Vector3 behind = ground.point - Normalized({ground.normal.x, 0.0f, ground.normal.z}) * 0.03f;
		const auto top = App().Get<PhysicsWorld>().Ray(behind + Up * 0.1f, -Up, 0.2f, space.LayersMeeting(own->layer),
													   Triggers::Ignore);
		return ground.normal.y > 0.0f && top && top->normal.y >= steepest;
	};

	// Up over steps, along, and down again; without a step in the way the same as going straight on.
	const Vector3 along{distance.x, 0.0f, distance.z};
	const bool steps = isGrounded && distance.y <= 0.0f && along != Zero;
	const float before = capsule.a.y;
	go(Up * (std::max(0.0f, distance.y) + (steps ? maxStep : 0.0f)));
	const float risen = steps ? capsule.a.y - before : 0.0f;
	slide(along);
	isGrounded = false;
	if (distance.y <= 0.0f)
	{
		const Vector3 high = capsule.a;
		std::optional<Contact> ground = go(Up * std::min(distance.y - risen - (steps ? maxStep : 0.0f), -2.0f * Gap));
		isGrounded = ground && canStand(*ground);
		if (!ground && steps) // over an edge: it falls as told and no farther
		{
			shift(high - capsule.a);
			go(Up * (distance.y - risen));
		}
		else if (ground && !isGrounded) // down a slope that is too steep to stand on
		{
			const Vector3 rest = Up * (distance.y - risen - (capsule.a.y - high.y));
			go(rest - ground->normal * std::min(0.0f, glm::dot(rest, ground->normal)));
		}
	}

	const Vector3 moved = capsule.a - start;
	SetPosition(Position() + moved);
	return moved;
}

}
