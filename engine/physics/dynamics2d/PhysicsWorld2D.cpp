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

constexpr float LongestRay = 4.0f * LargestPosition;

Vector3 ToSpace(const b2Vec2 &value)
{
	return {value.x, value.y, 0.0f};
}

// The nearest point of a piece, which is the point itself when it lies inside.
b2Vec2 ClosestPoint(const Piece &piece, const b2Vec2 &point)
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

bool IsInside(const FlatState &state, Vector2 point)
{
	for (const Piece &piece : state.pieces)
		if (ClosestPoint(piece, {point.x, point.y}) == b2Vec2(point.x, point.y))
			return true;
	return false;
}

std::optional<Contact> RayAgainstPolygon(const Piece &piece, Vector2 origin, Vector2 direction, float length)
{
	float enter = 0.0f, leave = length;
	b2Vec2 normal(0.0f, 0.0f);
	const b2Vec2 from(origin.x, origin.y), way(direction.x, direction.y);
	for (std::size_t i = 0; i < piece.points.size(); ++i)
	{
		const b2Vec2 side = piece.points[(i + 1) % piece.points.size()] - piece.points[i];
		const b2Vec2 out(side.y, -side.x);
		const float height = b2Dot(out, from - piece.points[i]), speed = b2Dot(out, way);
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
	return Contact{enter, Vector3(origin + direction * enter, 0.0f), ToSpace(normal)};
}

std::optional<Contact> RayAgainst(const FlatState &state, Vector2 origin, Vector2 direction, float length)
{
	if (IsInside(state, origin))
		return std::nullopt;
	std::optional<Contact> best;
	for (std::size_t i = 0; i < state.pieces.size(); ++i)
	{
		const Piece &piece = state.pieces[i];
		std::optional<Contact> found;
		if (piece.radius == 0.0f)
			found = RayAgainstPolygon(piece, origin, direction, length);
		else
		{
			Solid solid;
			solid.a = ToSpace(piece.points.front());
			solid.b = ToSpace(piece.points.back());
			solid.radius = piece.radius;
			found = Talvaro::RayAgainst(solid, state.pieceBounds[i], Vector3(origin, 0.0f), Vector3(direction, 0.0f),
										length);
		}
		if (found && (!best || found->distance < best->distance))
			best = found;
	}
	return best;
}

}

PhysicsWorld2D::PhysicsWorld2D(Application &app) : inner(std::make_unique<Inner>(app))
{
	app.AddWork(FramePart::Physics, [this] { inner->Step(); });
}

PhysicsWorld2D::~PhysicsWorld2D() = default;

std::optional<Hit> PhysicsWorld2D::Ray(Vector2 origin, Vector2 direction, float length, LayerMask layers,
									   Triggers triggers)
{
	Hit hit;
	return RayAll(origin, direction, std::span(&hit, 1), length, layers, triggers) > 0 ? std::optional(hit)
																					   : std::nullopt;
}

int PhysicsWorld2D::RayAll(Vector2 origin, Vector2 direction, std::span<Hit> hits, float length, LayerMask layers,
						   Triggers triggers)
{
	const std::optional<Line> line =
		MakeLine(Vector3(origin, 0.0f), Vector3(direction, 0.0f), std::min(length, LongestRay));
	if (!line)
		return 0;
	inner->Update();
	HitBuffer buffer(hits);
	inner->VisitRay(line->origin, line->direction, line->length, Zero, layers, triggers == Triggers::Report,
					[&](ColliderState &state)
					{
						const auto contact =
							RayAgainst(static_cast<FlatState &>(state), origin, Vector2(line->direction), line->length);
						if (contact && !state.collider.IsDestroyed())
							buffer.Add({&state.collider, contact->point, contact->normal, contact->distance});
						return line->length;
					});
	return buffer.Finish();
}

int PhysicsWorld2D::LineAll(Vector2 from, Vector2 to, std::span<Hit> hits, LayerMask layers, Triggers triggers)
{
	if (from == to)
		return PointAll(from, hits, layers, triggers);
	return RayAll(from, to - from, hits, glm::distance(from, to), layers, triggers);
}

int PhysicsWorld2D::PointAll(Vector2 point, std::span<Hit> hits, LayerMask layers, Triggers triggers)
{
	return OverlapCircle(point, 0.0f, hits, layers, triggers);
}

int PhysicsWorld2D::OverlapCircle(Vector2 center, float radius, std::span<Hit> hits, LayerMask layers,
								  Triggers triggers)
{
	const Vector3 middle(center, 0.0f);
	if (!IsWithin(middle, LargestPosition) || !(radius >= 0.0f))
		return 0;
	inner->Update();
	int count = 0;
	const b2Vec2 point(center.x, center.y);
	inner->Visit({middle - radius, middle + radius}, layers, true, triggers == Triggers::Report,
				 [&](ColliderState &state)
				 {
					 if (count == static_cast<int>(hits.size()) || state.collider.IsDestroyed())
						 return;
					 float best = AnyDistance;
					 b2Vec2 nearest = point;
					 for (const Piece &piece : static_cast<FlatState &>(state).pieces)
						 if (const b2Vec2 found = ClosestPoint(piece, point); b2Distance(found, point) < best)
						 {
							 best = b2Distance(found, point);
							 nearest = found;
						 }
					 if (best > radius)
						 return;
					 const Vector3 way = middle - ToSpace(nearest);
					 hits[static_cast<std::size_t>(count++)] = {&state.collider, ToSpace(nearest),
																best > 0.0f ? way / best : Zero, best};
				 });
	return count;
}

Vector2 PhysicsWorld2D::Gravity() const
{
	const b2Vec2 value = inner->world.GetGravity();
	return {value.x, value.y};
}

void PhysicsWorld2D::SetGravity(Vector2 value)
{
	if (IsWithin(Vector3(value, 0.0f), LargestSpeed))
		inner->world.SetGravity({value.x, value.y});
}

bool PhysicsWorld2D::LayersMeet(int a, int b) const
{
	return inner->LayersMeet(a, b);
}
void PhysicsWorld2D::SetLayersMeet(int a, int b, bool value)
{
	inner->SetLayersMeet(a, b, value);
}

}
