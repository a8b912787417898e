#include "engine/physics/dynamics3d/CapsuleController.h"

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

constexpr float SkinWidth = 0.01f;    // kept to all surfaces, so that the next sweep doesn't start in penetration
constexpr int MaxSlideIterations = 4; // collide-and-slide iterations per move

}

void CapsuleController::Describe(ClassInfo<CapsuleController> &c)
{
	c.Base<Component>();
	c.Field("maxSlope", &CapsuleController::maxSlope);
	c.Field("maxStep", &CapsuleController::maxStep);
}

void CapsuleController::OnCreate()
{
	Self().GetOrAdd<CapsuleCollider>();
}

Vector3 CapsuleController::Move(Vector3 distance)
{
	const ColliderState *own = ColliderSpace::StateOf(Self().GetOrAdd<CapsuleCollider>());
	if (!own || !IsWithin(distance, MaxPosition))
		return Zero;
	PhysicsWorld::Impl &space = App().Get<PhysicsWorld>().GetImpl();
	space.Update();
	WorldShape capsule = static_cast<const ColliderState3D *>(own)->shape;
	const Vector3 start = capsule.a;
	const float minGroundNormalY = std::cos(glm::radians(maxSlope));

	// The first solid hit along a displacement, ignoring the colliders of its own body.
	const auto sweep = [&](Vector3 delta) -> std::optional<ShapeHit>
	{
		const float length = glm::length(delta);
		if (length <= 1.0e-6f)
			return std::nullopt;
		const Vector3 direction = delta / length;
		const Aabb bounds = ComputeAabb(capsule);
		std::optional<ShapeHit> best;
		float maxDistance = length + SkinWidth;
		space.QueryRay(
			bounds.Center(), direction, maxDistance, bounds.Size() * 0.5f, space.CollisionMask(own->layer), false,
			[&](ColliderState &state)
			{
				ShapeHit contact;
				if (&state != own && !(own->body && own->body == state.body) && !state.collider.IsDestroyed() &&
					Sweep(capsule, direction, maxDistance, static_cast<ColliderState3D &>(state).shape, contact) ==
						SweepResult::Hit &&
					(!best || contact.distance < best->distance))
				{
					best = contact;
					maxDistance = contact.distance;
				}
				return maxDistance;
			});
		return best;
	};
	const auto shift = [&](Vector3 delta)
	{
		capsule.a += delta;
		capsule.b += delta;
	};
	// Moves up to the first hit and returns that hit.
	const auto advance = [&](Vector3 delta)
	{
		const std::optional<ShapeHit> hit = sweep(delta);
		shift(hit ? Normalized(delta) * std::max(0.0f, hit->distance - SkinWidth) : delta);
		return hit;
	};
	const auto slide = [&](Vector3 delta)
	{
		for (int iteration = 0; iteration < MaxSlideIterations && glm::dot(delta, delta) > 1.0e-8f; ++iteration)
		{
			const Vector3 before = capsule.a;
			const std::optional<ShapeHit> hit = advance(delta);
			if (!hit)
				return;
			delta -= capsule.a - before;
			Vector3 normal = hit->normal;
			if (normal.y > 0.0f && normal.y < minGroundNormalY) // too steep to climb: treat it as a wall
				normal = Normalized({normal.x, 0.0f, normal.z});
			delta -= normal * std::min(0.0f, glm::dot(delta, normal));
		}
	};

	// On the edge of a step the capsule's contact normal is slanted, so raycast the surface behind the edge.
	const auto canStand = [&](const ShapeHit &ground)
	{
		if (ground.normal.y >= minGroundNormalY)
			return true;
		const Vector3 behind = ground.point - Normalized({ground.normal.x, 0.0f, ground.normal.z}) * 0.03f;
		const auto top = App().Get<PhysicsWorld>().Raycast(behind + Up * 0.1f, -Up, 0.2f,
														   space.CollisionMask(own->layer), Triggers::Ignore);
		return ground.normal.y > 0.0f && top && top->normal.y >= minGroundNormalY;
	};

	// Three passes for stepping: up by the step height, forward, and down again.
	const Vector3 horizontal{distance.x, 0.0f, distance.z};
	const bool canStep = isGrounded && distance.y <= 0.0f && horizontal != Zero;
	const float before = capsule.a.y;
	advance(Up * (std::max(0.0f, distance.y) + (canStep ? maxStep : 0.0f)));
	const float risen = canStep ? capsule.a.y - before : 0.0f;
	slide(horizontal);
	isGrounded = false;
	if (distance.y <= 0.0f)
	{
		const Vector3 high = capsule.a;
		std::optional<ShapeHit> ground =
			advance(Up * std::min(distance.y - risen - (canStep ? maxStep : 0.0f), -2.0f * SkinWidth));
		isGrounded = ground && canStand(*ground);
		if (!ground && canStep) // walked off a ledge: don't snap down, fall by the requested distance only
		{
			shift(high - capsule.a);
			advance(Up * (distance.y - risen));
		}
		else if (ground && !isGrounded) // slide down a slope that is too steep to stand on
		{
			const Vector3 remaining = Up * (distance.y - risen - (capsule.a.y - high.y));
			advance(remaining - ground->normal * std::min(0.0f, glm::dot(remaining, ground->normal)));
		}
	}

	const Vector3 moved = capsule.a - start;
	SetPosition(Position() + moved);
	return moved;
}

}
