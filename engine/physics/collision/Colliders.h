#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/physics/collision/Collider.h"

// The shapes of 3D games. Sizes are those of the object's own space and grow with its scale.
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
	void SetCenter(Vector3 value);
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
	void SetRadius(float value);
	float Height() const { return height; } // both round ends included; at least twice the radius
	void SetHeight(float value);
	CapsuleAxis Axis() const { return axis; }
	void SetAxis(CapsuleAxis value);

	// All at once, for a change of posture.
	void SetShape(Vector3 newCenter, float newRadius, float newHeight, CapsuleAxis newAxis);

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	Vector3 center = Zero;
	float radius = 0.5f;
	float height = 2.0f;
	CapsuleAxis axis = CapsuleAxis::Y;
};

// Triangles, shared by all peers and never changed once a collider uses them. Seen from outside, or from above for open
// ground, the corners of a triangle run clockwise: that side can be walked on. Queries hit both sides.
struct TriangleMesh
{
	std::vector<Vector3> vertices;
	std::vector<std::uint32_t> triangles; // three indices each

	~TriangleMesh();
	mutable std::shared_ptr<void> prepared; // search structure, made at the first use
};

// A component that knows the triangles of its object, such as terrain. A MeshCollider beside it takes them.
class MeshSource
{
public:
	virtual std::shared_ptr<const TriangleMesh> CollisionMesh() = 0;

protected:
	~MeshSource() = default;
};

// Triangles as content: {"class": "CollisionMesh", "vertices": [[0, 0, 0], ...], "triangles": [0, 1, 2, ...]}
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

// For ground and buildings. A mesh has no inside, and a body that is moved by forces can't have one.
class MeshCollider : public Collider
{
public:
	static void Describe(ClassInfo<MeshCollider> &c);

	// Comes before the asset and before a MeshSource.
	void SetMesh(std::shared_ptr<const TriangleMesh> value);
	std::shared_ptr<const TriangleMesh> Mesh() const;

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	CollisionMesh *asset = nullptr;
	std::shared_ptr<const TriangleMesh> mesh;
};

}
