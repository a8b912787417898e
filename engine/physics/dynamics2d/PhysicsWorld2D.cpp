#include "engine/physics/dynamics2d/PhysicsWorld2D.h"

#include <box2d/b2_distance.h>

#include "engine/core/scene/Application.h"
#include "engine/physics/collision/Geometry.h"
#include "engine/physics/collision/HitBuffer.h"
#include "engine/physics/dynamics2d/Simulation2D.h"

namespace Talvaro
{

namespace
{

constexpr float maxRayLength = 4.0f * MaxPosition;

Vector3 ToVector3(const b2Vec2 &value)
{
	return {value.x, value.y, 0.0f};
}

// The point of a piece closest to `point` (GJK, by b2Distance), or `point` itself if it is inside.
b2Vec2 ClosestPoint(const ConvexPiece &piece, const b2Vec2 &point)
{
	b2DistanceInput input;
	input.proxyA.Set(piece.points.data(), static_cast<int32>(piece.points.size()), piece.radius);
	input.proxyB.Set(&point, 1, 0.0f);
	input.transformA.SetIdentity();
	input.transformB.SetIdentity();
	input.useRadii = true;
	b2SimplexCache cache;
	cache.count = 0;
	b2DistanceOutput output;
	b2Distance(&output, &cache, &input);
	return output.distance <= 0.0f ? point : output.pointA;
}

bool IsInside(const ColliderState2D &state, Vector2 point)
{
	for (const ConvexPiece &piece : state.pieces)
		if (ClosestPoint(piece, {point.x, point.y}) == b2Vec2(point.x, point.y))
			return true;
	return false;
}

std::optional<ShapeHit> RaycastPolygon(const ConvexPiece &piece, Vector2 origin, Vector2 direction, float length)
{
	float enter = 0.0f, leave = length;
	b2Vec2 normal(0.0f, 0.0f);
	const b2Vec2 from(origin.x, origin.y), delta(direction.x, direction.y);
	for (std::size_t i = 0; i < piece.points.size(); ++i)
	{
		const b2Vec2 side = piece.points[(i + 1) % piece.points.size()] - piece.points[i];
		const b2Vec2 out(side.y, -side.x);
		const float height = b2Dot(out, from - piece.points[i]), speed = b2Dot(out, delta);
		if (speed == 0.0f)
		{
			if (height > 0.0f)
				return std::nullopt;
			continue;
		}
		const float t = -height / speed;
		if (speed < 0.0f && t > enter)
		{
			enter = t;
			normal = out;
		}
		else if (speed > 0.0f)
			leave = std::min(leave, t);
		if (enter > leave)
			return std::nullopt;
	}
	if (normal == b2Vec2(0.0f, 0.0f))
		return std::nullopt;
	normal.Normalize();
	return ShapeHit{enter, Vector3(origin + direction * enter, 0.0f), ToVector3(normal)};
}

std::optional<ShapeHit> RaycastCollider(const ColliderState2D &state, Vector2 origin, Vector2 direction, float length)
{
	if (IsInside(state, origin))
		return std::nullopt;
	std::optional<ShapeHit> best;
	for (std::size_t i = 0; i < state.pieces.size(); ++i)
	{
		const ConvexPiece &piece = state.pieces[i];
		std::optional<ShapeHit> found;
		if (piece.radius == 0.0f)
			found = RaycastPolygon(piece, origin, direction, length);
		else
		{
			WorldShape shape;
			shape.a = ToVector3(piece.points.front());
			shape.b = ToVector3(piece.points.back());
			shape.radius = piece.radius;
			found = RaycastShape(shape, state.pieceBounds[i], Vector3(origin, 0.0f), Vector3(direction, 0.0f), length);
		}
		if (found && (!best || found->distance < best->distance))
			best = found;
	}
	return best;
}

}

PhysicsWorld2D::PhysicsWorld2D(Application &app) : impl(std::make_unique<Impl>(app))
{
	app.AddFrameCallback(FramePhase::Physics, [this] { impl->Step(); });
}

PhysicsWorld2D::~PhysicsWorld2D() = default;

std::optional<QueryHit> PhysicsWorld2D::Raycast(Vector2 origin, Vector2 direction, float length, LayerMask layers,
												Triggers triggers)
{
	QueryHit hit;
	return RaycastAll(origin, direction, std::span(&hit, 1), length, layers, triggers) > 0 ? std::optional(hit)
																						   : std::nullopt;
}

int PhysicsWorld2D::RaycastAll(Vector2 origin, Vector2 direction, std::span<QueryHit> hits, float length,
							   LayerMask layers, Triggers triggers)
{
	const std::optional<RaySegment> ray =
		MakeRaySegment(Vector3(origin, 0.0f), Vector3(direction, 0.0f), std::min(length, maxRayLength));
	if (!ray)
		return 0;
	impl->Update(layers);
	HitBuffer buffer(hits);
	impl->QueryRay(ray->origin, ray->direction, ray->length, Zero, layers, triggers == Triggers::Report,
				   [&](ColliderState &state)
				   {
					   const auto contact = RaycastCollider(static_cast<ColliderState2D &>(state), origin,
															Vector2(ray->direction), ray->length);
					   if (contact && !state.collider.IsDestroyed())
						   buffer.Add({&state.collider, contact->point, contact->normal, contact->distance});
					   return ray->length;
				   });
	return buffer.Finish();
}

int PhysicsWorld2D::LinecastAll(Vector2 from, Vector2 to, std::span<QueryHit> hits, LayerMask layers, Triggers triggers)
{
	if (from == to)
		return OverlapPoint(from, hits, layers, triggers);
	return RaycastAll(from, to - from, hits, glm::distance(from, to), layers, triggers);
}

int PhysicsWorld2D::OverlapPoint(Vector2 point, std::span<QueryHit> hits, LayerMask layers, Triggers triggers)
{
	return OverlapCircle(point, 0.0f, hits, layers, triggers);
}

int PhysicsWorld2D::OverlapCircle(Vector2 center, float radius, std::span<QueryHit> hits, LayerMask layers,
								  Triggers triggers)
{
	const Vector3 middle(center, 0.0f);
	if (!IsWithin(middle, MaxPosition) || !(radius >= 0.0f))
		return 0;
	impl->Update(layers);
	HitBuffer buffer(hits);
	const b2Vec2 point(center.x, center.y);
	impl->QueryAabb({middle - radius, middle + radius}, layers, true, triggers == Triggers::Report,
					[&](ColliderState &state)
					{
						if (state.collider.IsDestroyed())
							return;
						float best = InfiniteDistance;
						b2Vec2 nearest = point;
						for (const ConvexPiece &piece : static_cast<ColliderState2D &>(state).pieces)
							if (const b2Vec2 found = ClosestPoint(piece, point); b2Distance(found, point) < best)
							{
								best = b2Distance(found, point);
								nearest = found;
							}
						if (best > radius)
							return;
						const Vector3 delta = middle - ToVector3(nearest);
						buffer.Add({&state.collider, ToVector3(nearest), best > 0.0f ? delta / best : Zero, best});
					});
	return buffer.Count();
}

Vector2 PhysicsWorld2D::Gravity() const
{
	const b2Vec2 value = impl->world.GetGravity();
	return {value.x, value.y};
}

void PhysicsWorld2D::SetGravity(Vector2 value)
{
	if (IsWithin(Vector3(value, 0.0f), MaxSpeed))
		impl->world.SetGravity({value.x, value.y});
}

void PhysicsWorld2D::SetLayersCollide(int a, int b, bool value)
{
	impl->SetLayersCollide(a, b, value);
}

LayerMask PhysicsWorld2D::CollisionMask(int layer) const
{
	return impl->CollisionMask(layer);
}

}
