#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "engine/core/math/Maths.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/collision/Geometry.h"

class btBvhTriangleMeshShape;
class btTriangleIndexVertexArray;
struct btTriangleInfoMap;

// A triangle mesh with its BVH, and the midphase queries on it. Internal to engine/physics.
namespace Talvaro
{

using Triangle = std::array<Vector3, 3>;

struct MeshShape
{
	explicit MeshShape(const TriangleMesh &mesh);
	~MeshShape();

	// The shape with internal edge info, built on first use, which keeps bodies from catching on triangle edges.
	btBvhTriangleMeshShape &ForSolver() const;

	Aabb bounds;
	std::uint64_t digest = 0;
	std::unique_ptr<btTriangleIndexVertexArray> triangles;
	std::unique_ptr<btBvhTriangleMeshShape> shape;
	mutable std::unique_ptr<btTriangleInfoMap> edges;
};

// Built once per mesh and cached in it. Null if the mesh is empty or has invalid vertices or indices.
const MeshShape *GetMeshShape(const TriangleMesh &mesh);

struct MeshHit
{
	float fraction; // 0 at `from`, 1 at `to`
	Vector3 normal; // the face normal, whichever side was hit
};
std::optional<MeshHit> RaycastMesh(const WorldShape &shape, Vector3 from, Vector3 to);

class TriangleVisitor
{
public:
	// Return false to stop.
	virtual bool Visit(const Triangle &triangle) = 0;

protected:
	~TriangleVisitor() = default;
};
void VisitTriangles(const WorldShape &shape, const Aabb &bounds, TriangleVisitor &visitor);

// Visits, in world space, the triangles whose AABB overlaps `bounds`.
template <class F> void VisitTriangles(const WorldShape &shape, const Aabb &bounds, F &&visit)
{
	struct Visitor final : TriangleVisitor
	{
		explicit Visitor(F &value) : visit(value) {}
		bool Visit(const Triangle &triangle) override { return visit(triangle); }
		F &visit;
	} visitor(visit);
	VisitTriangles(shape, bounds, static_cast<TriangleVisitor &>(visitor));
}

}
