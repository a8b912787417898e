#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/physics/collision/Collider.h"

// 3D collision shapes. Dimensions are in the object's local space and scale with it.
namespace Talvaro
{

class BoxCollider : public Collider
{
public:
	static void Describe(ClassInfo<BoxCollider> &c);

	Vector3 Center() const { return center; }
	void SetCenter(Vector3 value);
	Vector3 Size() const { return size; }
	void SetSize(Vector3 value);

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	Vector3 center = Zero;
	Vector3 size = One;
};

class SphereCollider : public Collider
{
public:
	static void Describe(ClassInfo<SphereCollider> &c);

	Vector3 Center() const { return center; }
	float Radius() const { return radius; }
	void SetRadius(float value);

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	Vector3 center = Zero;
	float radius = 0.5f;
};

enum class CapsuleAxis
{
	X,
	Y,
	Z,
};

class CapsuleCollider : public Collider
{
public:
	static void Describe(ClassInfo<CapsuleCollider> &c);

	Vector3 Center() const { return center; }
	void SetCenter(Vector3 value);
	float Radius() const { return radius; }
	float Height() const { return height; } // including both caps; effectively at least twice the radius
	void SetHeight(float value);
	CapsuleAxis Axis() const { return axis; }

	// Sets all dimensions at once, for example when a character crouches.
	void SetShape(Vector3 newCenter, float newRadius, float newHeight, CapsuleAxis newAxis);

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	Vector3 center = Zero;
	float radius = 0.5f;
	float height = 2.0f;
	CapsuleAxis axis = CapsuleAxis::Y;
};

// An indexed triangle mesh, shared by all peers and immutable once a collider uses it. Front faces wind clockwise, and
// only they are walkable. Queries hit both sides.
struct TriangleMesh
{
	std::vector<Vector3> vertices;
	std::vector<std::uint32_t> triangles; // three indices each

	~TriangleMesh();
	mutable std::shared_ptr<void> prepared; // the MeshShape with its BVH, built on first use
};

// Implemented by components that generate geometry, such as terrain. A MeshCollider on the same object uses it.
class MeshSource
{
public:
	virtual std::shared_ptr<const TriangleMesh> CollisionMesh() = 0;

protected:
	~MeshSource() = default;
};

// A mesh asset: {"class": "CollisionMesh", "vertices": [[0, 0, 0], ...], "triangles": [0, 1, 2, ...]}
class CollisionMesh : public Asset
{
public:
	static void Describe(ClassInfo<CollisionMesh> &c);

	std::shared_ptr<const TriangleMesh> Mesh();

	std::vector<Vector3> vertices;
	std::vector<std::uint32_t> triangles;

private:
	std::shared_ptr<const TriangleMesh> shared;
};

// A concave triangle mesh, for terrain and buildings. It is a surface without volume; dynamic bodies can't use it.
class MeshCollider : public Collider
{
public:
	static void Describe(ClassInfo<MeshCollider> &c);

	// Takes precedence over the asset and over a MeshSource.
	void SetMesh(std::shared_ptr<const TriangleMesh> value);
	std::shared_ptr<const TriangleMesh> Mesh() const;

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	CollisionMesh *asset = nullptr;
	std::shared_ptr<const TriangleMesh> mesh;
};

}
