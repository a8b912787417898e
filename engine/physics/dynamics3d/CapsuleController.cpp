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

constexpr float skinWidth = 0.01f;    // kept to all surfaces, so that the next sweep doesn't start in penetration
constexpr int maxSlideIterations = 4; // per move

// The controller's capsule during one move. The collider follows at the end.
class MovingCapsule
{
public:
	MovingCapsule(PhysicsWorld &world, const ColliderState3D &own, float maxSlope)
		: world(world), own(own), shape(own.shape), minGroundNormalY(std::cos(glm::radians(maxSlope)))
	{
	}

	Vector3 Position() const { return shape.a; }
	void Shift(Vector3 delta)
	{
		shape.a += delta;
		shape.b += delta;
	}

	// Moves up to the first hit and returns that hit.
	std::optional<ShapeHit> Advance(Vector3 delta)
	{
		const std::optional<ShapeHit> hit = FirstHit(delta);
		Shift(hit ? Normalized(delta) * std::max(0.0f, hit->distance - skinWidth) : delta);
		return hit;
	}

	// Collide and slide.
	void Slide(Vector3 delta)
	{
		for (int iteration = 0; iteration < maxSlideIterations && glm::dot(delta, delta) > 1.0e-8f; ++iteration)
		{
			const Vector3 before = Position();
			const std::optional<ShapeHit> hit = Advance(delta);
			if (!hit)
				return;
			delta -= Position() - before;
			Vector3 normal = hit->normal;
			if (normal.y > 0.0f && normal.y < minGroundNormalY) // too steep to climb: treat it as a wall
				normal = Normalized({normal.x, 0.0f, normal.z});
			delta -= normal * std::min(0.0f, glm::dot(delta, normal));
		}
	}

	bool CanStandOn(const ShapeHit &ground) const
	{
		if (ground.normal.y >= minGroundNormalY)
			return true;
		// On the edge of a step the contact normal is slanted, so raycast the surface behind the edge.
		const Vector3 behind = ground.point - Normalized({ground.normal.x, 0.0f, ground.normal.z}) * 0.03f;
		const auto top =
			world.Raycast(behind + Up * 0.1f, -Up, 0.2f, world.GetImpl().CollisionMask(own.layer), Triggers::Ignore);
		return ground.normal.y > 0.0f && top && top->normal.y >= minGroundNormalY;
	}

private:
	// The first solid hit along a displacement, ignoring the colliders of its own body.
	std::optional<ShapeHit> FirstHit(Vector3 delta) const
	{
		const float length = glm::length(delta);
		if (length <= 1.0e-6f)
			return std::nullopt;
		const Vector3 direction = delta / length;
		const Aabb bounds = ComputeAabb(shape);
		std::optional<ShapeHit> best;
		float maxDistance = length + skinWidth;
		PhysicsWorld::Impl &space = world.GetImpl();
		space.QueryRay(
			bounds.Center(), direction, maxDistance, bounds.Size() * 0.5f, space.CollisionMask(own.layer), false,
			[&](ColliderState &state)
			{
				ShapeHit contact;
				if (&state != &own && !(own.body && own.body == state.body) && !state.collider.IsDestroyed() &&
					Sweep(shape, direction, maxDistance, static_cast<ColliderState3D &>(state).shape, contact) ==
						SweepResult::Hit &&
					(!best || contact.distance < best->distance))
				{
					best = contact;
					maxDistance = contact.distance;
				}
				return maxDistance;
			});
		return best;
	}

	PhysicsWorld &world;
	const ColliderState3D &own;
	WorldShape shape;
	const float minGroundNormalY;
};

}

void CapsuleController::Describe(ClassInfo<CapsuleController> &c)
{
	c.Base<Component>();
	c.Fields<&CapsuleController::maxSlope, &CapsuleController::maxStep>();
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
	auto &world = App().Get<PhysicsWorld>();
	world.GetImpl().Update();
	MovingCapsule capsule(world, static_cast<const ColliderState3D &>(*own), maxSlope);
	const Vector3 start = capsule.Position();

	// Three passes for stepping: up by the step height, forward, and down again.
	const Vector3 horizontal{distance.x, 0.0f, distance.z};
	const bool canStep = isGrounded && distance.y <= 0.0f && horizontal != Zero;
	const float stepHeight = canStep ? maxStep : 0.0f;
	capsule.Advance(Up * (std::max(0.0f, distance.y) + stepHeight));
	const float risen = canStep ? capsule.Position().y - start.y : 0.0f;
	capsule.Slide(horizontal);
	isGrounded = false;
	if (distance.y <= 0.0f)
	{
		const Vector3 high = capsule.Position();
		const float fall = distance.y - risen;
		const std::optional<ShapeHit> ground = capsule.Advance(Up * std::min(fall - stepHeight, -2.0f * skinWidth));
		isGrounded = ground && capsule.CanStandOn(*ground);
		if (!ground && canStep) // walked off a ledge: don't snap down, fall by the requested distance only
		{
			capsule.Shift(high - capsule.Position());
			capsule.Advance(Up * fall);
		}
		else if (ground && !isGrounded) // slide down a slope that is too steep to stand on
		{
			const Vector3 remaining = Up * (fall - (capsule.Position().y - high.y));
			capsule.Advance(remaining - ground->normal * std::min(0.0f, glm::dot(remaining, ground->normal)));
		}
	}

	const Vector3 moved = capsule.Position() - start;
	SetPosition(Position() + moved);
	return moved;
}

}
