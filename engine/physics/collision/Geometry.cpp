/*
 * Answers raycasts, sweeps, overlap tests and closest point queries for capsules, boxes and
 * triangle meshes in world space. A sphere is a capsule whose two ends coincide. The functions at
 * the end pick a method by shape kind: capsules reduce to closest points between their core
 * segment and the other shape, box pairs and box against triangle to separating axes, and meshes
 * to one such test per triangle that VisitTriangles reports. Ray and sweep directions must have
 * unit length, because results are distances along them.
 */
#include "engine/physics/collision/Geometry.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>
#include <span>

#include <glm/geometric.hpp>

#include "engine/physics/collision/MeshShape.h"

namespace Talvaro
{

namespace
{

using glm::dot;

constexpr float floatInfinity = std::numeric_limits<float>::infinity();

// Shapes that penetrate by less than this count as separated at the start of a sweep.
constexpr float tolerance = 1.0e-3f;

// Initial extent of the expanding mesh searches, in metres: small enough to cover few triangles.
constexpr float initialSearchSize = 1.0f;

// The shape scaled about its centre.
WorldShape ScaledBy(const WorldShape &shape, float factor)
{
	// Overlap relies on the copy lying inside the original for factors up to 1. Half of a capsule
	// with ends at y = -1 and 1 and radius 0.5 has ends at -0.5 and 0.5 and radius 0.25. A box
	// keeps its centre.
	WorldShape core = shape;
	const Vector3 middle = (shape.a + shape.b) * 0.5f;
	core.a = middle + (shape.a - middle) * factor;
	core.b = middle + (shape.b - middle) * factor;
	core.radius *= factor;
	core.halfExtents *= factor;
	return core;
}

struct ClosestPair // one on each shape
{
	// For capsules this is a point on the core segment, not on the surface. Callers account for
	// the radius themselves.
	Vector3 one;
	Vector3 other;
};

// --- closest points

float ClosestOnSegment(Vector3 point, Vector3 a, Vector3 b)
{
	// Returns a parameter from 0 at a to 1 at b. A segment without length gives 0, which avoids
	// dividing by zero.
	const Vector3 segment = b - a;
	const float lengthSquared = dot(segment, segment);
	return lengthSquared > 0.0f ? std::clamp(dot(point - a, segment) / lengthSquared, 0.0f, 1.0f) : 0.0f;
}

// Finds the closest points of the two infinite lines, then clamps them to the segments by
// projection.
ClosestPair ClosestOfSegments(Vector3 a, Vector3 b, Vector3 c, Vector3 d)
{
	const Vector3 one = b - a, other = d - c, between = a - c;
	const float oneOne = dot(one, one), otherOther = dot(other, other), oneOther = dot(one, other);
	const float size = oneOne * otherOther - oneOther * oneOther;
	float s = 0.0f;
	// The determinant goes to zero for parallel segments, so the threshold is relative to their
	// lengths. Parallel or zero-length segments start from s = 0 and leave the rest to the
	// projections below.
	if (size > 1.0e-9f * oneOne * otherOther && size > 0.0f)
		s = std::clamp((oneOther * dot(other, between) - otherOther * dot(one, between)) / size, 0.0f, 1.0f);
	// Clamp by projecting back and forth between the segments, which also handles their end points.
	const Vector3 projected = c + other * ClosestOnSegment(a + one * s, c, d);
	const Vector3 first = a + one * ClosestOnSegment(projected, a, b);
	return {first, c + other * ClosestOnSegment(first, c, d)};
}

// The projection of a point onto the triangle's plane, if its barycentric coordinates are inside the triangle.
std::optional<Vector3> ProjectOntoFace(Vector3 point, const Triangle &t)
{
	// v and w are the weights of t[1] and t[2]. A triangle without area has a zero normal and
	// gives no result, so callers fall back to its edges.
	const Vector3 ab = t[1] - t[0], ac = t[2] - t[0];
	const Vector3 normal = glm::cross(ab, ac);
	const float lengthSquared = dot(normal, normal);
	if (lengthSquared > 0.0f)
	{
		const Vector3 to = point - t[0];
		const float v = dot(glm::cross(to, ac), normal) / lengthSquared;
		const float w = dot(glm::cross(ab, to), normal) / lengthSquared;
		if (v >= 0.0f && w >= 0.0f && v + w <= 1.0f)
			return t[0] + ab * v + ac * w;
	}
	return std::nullopt;
}

// If the projection misses the face, the nearest point is on one of the three edges. That covers
// the corners and triangles without area.
Vector3 ClosestOnTriangle(Vector3 point, const Triangle &t)
{
	if (const std::optional<Vector3> onFace = ProjectOntoFace(point, t))
		return *onFace;
	Vector3 best = t[0];
	float bestDistanceSquared = std::numeric_limits<float>::max();
	for (int i = 0; i < 3; ++i)
	{
		const Vector3 from = t[i], to = t[(i + 1) % 3];
		const Vector3 candidate = from + (to - from) * ClosestOnSegment(point, from, to);
		const Vector3 gap = candidate - point;
		if (dot(gap, gap) < bestDistanceSquared)
		{
			bestDistanceSquared = dot(gap, gap);
			best = candidate;
		}
	}
	return best;
}

// Returns the closest points of segment a-b and the triangle. Unless the segment passes through
// the face, the minimum is at one of its ends or between it and a triangle edge, so those five
// candidates are enough.
ClosestPair ClosestToTriangle(Vector3 a, Vector3 b, const Triangle &t)
{
	const Vector3 atA = ClosestOnTriangle(a, t);
	ClosestPair best{a, atA};
	// A sphere needs only the point test.
	if (a == b)
		return best;
	const Vector3 normal = glm::cross(t[1] - t[0], t[2] - t[0]);
	const float sideA = dot(a - t[0], normal), sideB = dot(b - t[0], normal);
	if ((sideA < 0.0f) != (sideB < 0.0f))
	{
		// The sides are signed and differ in sign, so the divisor can't be zero. Sides of 3 and -1
		// cross at 3 / 4 of the way from a to b.
		const Vector3 crossing = a + (b - a) * (sideA / (sideA - sideB));
		// Returns the same point twice, so the distance is exactly zero. OverlapMeshes compares
		// the two for equality.
		if (ProjectOntoFace(crossing, t))
			return {crossing, crossing};
	}
	float bestDistanceSquared = dot(atA - a, atA - a);
	const auto consider = [&](const ClosestPair &pair)
	{
		const Vector3 gap = pair.one - pair.other;
		if (dot(gap, gap) < bestDistanceSquared)
		{
			bestDistanceSquared = dot(gap, gap);
			best = pair;
		}
	};
	consider({b, ClosestOnTriangle(b, t)});
	for (int i = 0; i < 3; ++i)
		consider(ClosestOfSegments(a, b, t[i], t[(i + 1) % 3]));
	return best;
}

// The parameter of the segment's point closest to a box, in the box's local space.
float ClosestOnSegmentToBox(Vector3 start, Vector3 segment, Vector3 halfExtents)
{
	// Half the derivative of the squared distance, which is monotonic along the segment.
	const auto derivative = [&](float t)
	{
		float sum = 0.0f;
		for (int i = 0; i < 3; ++i)
		{
			const float coordinate = start[i] + segment[i] * t;
			sum += segment[i] * (coordinate - std::clamp(coordinate, -halfExtents[i], halfExtents[i]));
		}
		return sum;
	};
	float low = 0.0f, high = 1.0f;
	float derivativeLow = derivative(low), derivativeHigh = derivative(high);
	// The derivative never decreases along the segment. If it is already non-negative at the
	// start, the start is closest; if it is still non-positive at the end, the end is.
	if (derivativeLow >= 0.0f)
		return low;
	if (derivativeHigh <= 0.0f)
		return high;
	// The derivative is piecewise linear between the box's planes: bracket its root, then interpolate.
	for (int i = 0; i < 3; ++i)
		for (const float side : {-halfExtents[i], halfExtents[i]})
		{
			// A segment parallel to this pair of planes never crosses them.
			if (segment[i] == 0.0f)
				continue;
			const float t = (side - start[i]) / segment[i];
			// The bracket only shrinks, so a plane outside it can be skipped for good. Once all
			// six are done, no bend is left between low and high.
			if (t <= low || t >= high)
				continue;
			const float value = derivative(t);
			if (value <= 0.0f)
				low = t, derivativeLow = value;
			else
				high = t, derivativeHigh = value;
		}
	// Linear interpolation of the root: derivatives of -2 at 0.25 and 2 at 0.75 give 0.5. If both
	// are equal the distance is constant there and low will do.
	return derivativeHigh > derivativeLow ? low - derivativeLow * (high - low) / (derivativeHigh - derivativeLow) : low;
}

ClosestPair ClosestToBox(Vector3 a, Vector3 b, const WorldShape &box)
{
	// The conjugate is the inverse only for a unit quaternion, so the rotation must be normalized.
	// In the box's space the closest point is a plain clamp, and a point inside the box is its own
	// closest point.
	const Quaternion inverse = glm::conjugate(box.rotation);
	const Vector3 start = inverse * (a - box.center);
	Vector3 near = start;
	if (a != b)
	{
		const Vector3 segment = inverse * (b - a);
		near = start + segment * ClosestOnSegmentToBox(start, segment, box.halfExtents);
	}
	const Vector3 onBox = glm::clamp(near, -box.halfExtents, box.halfExtents);
	return {box.center + box.rotation * near, box.center + box.rotation * onBox};
}

// --- sphere and capsule sweeps

// Conservative advancement. The distance between two convex shapes is convex along a linear sweep, so advancing by gap
// / closing speed never overshoots and converges in a few iterations.
template <class F>
SweepResult SweepCapsule(const WorldShape &moving, Vector3 direction, float length, float otherRadius,
						 ShapeHit &contact, F &&closest)
{
	// Both radii are moved into one sum, so only the core segment and the other shape's core have
	// to be tracked.
	const float radius = moving.radius + otherRadius;
	float travelled = 0.0f;
	for (int iteration = 0; iteration < 48; ++iteration)
	{
		const Vector3 shift = direction * travelled;
		const ClosestPair pair = closest(moving.a + shift, moving.b + shift);
		const Vector3 between = pair.other - pair.one;
		const float distance = glm::length(between);
		const float gap = distance - radius;
		// A slight penetration at the start is treated as touching and can still become a hit at
		// distance 0.
		if (iteration == 0 && gap < -tolerance)
			return SweepResult::InitialOverlap;
		if (distance <= 0.0f) // the core segment touches the other shape: there is no normal
			return iteration == 0 ? SweepResult::InitialOverlap : SweepResult::Miss;
		const Vector3 towards = between / distance;
		const float closing = dot(direction, towards);
		// Moving away or sliding along. As the distance is convex over the sweep, it can't shrink
		// again later.
		if (closing <= 1.0e-5f)
			return SweepResult::Miss;
		if (gap <= 1.0e-4f)
		{
			contact.distance = travelled;
			contact.normal = -towards;
			// Steps back from the other shape's core to its surface.
			contact.point = pair.other - towards * otherRadius;
			return SweepResult::Hit;
		}
		// A gap of 2 closing at 0.5 per unit travelled allows a step of 4. A head-on approach
		// closes at 1 and covers the gap in one step.
		travelled += gap / closing;
		if (travelled > length)
			return SweepResult::Miss;
	}
	return SweepResult::Miss;
}

// --- box sweeps

struct Axes
{
	// In the order of halfExtents.x, y and z, which the projections below pair with them by index.
	std::array<Vector3, 3> axis;
	explicit Axes(const Quaternion &rotation) : axis{rotation * Right, rotation * Up, rotation * Forward} {}
	const Vector3 &operator[](int i) const { return axis[i]; }
};

// Swept separating axis test (SAT): intersects, over all axes, the ranges of travel in which the projections overlap.
class SweptSat
{
public:
	SweptSat(const WorldShape &box, const Axes &axes, Vector3 direction, float length)
		: box(box), axes(axes), direction(direction), to(length)
	{
	}

