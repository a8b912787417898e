#include "engine/physics/collision/Geometry.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include <glm/geometric.hpp>

#include "engine/physics/collision/MeshShape.h"

namespace Talvaro
{

namespace
{

using glm::dot;

constexpr float AnyFloat = std::numeric_limits<float>::infinity();

// Two shapes that touch this little are still counted as apart at the start of a sweep.
constexpr float Slack = 1.0e-3f;

// Up to this size, in metres, a shape meets few triangles of a mesh.
constexpr float SmallShape = 1.0f;

// The same shape, smaller about its middle.
Solid ShrunkTo(const Solid &solid, float part)
{
	Solid core = solid;
	const Vector3 middle = (solid.a + solid.b) * 0.5f;
	core.a = middle + (solid.a - middle) * part;
	core.b = middle + (solid.b - middle) * part;
	core.radius *= part;
	core.half *= part;
	return core;
}

struct Pair // points nearest to each other
{
	Vector3 one;
	Vector3 other;
};

// --- nearest points

float ClosestOnLine(Vector3 point, Vector3 a, Vector3 b)
{
	const Vector3 line = b - a;
	const float square = dot(line, line);
	return square > 0.0f ? std::clamp(dot(point - a, line) / square, 0.0f, 1.0f) : 0.0f;
}

Pair ClosestOfLines(Vector3 a, Vector3 b, Vector3 c, Vector3 d)
{
	const Vector3 one = b - a, other = d - c, between = a - c;
	const float oneOne = dot(one, one), otherOther = dot(other, other), oneOther = dot(one, other);
	const float size = oneOne * otherOther - oneOther * oneOther;
	float s = 0.0f;
	if (size > 1.0e-9f * oneOne * otherOther && size > 0.0f)
		s = std::clamp((oneOther * dot(other, between) - otherOther * dot(one, between)) / size, 0.0f, 1.0f);
	// The best partner of that point, then the best partner of the partner: exact for lines that end early.
	const Vector3 partner = c + other * ClosestOnLine(a + one * s, c, d);
	const Vector3 first = a + one * ClosestOnLine(partner, a, b);
	return {first, c + other * ClosestOnLine(first, c, d)};
}

Vector3 ClosestOnTriangle(Vector3 point, const Triangle &t)
{
	const Vector3 ab = t[1] - t[0], ac = t[2] - t[0];
	const Vector3 normal = glm::cross(ab, ac);
	const float square = dot(normal, normal);
	if (square > 0.0f)
	{
		const Vector3 to = point - t[0];
		const float v = dot(glm::cross(to, ac), normal) / square;
		const float w = dot(glm::cross(ab, to), normal) / square;
		if (v >= 0.0f && w >= 0.0f && v + w <= 1.0f)
			return t[0] + ab * v + ac * w;
	}
	Vector3 best = t[0];
	float bestSquare = std::numeric_limits<float>::max();
	for (int i = 0; i < 3; ++i)
	{
		const Vector3 from = t[i], to = t[(i + 1) % 3];
		const Vector3 candidate = from + (to - from) * ClosestOnLine(point, from, to);
		const Vector3 gap = candidate - point;
		if (dot(gap, gap) < bestSquare)
		{
			bestSquare = dot(gap, gap);
			best = candidate;
		}
	}
	return best;
}

Pair ClosestToTriangle(Vector3 a, Vector3 b, const Triangle &t)
{
	const Vector3 atA = ClosestOnTriangle(a, t);
	Pair best{a, atA};
	if (a == b)
		return best;
	const Vector3 normal = glm::cross(t[1] - t[0], t[2] - t[0]);
	const float sideA = dot(a - t[0], normal), sideB = dot(b - t[0], normal);
	if ((sideA < 0.0f) != (sideB < 0.0f))
	{
		const Vector3 crossing = a + (b - a) * (sideA / (sideA - sideB));
		const Vector3 near = ClosestOnTriangle(crossing, t);
		const Vector3 gap = near - crossing;
		if (dot(gap, gap) < 1.0e-10f)
			return {crossing, crossing};
	}
	float bestSquare = dot(atA - a, atA - a);
	const auto consider = [&](const Pair &pair)
	{
		const Vector3 gap = pair.one - pair.other;
		if (dot(gap, gap) < bestSquare)
		{
			bestSquare = dot(gap, gap);
			best = pair;
		}
	};
	consider({b, ClosestOnTriangle(b, t)});
	for (int i = 0; i < 3; ++i)
		consider(ClosestOfLines(a, b, t[i], t[(i + 1) % 3]));
	return best;
}

// In the space of a box around the origin.
float ClosestOnLineToBox(Vector3 start, Vector3 line, Vector3 half)
{
	// Half the slope of the squared distance; it only ever rises along the line.
	const auto slope = [&](float t)
	{
		float sum = 0.0f;
		for (int i = 0; i < 3; ++i)
		{
			const float place = start[i] + line[i] * t;
			sum += line[i] * (place - std::clamp(place, -half[i], half[i]));
		}
		return sum;
	};
	float low = 0.0f, high = 1.0f;
	float slopeLow = slope(low), slopeHigh = slope(high);
	if (slopeLow >= 0.0f)
		return low;
	if (slopeHigh <= 0.0f)
		return high;
	// Between the planes of the box the slope is a straight line.
	for (int i = 0; i < 3; ++i)
		for (const float side : {-half[i], half[i]})
		{
			if (line[i] == 0.0f)
				continue;
			const float t = (side - start[i]) / line[i];
			if (t <= low || t >= high)
				continue;
			const float value = slope(t);
			if (value <= 0.0f)
				low = t, slopeLow = value;
			else
				high = t, slopeHigh = value;
		}
	return slopeHigh > slopeLow ? low - slopeLow * (high - low) / (slopeHigh - slopeLow) : low;
}

Pair ClosestToBox(Vector3 a, Vector3 b, const Solid &box)
{
	const Quaternion back = glm::conjugate(box.rotation);
	const Vector3 start = back * (a - box.center);
	Vector3 near = start;
	if (a != b)
	{
		const Vector3 line = back * (b - a);
		near = start + line * ClosestOnLineToBox(start, line, box.half);
	}
	const Vector3 onBox = glm::clamp(near, -box.half, box.half);
	return {box.center + box.rotation * near, box.center + box.rotation * onBox};
}

// --- sweeps of round shapes

// The gap between a round shape and another one only ever shrinks ever more slowly along a line, so that steps as long
// as the gap over its closing speed come close in a few rounds and never go too far.
template <class F>
SweepResult SweepRound(const Solid &moving, Vector3 direction, float length, float otherRadius, Contact &contact,
					   F &&closest)
{
	const float radius = moving.radius + otherRadius;
	float travelled = 0.0f;
	for (int round = 0; round < 48; ++round)
	{
		const Vector3 shift = direction * travelled;
		const Pair pair = closest(moving.a + shift, moving.b + shift);
		const Vector3 between = pair.other - pair.one;
		const float distance = glm::length(between);
		const float gap = distance - radius;
		if (round == 0 && gap < -Slack)
			return SweepResult::Inside;
		if (distance <= 0.0f) // two lines or a point on a face, without any radius
			return round == 0 ? SweepResult::Inside : SweepResult::Miss;
		const Vector3 towards = between / distance;
		const float closing = dot(direction, towards);
		if (closing <= 1.0e-5f)
			return SweepResult::Miss;
		if (gap <= 1.0e-4f)
		{
			contact.distance = travelled;
			contact.normal = -towards;
			contact.point = pair.other - towards * otherRadius;
			return SweepResult::Hit;
		}
		travelled += gap / closing;
		if (travelled > length)
			return SweepResult::Miss;
	}
	return SweepResult::Miss;
}

// --- sweeps of boxes, by separating axes

struct Axes
{
	std::array<Vector3, 3> axis;
	explicit Axes(const Quaternion &rotation) : axis{rotation * Right, rotation * Up, rotation * Forward} {}
	const Vector3 &operator[](int i) const { return axis[i]; }
};

// When two intervals on each axis are in each other, while one moves.
class MovingOverlap
{
public:
	MovingOverlap(const Solid &box, const Axes &axes, Vector3 direction, float length)
		: box(box), axes(axes), direction(direction), to(length)
	{
	}

