#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "engine/core/math/Maths.h"
#include "engine/physics/collision/Collider.h"

// Distances, rays and sweeps between the shapes of colliders, in world space. For the sources of this folder only.
namespace Talvaro
{

struct PreparedMesh;
struct TriangleMesh;

// A shape as it stands in the world.
struct Solid
{
	enum class Kind
	{
		Round, // all points within `radius` of the line from a to b: a capsule, or a sphere when both are the same
		Box,
		Mesh,
	} kind = Kind::Round;

	Vector3 a = Zero, b = Zero;
	float radius = 0.0f;

	Vector3 center = Zero; // Box and Mesh
	Quaternion rotation = NoRotation;
	Vector3 half = Zero; // Box
	Vector3 scale = One; // Mesh
	const PreparedMesh *mesh = nullptr;
	std::shared_ptr<const TriangleMesh> owner; // of the prepared mesh
};

Solid MakeSphere(Vector3 center, float radius);
Solid MakeBox(Vector3 center, Vector3 half, const Quaternion &rotation);

Bounds BoundsOf(const Solid &solid);

// The middle of a solid, and the rotation by which a standing capsule or an upright box or mesh comes to lie as it
// does.
std::pair<Vector3, Quaternion> FrameOf(const Solid &solid);

struct Contact
{
	float distance = 0.0f;
	Vector3 point = Zero;  // on the shape that was hit
	Vector3 normal = Zero; // away from it
};

// The first point of a ray, whose direction has a length of 1, on a shape. None when it begins inside.
std::optional<Contact> RayAgainst(const Solid &solid, const Bounds &bounds, Vector3 origin, Vector3 direction,
								  float length);

// A shape (no mesh) moved along a line.
enum class SweepResult
{
	Miss,
	Hit,
	Inside, // the two are in each other at the start; of a mesh, only when nothing else is hit later
};
SweepResult Sweep(const Solid &moving, Vector3 direction, float length, const Solid &still, Contact &contact);

bool Overlap(const Solid &one, const Solid &other);

// The point of a shape nearest to another point, which is itself when it lies inside. For meshes only as far as
// `reach`; none beyond that.
std::optional<Vector3> ClosestPoint(const Solid &solid, Vector3 point, float reach);

}