	// False if `axis` separates the shapes for the whole sweep. `low` and `high` are the target's projection, relative
	// to the box's centre.
	bool Add(Vector3 axis, float low, float high)
	{
		// The axis need not have unit length: its length cancels out in first and last and is
		// divided out of the depth.
		const float lengthSquared = dot(axis, axis);
		if (lengthSquared < 1.0e-8f) // degenerate: the cross product of parallel edges
			return true;
		const float radius = std::abs(dot(axes[0], axis)) * box.halfExtents.x +
							 std::abs(dot(axes[1], axis)) * box.halfExtents.y +
							 std::abs(dot(axes[2], axis)) * box.halfExtents.z;
		const float speed = dot(direction, axis);
		const float scale = std::sqrt(lengthSquared);
		// The smaller way out of the overlap, negative if there is a gap. With a box radius of 1,
		// a target from 0.5 to 3 gives min(4, 0.5) = 0.5.
		const float depth = std::min(high + radius, radius - low) / scale;
		minDepth = std::min(minDepth, depth);
		// No travel along this axis, so the projections must overlap already. Overlap tests pass a
		// zero direction and take this path on every axis.
		if (std::abs(speed) <= 1.0e-6f * scale)
			return depth > tolerance;
		// The distances of entry and exit on this axis.
		const float first = ((speed > 0.0f ? low - radius : high + radius)) / speed;
		const float last = ((speed > 0.0f ? high + radius : low - radius)) / speed;
		// The shapes meet when the last axis begins to overlap, so the latest entry sets both
		// distance and normal. With radius 1, speed 1 and a target from 5 to 7, entry is at 4 and
		// exit at 8.
		if (first > from)
		{
			from = first;
			// Divided by the length with the sign chosen so that the unit normal points against
			// the travel.
			normal = axis / (speed > 0.0f ? -scale : scale);
		}
		to = std::min(to, last);
		return from <= to;
	}

