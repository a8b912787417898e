/*
 * Turns box, sphere, capsule and mesh components into world-space shapes for the 3D physics world.
 * Setters check a value, store it and report it through ShapeChanged. MakeState pairs a
 * ColliderState3D with a function that derives the shape from the component's fields and the
 * state's scale, and returns false when the result is unusable. Space leads to the broadphase that
 * holds the collider.
 */
#include "engine/physics/collision/Colliders.h"

#include <algorithm>

#include <glm/common.hpp>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/collision/MeshShape.h"
#include "engine/physics/dynamics3d/Simulation.h"

namespace Talvaro
{

namespace
{

ColliderSpace &WorldOf(const Collider &collider)
{
	return collider.App().Get<PhysicsWorld>().GetImpl();
}

// Compares signed values, so callers pass absolute scales; otherwise a mirrored axis such as -3
// would lose to 1.
float MaxComponent(Vector3 value)
{
	return std::max({value.x, value.y, value.z});
}

}

// --- box

void BoxCollider::Describe(ClassInfo<BoxCollider> &c)
{
	c.Base<Collider>();
	c.Fields<&BoxCollider::center, &BoxCollider::size>();
}

void BoxCollider::SetCenter(Vector3 value)
{
	// A rejected value leaves the old centre in place and reports no change.
	if (value == center || !Validate(value, MaxPosition, "centre"))
		return;
	center = value;
	ShapeChanged();
}

void BoxCollider::SetSize(Vector3 value)
{
	if (value == size || !Validate(value, MaxSize, "size"))
		return;
	size = value;
	ShapeChanged();
}

std::unique_ptr<ColliderState> BoxCollider::MakeState() const
{
	// The function captures nothing and reads the component through state.collider, so each call
	// sees the current fields. The cast holds because the state is built from *this.
	return std::make_unique<ColliderState3D>(*this,
											 [](ColliderState3D &state, WorldShape &shape)
											 {
												 const auto &box = static_cast<const BoxCollider &>(state.collider);
												 state.offset = state.scale * box.center;
												 shape.kind = WorldShape::Kind::Box;
												 // Negative sizes or scales must not give negative
												 // extents: size (2, 1, 4) at scale (-3, 1, 1) gives
												 // (3, 0.5, 2).
												 shape.halfExtents = glm::abs(box.size * state.scale) * 0.5f;
												 // Checked again after scaling, since a large scale
												 // can push an accepted size out of range.
												 return IsWithin(shape.halfExtents, MaxSize);
											 });
}

ColliderSpace &BoxCollider::Space() const
{
	return WorldOf(*this);
}

// --- sphere

void SphereCollider::Describe(ClassInfo<SphereCollider> &c)
{
	c.Base<Collider>();
	c.Fields<&SphereCollider::center, &SphereCollider::radius>();
}

void SphereCollider::SetRadius(float value)
{
	if (value == radius || !Validate(Vector3(value), MaxSize, "radius"))
		return;
	radius = value;
	ShapeChanged();
}

std::unique_ptr<ColliderState> SphereCollider::MakeState() const
{
	return std::make_unique<ColliderState3D>(*this,
											 [](ColliderState3D &state, WorldShape &shape)
											 {
												 const auto &sphere =
													 static_cast<const SphereCollider &>(state.collider);
												 state.offset = state.scale * sphere.center;
												 // A sphere can't stretch, so the largest axis scale
												 // wins: radius 0.5 at scale (1, -3, 2) becomes 1.5.
												 shape.radius =
													 std::abs(sphere.radius) * MaxComponent(glm::abs(state.scale));
												 return IsWithin(Vector3(shape.radius), MaxSize);
											 });
}

ColliderSpace &SphereCollider::Space() const
{
	return WorldOf(*this);
}

// --- capsule

void CapsuleCollider::Describe(ClassInfo<CapsuleCollider> &c)
{
	c.Base<Collider>();
	c.Fields<&CapsuleCollider::center, &CapsuleCollider::radius, &CapsuleCollider::height, &CapsuleCollider::axis>();
}

void CapsuleCollider::SetCenter(Vector3 value)
{
	SetShape(value, radius, height, axis);
}

void CapsuleCollider::SetHeight(float value)
{
	SetShape(center, radius, value, axis);
}

void CapsuleCollider::SetShape(Vector3 newCenter, float newRadius, float newHeight, CapsuleAxis newAxis)
{
	if (newCenter == center && newRadius == radius && newHeight == height && newAxis == axis)
		return;
	// Both checks run before the first assignment, so a rejected call changes none of the four
	// fields.
	if (!Validate(newCenter, MaxPosition, "centre") ||
		!Validate({newRadius, newHeight, newRadius}, MaxSize, "radius and height"))
		return;
	center = newCenter;
	radius = newRadius;
	height = newHeight;
	axis = newAxis;
	ShapeChanged();
}

std::unique_ptr<ColliderState> CapsuleCollider::MakeState() const
{
	return std::make_unique<ColliderState3D>(*this,
											 [](ColliderState3D &state, WorldShape &shape)
											 {
												 const auto &capsule =
													 static_cast<const CapsuleCollider &>(state.collider);
												 // The enum value serves as a vector index, so it
												 // must be 0, 1 or 2.
												 const int along = static_cast<int>(capsule.axis);
												 Vector3 across = glm::abs(state.scale);
												 const float length = std::abs(capsule.height) * across[along];
												 // Leaves only the two cross axes to determine the
												 // radius.
												 across[along] = 0.0f;
												 shape.radius = std::abs(capsule.radius) * MaxComponent(across);
												 state.offset = state.scale * capsule.center;
												 // The height includes the round caps. Height 2 and
												 // radius 0.5 along y at scale (1, 3, 2) give length
												 // 6, radius 1 and a half axis of 2. If the caps fill
												 // the whole length, the clamp leaves a sphere.
												 state.halfAxis[along] = std::max(0.0f, length * 0.5f - shape.radius);
												 return IsWithin({shape.radius, length, 0.0f}, MaxSize);
											 });
}

ColliderSpace &CapsuleCollider::Space() const
{
	return WorldOf(*this);
}

// --- mesh

void CollisionMesh::Describe(ClassInfo<CollisionMesh> &c)
{
	c.Base<Asset>();
	c.Fields<&CollisionMesh::vertices, &CollisionMesh::triangles>();
}

std::shared_ptr<const TriangleMesh> CollisionMesh::Mesh()
{
	// Copies the arrays on first use; while the copy is held, callers share one TriangleMesh.
	if (!shared)
	{
		auto mesh = std::make_shared<TriangleMesh>();
		mesh->vertices = vertices;
		mesh->triangles = triangles;
		shared = std::move(mesh);
	}
	return shared;
}

void MeshCollider::Describe(ClassInfo<MeshCollider> &c)
{
	c.Base<Collider>();
	// Describes the asset under the name "mesh"; the mesh given to SetMesh is not a described
	// field.
	c.Field("mesh", &MeshCollider::asset);
}

void MeshCollider::SetMesh(std::shared_ptr<const TriangleMesh> value)
{
	mesh = std::move(value);
	ShapeChanged();
}

// A mesh from SetMesh takes precedence over the asset, and the asset over a MeshSource component.
// Null if none supplies one, which makes the shape invalid.
std::shared_ptr<const TriangleMesh> MeshCollider::Mesh() const
{
	if (mesh)
		return mesh;
	if (asset)
		return asset->Mesh();
	MeshSource *source = Get<MeshSource>();
	return source ? source->CollisionMesh() : nullptr;
}

std::unique_ptr<ColliderState> MeshCollider::MakeState() const
{
	return std::make_unique<ColliderState3D>(*this,
											 [](ColliderState3D &state, WorldShape &shape)
											 {
												 const auto &self = static_cast<const MeshCollider &>(state.collider);
												 // Looked up only while no mesh is held, so later
												 // calls just refresh the scale. Holding the owner
												 // keeps the triangle data alive.
												 if (!shape.owner)
												 {
													 shape.owner = self.Mesh();
													 shape.mesh = shape.owner ? GetMeshShape(*shape.owner) : nullptr;
												 }
												 shape.kind = WorldShape::Kind::Mesh;
												 shape.scale = state.scale;
												 // A zero scale on one axis would flatten the mesh,
												 // so the product must not be zero.
												 return shape.mesh && IsWithin(shape.scale, MaxSize) &&
														shape.scale.x * shape.scale.y * shape.scale.z != 0.0f;
											 });
}

ColliderSpace &MeshCollider::Space() const
{
	return WorldOf(*this);
}

}