	// False when the two stay apart on this axis. `low` and `high`: the still shape on it, seen from the box's centre.
	bool Add(Vector3 axis, float low, float high)
	{
		const float square = dot(axis, axis);
		if (square < 1.0e-8f) // of two parallel edges
			return true;
		const float radius = std::abs(dot(axes[0], axis)) * box.half.x + std::abs(dot(axes[1], axis)) * box.half.y +
							 std::abs(dot(axes[2], axis)) * box.half.z;
		const float speed = dot(direction, axis);
		const float scale = std::sqrt(square);
		const float depth = std::min(high + radius, radius - low) / scale;
		leastDepth = std::min(leastDepth, depth);
		if (std::abs(speed) <= 1.0e-6f * scale)
			return depth > Slack;
		// Begins to overlap when the centre comes within the radius of the nearer end.
		const float first = ((speed > 0.0f ? low - radius : high + radius)) / speed;
		const float last = ((speed > 0.0f ? high + radius : low - radius)) / speed;
		if (first > from)
		{
			from = first;
			normal = axis / (speed > 0.0f ? -scale : scale);
		}
		to = std::min(to, last);
		return from <= to;
	}

	SweepResult Result(Contact &contact) const
	{
		if (leastDepth > Slack)
			return SweepResult::Inside;
		if (normal == Zero)
			return SweepResult::Miss; // touching, and moving away or along
		contact.distance = std::max(0.0f, from);
		contact.normal = normal;
		return SweepResult::Hit;
	}

