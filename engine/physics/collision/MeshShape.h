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

// Triangles with a search structure over them. For the sources of this folder only.
namespace Talvaro
{

using Triangle = std::array<Vector3, 3>;

struct PreparedMesh
{
	explicit PreparedMesh(const TriangleMesh &mesh);
	~PreparedMesh();

	// With what the solver needs to let bodies slide over the edges between triangles; made when first asked for.
	btBvhTriangleMeshShape &ForSolver() const;

	Bounds bounds;
	std::uint64_t digest = 0;
	std::unique_ptr<btTriangleIndexVertexArray> triangles;
	std::unique_ptr<btBvhTriangleMeshShape> shape;
	mutable std::unique_ptr<btTriangleInfoMap> edges;
};

// Made once for each mesh. None for one without triangles or with broken ones.
const PreparedMesh *Prepare(const TriangleMesh &mesh);

struct MeshHit
{
	float fraction; // of the way
	Vector3 normal; // of either side
};
std::optional<MeshHit> RayAgainstMesh(const Solid &solid, Vector3 from, Vector3 to);

class TriangleVisitor
{
public:
	// False ends the visit.
	virtual bool Visit(const Triangle &triangle) = 0;

protected:
	~TriangleVisitor() = default;
};
void VisitTriangles(const Solid &solid, const Bounds &bounds, TriangleVisitor &visitor);

// Triangles in world space that may reach into the bounds.
template <class F> void VisitTriangles(const Solid &solid, const Bounds &bounds, F &&visit)
{
	struct Visitor final : TriangleVisitor
	{
		explicit Visitor(F &value) : visit(value) {}
		bool Visit(const Triangle &triangle) override { return visit(triangle); }
		F &visit;
	} visitor(visit);
	VisitTriangles(solid, bounds, static_cast<TriangleVisitor &>(visitor));
}

}
