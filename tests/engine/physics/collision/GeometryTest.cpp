/*
 * Checks Overlap and Sweep against Bullet's GJK distance on thousands of random pairs of shapes.
 * Make builds each sample twice from the same numbers: as a WorldShape far from the origin, and as
 * a hull relative to the site, where the reference calculation loses less precision. The test
 * first compares overlaps and then, for pairs that start apart, samples the sweep's path and
 * checks its hit point. The generator has a fixed seed, so the traced index of a failing case can
 * be found again.
 */
#include "engine/physics/collision/Geometry.h"

#include <random>

#include <BulletCollision/CollisionShapes/btConvexHullShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>
#include <gtest/gtest.h>

#include "engine/physics/collision/Colliders.h"
#include "engine/physics/collision/MeshShape.h"

namespace Talvaro
{

namespace
{

// Far enough from the origin for rounding errors to matter.
const Vector3 siteOrigin{100.0f, 20.0f, -100.0f};

// A shape for our narrow phase, and the same as a convex hull with a radius, relative to the site, for Bullet's GJK.
struct Sample
{
	WorldShape shape;
	std::vector<Vector3> hull;
};

// Negative or 0 if they intersect.
float GjkDistance(const Sample &one, Vector3 shift, const Sample &other)
{
	btConvexHullShape a, b;
	for (const Vector3 &point : one.hull)
		a.addPoint({point.x + shift.x, point.y + shift.y, point.z + shift.z});
	for (const Vector3 &point : other.hull)
		b.addPoint({point.x, point.y, point.z});
	btGjkEpaSolver2::sResults result;
	const btTransform &identity = btTransform::getIdentity();
	// In single precision GJK sometimes stops early and overestimates, so start it from several directions.
	float distance = BT_LARGE_FLOAT;
	for (int i = 0; i < 8; ++i)
	{
		const btVector3 guess(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1);
		const bool areApart = btGjkEpaSolver2::Distance(&a, identity, &b, identity, guess, result);
		distance = std::min(distance, areApart ? result.distance : 0.0f);
	}
	// The hulls are only the cores of the shapes, so both radii come off the distance; a capsule's
	// hull is just its two end points.
	return distance - one.shape.radius - other.shape.radius;
}

class GeometryTest : public testing::Test
{
protected:
	float Between(float low, float high) { return std::uniform_real_distribution(low, high)(random); }
	Vector3 Within(float size) { return {Between(-size, size), Between(-size, size), Between(-size, size)}; }

	Sample Make(WorldShape::Kind kind, Vector3 at)
	{
		Sample sample;
		WorldShape &shape = sample.shape;
		shape.kind = kind;
		if (kind == WorldShape::Kind::Capsule)
		{
			sample.hull = {at + Within(1.5f), at + Within(1.5f)};
			shape.a = siteOrigin + sample.hull[0];
			shape.b = siteOrigin + sample.hull[1];
			shape.radius = Between(0.05f, 0.5f);
		}
		else if (kind == WorldShape::Kind::Box)
		{
			// The added 0.1 keeps a box from being flat.
			shape = MakeBox(siteOrigin + at, glm::abs(Within(1.5f)) + 0.1f, FromEuler(Within(180.0f)));
			for (int i = 0; i < 8; ++i)
				sample.hull.push_back(at + shape.rotation * (shape.halfExtents *
															 Vector3(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1)));
		}
		else
		{
			const auto mesh = std::make_shared<TriangleMesh>();
			mesh->vertices = sample.hull = {at + Within(4.0f), at + Within(4.0f), at + Within(4.0f)};
			mesh->triangles = {0, 1, 2};
			shape.center = siteOrigin;
			shape.mesh = GetMeshShape(*mesh);
			// Keeps the mesh alive after the local pointer is gone.
			shape.owner = mesh;
		}
		return sample;
	}

	std::mt19937 random{7};
};

}

TEST_F(GeometryTest, AgreesWithBullet)
{
	using enum WorldShape::Kind;
	constexpr float tolerance = 0.01f, length = 10.0f;
	int overlaps = 0, hits = 0;
	// The remainders by 3, 2 and 4 combine target kind, moving kind and starting range. They
	// repeat every 12 cases, so each combination comes up 500 times.
	for (int i = 0; i < 6000; ++i)
	{
		SCOPED_TRACE(i);
		const Sample target = Make(static_cast<WorldShape::Kind>(i % 3), Zero);
		const Vector3 start = Within(i % 4 < 2 ? 1.0f : 5.0f), direction = Normalized(Within(1.0f) - start);
		const Sample moving = Make(i % 2 ? Capsule : Box, start);

		const float distance = GjkDistance(moving, Zero, target);
		// Within the tolerance either answer is accepted, since rounding decides it.
		if (distance < -tolerance || distance > tolerance)
			ASSERT_EQ(Overlap(moving.shape, target.shape), distance < 0.0f) << distance;
		overlaps += distance <= 0.0f;
		if (distance <= tolerance)
			continue;

		// The way is free up to the hit, and there the hit point lies on both shapes.
		ShapeHit hit;
		const bool isHit = Sweep(moving.shape, direction, length, target.shape, hit) == SweepResult::Hit;
		const float free = isHit ? hit.distance : length;
		// Samples the path at 1/8 to 7/8 of the free distance; the end itself may touch and is
		// checked with the tolerance.
		for (int step = 1; step < 8; ++step)
			ASSERT_GT(GjkDistance(moving, direction * (free * step / 8), target), 0.0f);
		ASSERT_GT(GjkDistance(moving, direction * free, target), -tolerance);
		if (!isHit)
			continue;
		++hits;
		// A hull of a single point turns GjkDistance into the distance from a shape to the hit
		// point.
		const Sample point{{}, {hit.point - siteOrigin}};
		ASSERT_LT(GjkDistance(moving, direction * free, point), tolerance);
		ASSERT_LT(GjkDistance(target, Zero, point), tolerance);
	}
	// Guards against a run that passes because the random shapes hardly ever met.
	EXPECT_GT(overlaps, 1000);
	EXPECT_GT(hits, 1000);
}

}