	float leastDepth = std::numeric_limits<float>::max();

private:
	const Solid &box;
	const Axes &axes;
	Vector3 direction;
	float from = -2.0f * Slack; // a touch at the start counts
	float to;
	Vector3 normal = Zero;
};

bool AddTriangleAxes(MovingOverlap &overlap, const Solid &box, const Axes &axes, const Triangle &t)
{
	const std::array<Vector3, 3> corner = {t[0] - box.center, t[1] - box.center, t[2] - box.center};
	const std::array<Vector3, 3> edge = {t[1] - t[0], t[2] - t[1], t[0] - t[2]};
	const auto add = [&](Vector3 axis)
	{
		const float a = dot(corner[0], axis), b = dot(corner[1], axis), c = dot(corner[2], axis);
		return overlap.Add(axis, std::min({a, b, c}), std::max({a, b, c}));
	};
	if (!add(glm::cross(edge[0], edge[1])))
		return false;
	for (int i = 0; i < 3; ++i)
		if (!add(axes[i]))
			return false;
	for (int i = 0; i < 3; ++i)
		for (int k = 0; k < 3; ++k)
			if (!add(glm::cross(axes[i], edge[k])))
				return false;
	return true;
}

bool AddBoxAxes(MovingOverlap &overlap, const Solid &box, const Axes &axes, const Solid &other)
{
	const Axes otherAxes(other.rotation);
	const Vector3 between = other.center - box.center;
	const auto add = [&](Vector3 axis)
	{
		const float middle = dot(between, axis);
		const float radius = std::abs(dot(otherAxes[0], axis)) * other.half.x +
							 std::abs(dot(otherAxes[1], axis)) * other.half.y +
							 std::abs(dot(otherAxes[2], axis)) * other.half.z;
		return overlap.Add(axis, middle - radius, middle + radius);
	};
	for (int i = 0; i < 3; ++i)
		if (!add(axes[i]) || !add(otherAxes[i]))
			return false;
	for (int i = 0; i < 3; ++i)
		for (int k = 0; k < 3; ++k)
			if (!add(glm::cross(axes[i], otherAxes[k])))
				return false;
	return true;
}

// Where two shapes that touch do so: from one to the other and back until it settles.
template <class F> Vector3 TouchingPoint(const Solid &box, Vector3 shift, F &&closestOnOther)
{
	Solid moved = box;
	moved.center += shift;
	Vector3 point = closestOnOther(moved.center);
	for (int i = 0; i < 6; ++i)
		point = closestOnOther(ClosestToBox(point, point, moved).other);
	return point;
}

SweepResult SweepTriangle(const Solid &moving, Vector3 direction, float length, const Triangle &t, Contact &contact)
{
	if (moving.kind == Solid::Kind::Round)
		return SweepRound(moving, direction, length, 0.0f, contact,
						  [&](Vector3 a, Vector3 b) { return ClosestToTriangle(a, b, t); });
	const Axes axes(moving.rotation);
	MovingOverlap overlap(moving, axes, direction, length);
	return AddTriangleAxes(overlap, moving, axes, t) ? overlap.Result(contact) : SweepResult::Miss;
}

bool OverlapsTriangle(const Solid &solid, const Triangle &t)
{
	if (solid.kind == Solid::Kind::Round)
	{
		const Pair pair = ClosestToTriangle(solid.a, solid.b, t);
		const Vector3 gap = pair.one - pair.other;
		return dot(gap, gap) < solid.radius * solid.radius;
	}
	const Axes axes(solid.rotation);
	MovingOverlap overlap(solid, axes, Zero, 0.0f);
	return AddTriangleAxes(overlap, solid, axes, t);
}

std::optional<float> RayAgainstSphere(Vector3 center, float radius, Vector3 origin, Vector3 direction)
{
	const Vector3 to = origin - center;
	const float b = dot(direction, to);
	const float h = b * b - dot(to, to) + radius * radius;
	if (h < 0.0f)
		return std::nullopt;
	return -b - std::sqrt(h);
}

std::optional<Contact> RayAgainstRound(const Solid &solid, Vector3 origin, Vector3 direction, float length)
{
	const Vector3 middle = (solid.a + solid.b) * 0.5f;
	const Vector3 line = solid.b - solid.a;
	// From a point near the shape: far from it the squares would lose the digits that count.
	const float reach = glm::length(line) * 0.5f + solid.radius;
	const float skipped = std::max(0.0f, dot(middle - origin, direction) - reach * 1.01f);
	if (skipped > length)
		return std::nullopt;
	const Vector3 start = origin + direction * skipped;

	const Vector3 inside = solid.a + line * ClosestOnLine(start, solid.a, solid.b) - start;
	if (dot(inside, inside) < solid.radius * solid.radius)
		return std::nullopt;

	float distance = AnyFloat;
	const auto consider = [&](std::optional<float> candidate)
	{
		if (candidate && *candidate >= 0.0f)
			distance = std::min(distance, *candidate);
	};
	consider(RayAgainstSphere(solid.a, solid.radius, start, direction));
	const float square = dot(line, line);
	if (square > 0.0f)
	{
		consider(RayAgainstSphere(solid.b, solid.radius, start, direction));
		// The round side: what is left of ray and distance across the line.
		const Vector3 to = start - solid.a;
		const Vector3 acrossRay = direction - line * (dot(direction, line) / square);
		const Vector3 acrossTo = to - line * (dot(to, line) / square);
		const float a = dot(acrossRay, acrossRay);
		const float b = dot(acrossRay, acrossTo);
		const float h = b * b - a * (dot(acrossTo, acrossTo) - solid.radius * solid.radius);
		if (a > 1.0e-10f && h >= 0.0f)
		{
			const float t = (-b - std::sqrt(h)) / a;
			const float along = dot(to + direction * t, line);
			if (along > 0.0f && along < square)
				consider(t);
		}
	}
	if (skipped + distance > length || distance == AnyFloat)
		return std::nullopt;
	Contact contact;
	contact.distance = skipped + distance;
	contact.point = start + direction * distance;
	contact.normal = Normalized(contact.point - solid.a - line * ClosestOnLine(contact.point, solid.a, solid.b));
	return contact;
}

std::optional<Contact> RayAgainstBox(const Solid &solid, Vector3 origin, Vector3 direction, float length)
{
	const Quaternion back = glm::conjugate(solid.rotation);
	const Vector3 from = back * (origin - solid.center), ray = back * direction;
	float enter = -AnyFloat, leave = length;
	int side = 0;
	for (int i = 0; i < 3; ++i)
	{
		if (std::abs(ray[i]) < 1.0e-9f)
		{
			if (std::abs(from[i]) > solid.half[i])
				return std::nullopt;
			continue;
		}
		const float toNear = (-std::copysign(solid.half[i], ray[i]) - from[i]) / ray[i];
		const float toFar = (std::copysign(solid.half[i], ray[i]) - from[i]) / ray[i];
		if (toNear > enter)
		{
			enter = toNear;
			side = i;
		}
		leave = std::min(leave, toFar);
	}
	if (enter < 0.0f || enter > leave)
		return std::nullopt;
	Vector3 normal = Zero;
	normal[side] = ray[side] > 0.0f ? -1.0f : 1.0f;
	return Contact{enter, origin + direction * enter, solid.rotation * normal};
}

}

Solid MakeSphere(Vector3 center, float radius)
{
	Solid solid;
	solid.a = solid.b = center;
	solid.radius = radius;
	return solid;
}

Solid MakeBox(Vector3 center, Vector3 half, const Quaternion &rotation)
{
	Solid solid;
	solid.kind = Solid::Kind::Box;
	solid.center = center;
	solid.half = half;
	solid.rotation = rotation;
	return solid;
}

Bounds BoundsOf(const Solid &solid)
{
	if (solid.kind == Solid::Kind::Round)
		return {glm::min(solid.a, solid.b) - solid.radius, glm::max(solid.a, solid.b) + solid.radius};
	Vector3 center = solid.center, half = solid.half;
	if (solid.kind == Solid::Kind::Mesh)
	{
		const Bounds &own = solid.mesh->bounds;
		center += solid.rotation * (own.Center() * solid.scale);
		half = glm::abs(own.Size() * 0.5f * solid.scale);
	}
	const Axes axes(solid.rotation);
	const Vector3 reach = glm::abs(axes[0]) * half.x + glm::abs(axes[1]) * half.y + glm::abs(axes[2]) * half.z;
	return {center - reach, center + reach};
}

std::pair<Vector3, Quaternion> FrameOf(const Solid &solid)
{
	if (solid.kind != Solid::Kind::Round)
		return {solid.center, solid.rotation};
	const Vector3 line = Normalized(solid.b - solid.a);
	const Vector3 middle = (solid.a + solid.b) * 0.5f;
	if (line == Zero || line.y > 0.99999f)
		return {middle, NoRotation};
	if (line.y < -0.99999f)
		return {middle, Quaternion(0.0f, 1.0f, 0.0f, 0.0f)};
	const Vector3 axis = glm::cross(Up, line);
	return {middle, glm::normalize(Quaternion(1.0f + line.y, axis.x, axis.y, axis.z))};
}

std::optional<Contact> RayAgainst(const Solid &solid, const Bounds &bounds, Vector3 origin, Vector3 direction,
								  float length)
{
	switch (solid.kind)
	{
	case Solid::Kind::Round:
		return RayAgainstRound(solid, origin, direction, length);
	case Solid::Kind::Box:
		return RayAgainstBox(solid, origin, direction, length);
	case Solid::Kind::Mesh:
		break;
	}
	// Only the part of the ray that passes the mesh.
	const Vector3 middle = bounds.Center();
	const float reach = glm::length(bounds.Size()) * 0.5f + 0.1f;
	const float along = dot(middle - origin, direction);
	const float from = std::max(0.0f, along - reach), to = std::min(length, along + reach);
	if (from > to)
		return std::nullopt;
	const std::optional<MeshHit> hit = RayAgainstMesh(solid, origin + direction * from, origin + direction * to);
	if (!hit)
		return std::nullopt;
	const float distance = from + hit->fraction * (to - from);
	return Contact{distance, origin + direction * distance,
				   dot(hit->normal, direction) > 0.0f ? -hit->normal : hit->normal};
}

SweepResult Sweep(const Solid &moving, Vector3 direction, float length, const Solid &still, Contact &contact)
{
	if (still.kind == Solid::Kind::Mesh)
	{
		Bounds path = BoundsOf(moving);
		path.min = glm::min(path.min, path.min + direction * length) - Slack;
		path.max = glm::max(path.max, path.max + direction * length) + Slack;
		SweepResult result = SweepResult::Miss;
		Triangle hit;
		VisitTriangles(still, path,
					   [&](const Triangle &t)
					   {
						   Contact candidate;
						   const SweepResult found = SweepTriangle(
							   moving, direction, result == SweepResult::Hit ? contact.distance : length, t, candidate);
						   if (found == SweepResult::Inside && result == SweepResult::Miss)
							   result = found;
						   if (found != SweepResult::Hit ||
							   (result == SweepResult::Hit && candidate.distance >= contact.distance))
							   return true;
						   result = found;
						   contact = candidate;
						   hit = t;
						   return true;
					   });
		if (result == SweepResult::Hit && moving.kind == Solid::Kind::Box)
			contact.point = TouchingPoint(moving, direction * contact.distance,
										  [&](Vector3 point) { return ClosestOnTriangle(point, hit); });
		return result;
	}
	if (moving.kind == Solid::Kind::Round)
		return SweepRound(moving, direction, length, still.kind == Solid::Kind::Round ? still.radius : 0.0f, contact,
						  [&](Vector3 a, Vector3 b) {
							  return still.kind == Solid::Kind::Round ? ClosestOfLines(a, b, still.a, still.b)
																	  : ClosestToBox(a, b, still);
						  });
	if (still.kind == Solid::Kind::Round)
	{
		// As if the other one came the opposite way.
		const SweepResult result = SweepRound(still, -direction, length, 0.0f, contact,
											  [&](Vector3 a, Vector3 b) { return ClosestToBox(a, b, moving); });
		if (result == SweepResult::Hit)
		{
			contact.point += direction * contact.distance;
			contact.normal = -contact.normal;
		}
		return result;
	}
	const Axes axes(moving.rotation);
	MovingOverlap overlap(moving, axes, direction, length);
	const SweepResult result = AddBoxAxes(overlap, moving, axes, still) ? overlap.Result(contact) : SweepResult::Miss;
	if (result == SweepResult::Hit)
		contact.point = TouchingPoint(moving, direction * contact.distance,
									  [&](Vector3 point) { return ClosestToBox(point, point, still).other; });
	return result;
}

// Two meshes reach into each other when an edge of one goes through a face of the other.
static bool OverlapMeshes(const Solid &one, const Solid &other)
{
	bool found = false;
	VisitTriangles(one, BoundsOf(other),
				   [&](const Triangle &t)
				   {
					   const Bounds bounds{glm::min(t[0], glm::min(t[1], t[2])), glm::max(t[0], glm::max(t[1], t[2]))};
					   VisitTriangles(other, bounds,
									  [&](const Triangle &u)
									  {
										  for (int i = 0; i < 3 && !found; ++i)
										  {
											  const Pair first = ClosestToTriangle(t[i], t[(i + 1) % 3], u);
											  const Pair second = ClosestToTriangle(u[i], u[(i + 1) % 3], t);
											  found = first.one == first.other || second.one == second.other;
										  }
										  return !found;
									  });
					   return !found;
				   });
	return found;
}

bool Overlap(const Solid &one, const Solid &other)
{
	if (other.kind == Solid::Kind::Mesh)
	{
		if (one.kind == Solid::Kind::Mesh)
			return OverlapMeshes(one, other);
		// Over dense ground a large shape would look at thousands of triangles, though its core touches some as well.
		bool found = false;
		const Vector3 size = BoundsOf(one).Size();
		for (float part = std::min(1.0f, SmallShape / std::max({size.x, size.y, size.z})); !found; part *= 4.0f)
		{
			const Solid core = ShrunkTo(one, std::min(part, 1.0f));
			VisitTriangles(other, BoundsOf(core),
						   [&](const Triangle &t) { return !(found = OverlapsTriangle(core, t)); });
			if (part >= 1.0f)
				break;
		}
		return found;
	}
	if (one.kind == Solid::Kind::Mesh)
		return Overlap(other, one);
	if (one.kind == Solid::Kind::Box && other.kind == Solid::Kind::Box)
	{
		const Axes axes(one.rotation);
		MovingOverlap overlap(one, axes, Zero, 0.0f);
		return AddBoxAxes(overlap, one, axes, other);
	}
	if (one.kind == Solid::Kind::Box)
		return Overlap(other, one);
	const Pair pair = other.kind == Solid::Kind::Box ? ClosestToBox(one.a, one.b, other)
													 : ClosestOfLines(one.a, one.b, other.a, other.b);
	const float reach = one.radius + (other.kind == Solid::Kind::Box ? 0.0f : other.radius);
	const Vector3 gap = pair.one - pair.other;
	return dot(gap, gap) < reach * reach;
}

std::optional<Vector3> ClosestPoint(const Solid &solid, Vector3 point, float reach)
{
	switch (solid.kind)
	{
	case Solid::Kind::Round:
	{
		const Vector3 axis = solid.a + (solid.b - solid.a) * ClosestOnLine(point, solid.a, solid.b);
		const Vector3 out = point - axis;
		const float distance = glm::length(out);
		return distance <= solid.radius ? point : axis + out * (solid.radius / distance);
	}
	case Solid::Kind::Box:
		return ClosestToBox(point, point, solid).other;
	case Solid::Kind::Mesh:
		break;
	}
	// From near to far, so that dense ground far away need not be looked at.
	std::optional<Vector3> best;
	for (float near = std::min(reach, SmallShape); !best; near *= 4.0f)
	{
		near = std::min(near, reach);
		float bestSquare = near * near;
		VisitTriangles(solid, {point - near, point + near},
					   [&](const Triangle &t)
					   {
						   const Vector3 low = glm::min(t[0], glm::min(t[1], t[2]));
						   const Vector3 high = glm::max(t[0], glm::max(t[1], t[2]));
						   const Vector3 toBox = point - glm::clamp(point, low, high);
						   if (dot(toBox, toBox) > bestSquare)
							   return true;
						   const Vector3 candidate = ClosestOnTriangle(point, t);
						   const Vector3 gap = candidate - point;
						   if (dot(gap, gap) <= bestSquare)
						   {
							   bestSquare = dot(gap, gap);
							   best = candidate;
						   }
						   return true;
					   });
		if (near >= reach)
			break;
	}
	return best;
}

}
