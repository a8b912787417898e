#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "engine/core/math/Maths.h"
#include "engine/physics/collision/Collider.h"

// The narrow phase of 3D queries and triggers: raycasts, sweeps (shape casts), overlap tests and closest points, all in
// world space. Internal to engine/physics.
//
// It doesn't call Bullet's narrow phase because most colliders don't exist in Bullet. Bullet's tests need a
// btCollisionShape and a transform for each side, and a collider only gets those when it belongs to a dynamic body or
// one comes near (Simulation.h); that is why thousands of kinematic characters and triggers cost the solver nothing.
// With only capsules, boxes and triangles, no general GJK/EPA is needed either: capsules use closest points and
// conservative advancement, boxes the separating axis test. These work on plain values, have no collision margin, tell
// an initial overlap from a hit, and skip the remaining triangle tests of an overlap after the first hit.
//
// Bullet still provides the BVHs (ColliderSpace.h, MeshShape.h) and generates the contacts of dynamic bodies.
namespace Talvaro
{

struct MeshShape;
struct TriangleMesh;

// A collision shape in world space.
struct WorldShape
{
	enum class Kind
	{
		Capsule, // all points within `radius` of the segment from a to b; a sphere if a == b
		Box,
		Mesh,
	} kind = Kind::Capsule;

	Vector3 a = Zero, b = Zero;
	float radius = 0.0f;

	Vector3 center = Zero; // Box and Mesh
	Quaternion rotation = IdentityRotation;
	Vector3 halfExtents = Zero; // Box
	Vector3 scale = One;        // Mesh
	const MeshShape *mesh = nullptr;
	std::shared_ptr<const TriangleMesh> owner; // keeps `mesh` alive
};

WorldShape MakeSphere(Vector3 center, float radius);
WorldShape MakeBox(Vector3 center, Vector3 halfExtents, const Quaternion &rotation);

Aabb ComputeAabb(const WorldShape &shape);

// The centre and rotation of a shape. A capsule's local axis is y.
std::pair<Vector3, Quaternion> PoseOf(const WorldShape &shape);

struct ShapeHit
{
	float distance = 0.0f;
	Vector3 point = Zero;  // on the shape that was hit
	Vector3 normal = Zero; // points away from that shape
};

// The first intersection of a ray with a shape, whose AABB is `bounds`. `direction` must be normalised. A ray that
// starts inside the shape misses.
std::optional<ShapeHit> RaycastShape(const WorldShape &shape, const Aabb &bounds, Vector3 origin, Vector3 direction,
									 float length);

// The outcome of sweeping a capsule or box along a straight line. Meshes can only be the target.
enum class SweepResult
{
	Miss,
	Hit,
	InitialOverlap, // overlapping at the start; for a mesh, only if no other triangle is hit later
};
SweepResult Sweep(const WorldShape &moving, Vector3 direction, float length, const WorldShape &target,
				  ShapeHit &contact);

bool Overlap(const WorldShape &one, const WorldShape &other);

// The point of a shape closest to `point`, or `point` itself if it is inside. Meshes are only searched within
// `maxDistance`.
std::optional<Vector3> ClosestPoint(const WorldShape &shape, Vector3 point, float maxDistance);

}