	// Meaningful only after Add has returned true for all axes of the pair. It leaves
	// contact.point unset; Sweep fills it in afterwards.
	SweepResult Result(ShapeHit &contact) const
	{
		// Overlap on every axis before any travel means that the shapes already intersect.
		if (minDepth > tolerance)
			return SweepResult::InitialOverlap;
		if (normal == Zero)
			return SweepResult::Miss; // touching, but separating or sliding
		// The range starts slightly below zero, so an initial touch can have a negative entry
		// distance.
		contact.distance = std::max(0.0f, from);
		contact.normal = normal;
		return SweepResult::Hit;
	}

	// The smallest overlap at the start of the sweep, over the axes added so far.
	float minDepth = std::numeric_limits<float>::max();

private:
	// These are references, so the box and its axes must outlive the test.
	const WorldShape &box;
	const Axes &axes;
	Vector3 direction;
	float from = -2.0f * tolerance; // initial contact counts as a hit
	float to;
	Vector3 normal = Zero;
};

// Up to 13 axes: the triangle's normal, the three box axes and the nine cross products of box axes
// and triangle edges. Stops at the first axis that separates.
bool AddTriangleAxes(SweptSat &sat, const WorldShape &box, const Axes &axes, const Triangle &t)
{
	// Relative to the box's centre, as SweptSat::Add expects.
	const std::array<Vector3, 3> vertex = {t[0] - box.center, t[1] - box.center, t[2] - box.center};
	const std::array<Vector3, 3> edge = {t[1] - t[0], t[2] - t[1], t[0] - t[2]};
	const auto add = [&](Vector3 axis)
	{
		const float a = dot(vertex[0], axis), b = dot(vertex[1], axis), c = dot(vertex[2], axis);
		return sat.Add(axis, std::min({a, b, c}), std::max({a, b, c}));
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

// Up to 15 axes: three from each box and the nine cross products. The other box projects to its
// centre plus or minus its radius on the axis.
bool AddBoxAxes(SweptSat &sat, const WorldShape &box, const Axes &axes, const WorldShape &other)
{
	const Axes otherAxes(other.rotation);
	const Vector3 between = other.center - box.center;
	const auto add = [&](Vector3 axis)
	{
		const float middle = dot(between, axis);
		const float radius = std::abs(dot(otherAxes[0], axis)) * other.halfExtents.x +
							 std::abs(dot(otherAxes[1], axis)) * other.halfExtents.y +
							 std::abs(dot(otherAxes[2], axis)) * other.halfExtents.z;
		return sat.Add(axis, middle - radius, middle + radius);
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

// Sutherland-Hodgman clipping of a triangle against a box that is inflated by the tolerance. Returns the average of the
// remaining vertices: a point of the triangle that touches the box.
std::optional<Vector3> ClipToBox(const Triangle &t, const WorldShape &box)
{
	const Quaternion inverse = glm::conjugate(box.rotation);
	std::array<Vector3, 16> polygon, clipped; // each plane adds one vertex at most, rounding errors aside
	std::size_t count = 0;
	for (const Vector3 &vertex : t)
		polygon[count++] = inverse * (vertex - box.center);
	for (int plane = 0; plane < 6; ++plane)
	{
		// Positive beyond the plane. plane / 2 selects the axis and odd numbers the positive side,
		// so plane 3 is the upper y face.
		const auto outside = [&](Vector3 point)
		{ return (plane % 2 ? point[plane / 2] : -point[plane / 2]) - box.halfExtents[plane / 2] - 2.0f * tolerance; };
		std::size_t kept = 0;
		// One step can write two vertices, so the loop stops while there is still room for both.
		for (std::size_t i = 0; i < count && kept + 2 <= clipped.size(); ++i)
		{
			const Vector3 from = polygon[i], to = polygon[(i + 1) % count];
			const float fromSide = outside(from), toSide = outside(to);
			if (fromSide <= 0.0f)
				clipped[kept++] = from;
			// The edge crosses the plane, so the crossing point is kept as well: sides of 1 and -3
			// cut it a quarter of the way along.
			if ((fromSide <= 0.0f) != (toSide <= 0.0f))
				clipped[kept++] = from + (to - from) * (fromSide / (fromSide - toSide));
		}
		polygon = clipped;
		count = kept;
	}
	if (count == 0)
		return std::nullopt;
	const Vector3 sum = std::accumulate(polygon.begin(), polygon.begin() + count, Zero);
	return box.center + box.rotation * (sum / static_cast<float>(count));
}

std::array<Triangle, 12> TrianglesOf(const WorldShape &box)
{
	const Axes axes(box.rotation);
	std::array<Triangle, 12> triangles;
	for (int face = 0; face < 6; ++face)
	{
		// Cycles through the axes starting at the face's own. Faces 0 to 2 are the positive sides
		// and 3 to 5 the negative ones, so face 4 is the negative y side.
		const auto half = [&](int offset) { return axes[(face + offset) % 3] * box.halfExtents[(face + offset) % 3]; };
		const Vector3 middle = box.center + (face < 3 ? half(0) : -half(0)), u = half(1), v = half(2);
		// Both triangles of a face span the same diagonal. Opposite faces wind the same way in
		// space, so the winding doesn't tell outside from inside; clipping ignores it.
		triangles[2 * face] = {middle - u - v, middle + u - v, middle + u + v};
		triangles[2 * face + 1] = {middle - u - v, middle + u + v, middle - u + v};
	}
	return triangles;
}

// The contact point of a swept box. `nearest` is the target's point closest to the box's centre, which is the answer
// for face contacts; other contacts are found by clipping the target's surface.
template <class F> Vector3 ContactPoint(const WorldShape &moved, Vector3 nearest, F &&getSurface)
{
	// If the nearest point doesn't touch the box, the contact is at an edge or corner. The surface
	// is requested only then, which spares building triangles for face contacts.
	if (glm::length(ClosestToBox(nearest, nearest, moved).other - nearest) > 2.0f * tolerance)
		for (const Triangle &t : getSurface())
			if (const std::optional<Vector3> point = ClipToBox(t, moved))
				return *point;
	// Also the fallback when clipping leaves nothing of any triangle.
	return nearest;
}

WorldShape MovedBox(const WorldShape &box, Vector3 shift)
{
	return MakeBox(box.center + shift, box.halfExtents, box.rotation);
}

// Fills in contact.point for capsules only. For boxes the caller computes it once the nearest
// triangle is known.
SweepResult SweepTriangle(const WorldShape &moving, Vector3 direction, float length, const Triangle &t,
						  ShapeHit &contact)
{
	if (moving.kind == WorldShape::Kind::Capsule)
		return SweepCapsule(moving, direction, length, 0.0f, contact,
							[&](Vector3 a, Vector3 b) { return ClosestToTriangle(a, b, t); });
	const Axes axes(moving.rotation);
	SweptSat sat(moving, axes, direction, length);
	return AddTriangleAxes(sat, moving, axes, t) ? sat.Result(contact) : SweepResult::Miss;
}

bool OverlapsTriangle(const WorldShape &shape, const Triangle &t)
{
	if (shape.kind == WorldShape::Kind::Capsule)
	{
		const ClosestPair pair = ClosestToTriangle(shape.a, shape.b, t);
		const Vector3 gap = pair.one - pair.other;
		// Strictly less, so shapes that merely touch don't overlap.
		return dot(gap, gap) < shape.radius * shape.radius;
	}
	const Axes axes(shape.rotation);
	// With no direction and no length, the sweep becomes a static test that requires an overlap
	// above the tolerance on each axis.
	SweptSat sat(shape, axes, Zero, 0.0f);
	return AddTriangleAxes(sat, shape, axes, t);
}

// Returns the nearer root of the quadratic for a unit direction. It is negative if the sphere is
// behind or around the origin, so callers must check. From (-3, 0, 0) along +x, a unit sphere at
// zero has b = -3 and h = 1, giving 3 - 1 = 2.
std::optional<float> RaycastSphere(Vector3 center, float radius, Vector3 origin, Vector3 direction)
{
	const Vector3 to = origin - center;
	const float b = dot(direction, to);
	const float h = b * b - dot(to, to) + radius * radius;
	if (h < 0.0f)
		return std::nullopt;
	return -b - std::sqrt(h);
}

std::optional<ShapeHit> RaycastCapsule(const WorldShape &shape, Vector3 origin, Vector3 direction, float length)
{
	const Vector3 middle = (shape.a + shape.b) * 0.5f;
	const Vector3 segment = shape.b - shape.a;
	// Advance the origin close to the shape first: from far away the quadratic loses precision.
	const float reach = glm::length(segment) * 0.5f + shape.radius;
	// Stops 1% short of the bounding sphere: with the middle 1000 ahead and a reach of 1, the ray
	// starts at 998.99. An origin already near the shape or past it stays where it is.
	const float skipped = std::max(0.0f, dot(middle - origin, direction) - reach * 1.01f);
	if (skipped > length)
		return std::nullopt;
	const Vector3 start = origin + direction * skipped;

	const Vector3 inside = shape.a + segment * ClosestOnSegment(start, shape.a, shape.b) - start;
	// A ray that starts inside reports no hit, as in RaycastBox.
	if (dot(inside, inside) < shape.radius * shape.radius)
		return std::nullopt;

	// The start is outside the capsule, so the smallest non-negative entry into any of its parts
	// is the entry into the whole. Infinity means that no part was hit.
	float distance = floatInfinity;
	const auto consider = [&](std::optional<float> candidate)
	{
		if (candidate && *candidate >= 0.0f)
			distance = std::min(distance, *candidate);
	};
	consider(RaycastSphere(shape.a, shape.radius, start, direction));
	const float lengthSquared = dot(segment, segment);
	if (lengthSquared > 0.0f)
	{
		consider(RaycastSphere(shape.b, shape.radius, start, direction));
		// The cylinder: solve in the plane perpendicular to the axis.
		const Vector3 to = start - shape.a;
		// Removing the components along the axis reduces the cylinder to a circle. For a ray
		// parallel to the axis nothing remains, a is close to zero and only the end spheres count.
		const Vector3 acrossRay = direction - segment * (dot(direction, segment) / lengthSquared);
		const Vector3 acrossTo = to - segment * (dot(to, segment) / lengthSquared);
		const float a = dot(acrossRay, acrossRay);
		const float b = dot(acrossRay, acrossTo);
		const float h = b * b - a * (dot(acrossTo, acrossTo) - shape.radius * shape.radius);
		if (a > 1.0e-10f && h >= 0.0f)
		{
			const float t = (-b - std::sqrt(h)) / a;
			const float along = dot(to + direction * t, segment);
			// Beyond either end the infinite cylinder isn't part of the shape; the spheres cover
			// those places.
			if (along > 0.0f && along < lengthSquared)
				consider(t);
		}
	}
	if (skipped + distance > length || distance == floatInfinity)
		return std::nullopt;
	ShapeHit contact;
	contact.distance = skipped + distance;
	contact.point = start + direction * distance;
	contact.normal = Normalized(contact.point - shape.a - segment * ClosestOnSegment(contact.point, shape.a, shape.b));
	return contact;
}

// Slab method in the box's local space: the ray is inside the box between the last entry and the
// first exit over the three axes.
std::optional<ShapeHit> RaycastBox(const WorldShape &shape, Vector3 origin, Vector3 direction, float length)
{
	const Quaternion inverse = glm::conjugate(shape.rotation);
	const Vector3 from = inverse * (origin - shape.center), ray = inverse * direction;
	float enter = -floatInfinity, leave = length;
	int side = 0;
	for (int i = 0; i < 3; ++i)
	{
		// Parallel to these two faces: the ray either stays between them or misses. Dividing by
		// such a component would be useless.
		if (std::abs(ray[i]) < 1.0e-9f)
		{
			if (std::abs(from[i]) > shape.halfExtents[i])
				return std::nullopt;
			continue;
		}
		// The ray meets the face on the side it comes from first. With half extent 1, start -3 and
		// direction 1 the two distances are 2 and 4.
		const float toNear = (-std::copysign(shape.halfExtents[i], ray[i]) - from[i]) / ray[i];
		const float toFar = (std::copysign(shape.halfExtents[i], ray[i]) - from[i]) / ray[i];
		if (toNear > enter)
		{
			enter = toNear;
			side = i;
		}
		leave = std::min(leave, toFar);
	}
	// A negative entry means that the origin is inside or the box is behind. Since leave began at
	// length, a box beyond the ray's end fails here too.
	if (enter < 0.0f || enter > leave)
		return std::nullopt;
	Vector3 normal = Zero;
	normal[side] = ray[side] > 0.0f ? -1.0f : 1.0f;
	return ShapeHit{enter, origin + direction * enter, shape.rotation * normal};
}

}

WorldShape MakeSphere(Vector3 center, float radius)
{
	WorldShape shape;
	// Both ends get exactly the same value, which the a == b shortcuts for spheres depend on.
	shape.a = shape.b = center;
	shape.radius = radius;
	return shape;
}

WorldShape MakeBox(Vector3 center, Vector3 halfExtents, const Quaternion &rotation)
{
	WorldShape shape;
	shape.kind = WorldShape::Kind::Box;
	shape.center = center;
	shape.halfExtents = halfExtents;
	shape.rotation = rotation;
	return shape;
}

Aabb ComputeAabb(const WorldShape &shape)
{
	if (shape.kind == WorldShape::Kind::Capsule)
		return {glm::min(shape.a, shape.b) - shape.radius, glm::max(shape.a, shape.b) + shape.radius};
	Vector3 center = shape.center, halfExtents = shape.halfExtents;
	if (shape.kind == WorldShape::Kind::Mesh)
	{
		// The mesh's own bounds are unscaled and unrotated, and need not be centred on its origin.
		// The absolute value below allows for negative scales.
		const Aabb &own = shape.mesh->bounds;
		center += shape.rotation * (own.Center() * shape.scale);
		halfExtents = glm::abs(own.Size() * 0.5f * shape.scale);
	}
	const Axes axes(shape.rotation);
	// The box's extent on each world axis. A box with half extents of 1 turned 45 degrees about y
	// reaches 0.707 + 0.707 = 1.414 along x.
	const Vector3 reach =
		glm::abs(axes[0]) * halfExtents.x + glm::abs(axes[1]) * halfExtents.y + glm::abs(axes[2]) * halfExtents.z;
	return {center - reach, center + reach};
}

// For a capsule, the rotation turns Up onto the direction from a to b. Spin about that axis is
// arbitrary, as the shape is round.
std::pair<Vector3, Quaternion> PoseOf(const WorldShape &shape)
{
	if (shape.kind != WorldShape::Kind::Capsule)
		return {shape.center, shape.rotation};
	const Vector3 segment = Normalized(shape.b - shape.a);
	const Vector3 middle = (shape.a + shape.b) * 0.5f;
	if (segment == Zero || segment.y > 0.99999f)
		return {middle, IdentityRotation};
	// Pointing straight down, the cross product below vanishes, so a half turn about x is used
	// instead.
	if (segment.y < -0.99999f)
		return {middle, Quaternion(0.0f, 1.0f, 0.0f, 0.0f)};
	const Vector3 axis = glm::cross(Up, segment);
	// Normalizing (1 + cosine, cross product) yields the rotation between two unit vectors without
	// trigonometry. For a segment along +x this is (1, 0, 0, -1) before normalizing, a quarter
	// turn about -z.
	return {middle, glm::normalize(Quaternion(1.0f + segment.y, axis.x, axis.y, axis.z))};
}

std::optional<ShapeHit> RaycastShape(const WorldShape &shape, const Aabb &bounds, Vector3 origin, Vector3 direction,
									 float length)
{
	switch (shape.kind)
	{
	case WorldShape::Kind::Capsule:
		return RaycastCapsule(shape, origin, direction, length);
	case WorldShape::Kind::Box:
		return RaycastBox(shape, origin, direction, length);
	case WorldShape::Kind::Mesh:
		break;
	}
	// Clip the ray to the mesh's bounding sphere.
	const Vector3 middle = bounds.Center();
	// Half the diagonal plus a small margin, so that surfaces on the sphere itself aren't clipped
	// away.
	const float reach = glm::length(bounds.Size()) * 0.5f + 0.1f;
	const float along = dot(middle - origin, direction);
	const float from = std::max(0.0f, along - reach), to = std::min(length, along + reach);
	if (from > to)
		return std::nullopt;
	const std::optional<MeshHit> hit = RaycastMesh(shape, origin + direction * from, origin + direction * to);
	if (!hit)
		return std::nullopt;
	// The fraction refers to the clipped ray: from 90 to 110, a fraction of 0.25 is distance 95.
	const float distance = from + hit->fraction * (to - from);
	// Meshes are hit from both sides, so the normal is turned to face the ray.
	return ShapeHit{distance, origin + direction * distance,
					dot(hit->normal, direction) > 0.0f ? -hit->normal : hit->normal};
}

// The moving shape must be a capsule or a box. The contact's normal points from the target towards
// it.
SweepResult Sweep(const WorldShape &moving, Vector3 direction, float length, const WorldShape &target,
				  ShapeHit &contact)
{
	if (target.kind == WorldShape::Kind::Mesh)
	{
		Aabb path = ComputeAabb(moving);
		// Bounds of the whole path, from the start to the end of the sweep, so that no triangle on
		// the way is missed.
		path.min = glm::min(path.min, path.min + direction * length) - tolerance;
		path.max = glm::max(path.max, path.max + direction * length) + tolerance;
		SweepResult result = SweepResult::Miss;
		Triangle hit;
		VisitTriangles(target, path,
					   [&](const Triangle &t)
					   {
						   ShapeHit candidate;
						   const SweepResult found = SweepTriangle(
							   moving, direction, result == SweepResult::Hit ? contact.distance : length, t, candidate);
						   // An initial overlap counts only as long as no triangle gives a proper
						   // hit. A hit replaces it below, whatever the order of the triangles.
						   if (found == SweepResult::InitialOverlap && result == SweepResult::Miss)
							   result = found;
						   if (found != SweepResult::Hit ||
							   (result == SweepResult::Hit && candidate.distance >= contact.distance))
							   return true;
						   result = found;
						   contact = candidate;
						   hit = t;
						   return true;
					   });
		// Only boxes still need a contact point here, computed at the place where the box stops.
		if (result == SweepResult::Hit && moving.kind == WorldShape::Kind::Box)
		{
			const WorldShape moved = MovedBox(moving, direction * contact.distance);
			contact.point =
				ContactPoint(moved, ClosestOnTriangle(moved.center, hit), [&] { return std::span(&hit, 1); });
		}
		return result;
	}
	if (moving.kind == WorldShape::Kind::Capsule)
		return SweepCapsule(moving, direction, length, target.kind == WorldShape::Kind::Capsule ? target.radius : 0.0f,
							contact,
							[&](Vector3 a, Vector3 b)
							{
								return target.kind == WorldShape::Kind::Capsule
										   ? ClosestOfSegments(a, b, target.a, target.b)
										   : ClosestToBox(a, b, target);
							});
	if (target.kind == WorldShape::Kind::Capsule)
	{
		// Box against capsule: sweep the capsule in the opposite direction.
		const SweepResult result = SweepCapsule(target, -direction, length, 0.0f, contact,
												[&](Vector3 a, Vector3 b) { return ClosestToBox(a, b, moving); });
		if (result == SweepResult::Hit)
		{
			// The point was found on the box at its starting place, with the capsule moved back
			// towards it. Adding the travel puts it where the shapes really meet, and the normal
			// is turned around because the roles were swapped.
			contact.point += direction * contact.distance;
			contact.normal = -contact.normal;
		}
		return result;
	}
	const Axes axes(moving.rotation);
	SweptSat sat(moving, axes, direction, length);
	const SweepResult result = AddBoxAxes(sat, moving, axes, target) ? sat.Result(contact) : SweepResult::Miss;
	if (result == SweepResult::Hit)
	{
		const WorldShape moved = MovedBox(moving, direction * contact.distance);
		contact.point = ContactPoint(moved, ClosestToBox(moved.center, moved.center, target).other,
									 [&] { return TrianglesOf(target); });
	}
	return result;
}

// Two meshes intersect if an edge of one crosses a triangle of the other.
static bool OverlapMeshes(const WorldShape &one, const WorldShape &other)
{
	bool found = false;
	VisitTriangles(one, ComputeAabb(other),
				   [&](const Triangle &t)
				   {
					   // Only triangles of the other mesh near this one need the edge tests.
					   const Aabb bounds{glm::min(t[0], glm::min(t[1], t[2])), glm::max(t[0], glm::max(t[1], t[2]))};
					   VisitTriangles(other, bounds,
									  [&](const Triangle &u)
									  {
										  for (int i = 0; i < 3 && !found; ++i)
										  {
											  const ClosestPair first = ClosestToTriangle(t[i], t[(i + 1) % 3], u);
											  const ClosestPair second = ClosestToTriangle(u[i], u[(i + 1) % 3], t);
											  // Exact comparison works because ClosestToTriangle
											  // returns one point twice for a crossing. A mesh
											  // enclosed by another without crossing it doesn't
											  // count.
											  found = first.one == first.other || second.one == second.other;
										  }
										  return !found;
									  });
					   return !found;
				   });
	return found;
}

bool Overlap(const WorldShape &one, const WorldShape &other)
{
	if (other.kind == WorldShape::Kind::Mesh)
	{
		if (one.kind == WorldShape::Kind::Mesh)
			return OverlapMeshes(one, other);
		// Test a shrunken copy first and grow it: on dense terrain a large shape covers thousands of triangles, and one
		// hit is enough.
		bool found = false;
		const Vector3 size = ComputeAabb(one).Size();
		// A shape 16 across is tried at 1/16, 1/4 and full size. A hit on a smaller copy is final,
		// while a miss proves nothing until the factor reaches 1.
		for (float factor = std::min(1.0f, initialSearchSize / std::max({size.x, size.y, size.z})); !found;
			 factor *= 4.0f)
		{
			const WorldShape core = ScaledBy(one, std::min(factor, 1.0f));
			VisitTriangles(other, ComputeAabb(core),
						   [&](const Triangle &t) { return !(found = OverlapsTriangle(core, t)); });
			if (factor >= 1.0f)
				break;
		}
		return found;
	}
	// Swaps the arguments so that the mesh comes second, where the branch above handles it.
	if (one.kind == WorldShape::Kind::Mesh)
		return Overlap(other, one);
	if (one.kind == WorldShape::Kind::Box && other.kind == WorldShape::Kind::Box)
	{
		const Axes axes(one.rotation);
		SweptSat sat(one, axes, Zero, 0.0f);
		return AddBoxAxes(sat, one, axes, other);
	}
	// Here the other shape is a capsule. After the swap, one is a capsule in everything that
	// follows.
	if (one.kind == WorldShape::Kind::Box)
		return Overlap(other, one);
	const ClosestPair pair = other.kind == WorldShape::Kind::Box ? ClosestToBox(one.a, one.b, other)
																 : ClosestOfSegments(one.a, one.b, other.a, other.b);
	const float reach = one.radius + (other.kind == WorldShape::Kind::Box ? 0.0f : other.radius);
	const Vector3 gap = pair.one - pair.other;
	return dot(gap, gap) < reach * reach;
}

// A point inside a capsule or box is returned unchanged. maxDistance applies to meshes only; the
// other kinds return their closest point however far away it is.
std::optional<Vector3> ClosestPoint(const WorldShape &shape, Vector3 point, float maxDistance)
{
	switch (shape.kind)
	{
	case WorldShape::Kind::Capsule:
	{
		const Vector3 axis = shape.a + (shape.b - shape.a) * ClosestOnSegment(point, shape.a, shape.b);
		const Vector3 out = point - axis;
		const float distance = glm::length(out);
		// The division is reached only when distance exceeds the radius, so it isn't zero for a
		// point on the axis.
		return distance <= shape.radius ? point : axis + out * (shape.radius / distance);
	}
	case WorldShape::Kind::Box:
		return ClosestToBox(point, point, shape).other;
	case WorldShape::Kind::Mesh:
		break;
	}
	// Expand the search radius in stages, so that distant triangles are usually never visited.
	std::optional<Vector3> best;
	// With a maximum of 10 the radii tried are 1, 4 and 10.
	for (float near = std::min(maxDistance, initialSearchSize); !best; near *= 4.0f)
	{
		near = std::min(near, maxDistance);
		// Candidates must lie within the radius, not just within the cube that is searched. One in
		// a corner of the cube could be farther away than a triangle outside it.
		float bestDistanceSquared = near * near;
		VisitTriangles(shape, {point - near, point + near},
					   [&](const Triangle &t)
					   {
						   const Vector3 low = glm::min(t[0], glm::min(t[1], t[2]));
						   const Vector3 high = glm::max(t[0], glm::max(t[1], t[2]));
						   const Vector3 toBox = point - glm::clamp(point, low, high);
						   // The distance to the triangle's bounds is a cheap lower limit, so most
						   // of the exact test is saved for triangles that can still win.
						   if (dot(toBox, toBox) > bestDistanceSquared)
							   return true;
						   const Vector3 candidate = ClosestOnTriangle(point, t);
						   const Vector3 gap = candidate - point;
						   if (dot(gap, gap) <= bestDistanceSquared)
						   {
							   bestDistanceSquared = dot(gap, gap);
							   best = candidate;
						   }
						   return true;
					   });
		// The full distance has been searched, so the result stays empty if nothing was found.
		if (near >= maxDistance)
			break;
	}
	return best;
}

}
