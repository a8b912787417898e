/*
 * Builds a Bullet BVH over a triangle mesh and answers ray and box queries on it. GetMeshShape
 * checks the mesh, builds the MeshShape once and caches it in the mesh; the constructor relies on
 * that check. Both queries take the request into the mesh's unscaled local space, let the BVH pick
 * candidates and do the exact test in their own triangle callbacks. Bullet keeps pointers into the
 * mesh's vertex and index arrays instead of copying them, so those arrays must stay in place while
 * the shape is in use.
 */
#include "engine/physics/collision/MeshShape.h"

#include <limits>

#include <BulletCollision/CollisionDispatch/btInternalEdgeUtility.h>
#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>
#include <BulletCollision/CollisionShapes/btTriangleInfoMap.h>
#include <glm/geometric.hpp>

#include "engine/core/math/Fnv1a.h"
#include "engine/physics/collision/ColliderSpace.h"

namespace Talvaro
{

namespace
{

bool IsValid(const TriangleMesh &mesh)
{
	// An empty index list would make the constructor's read of `triangles[0]` go out of range.
	if (mesh.triangles.empty() || mesh.triangles.size() % 3 != 0)
		return false;
	for (const Vector3 &vertex : mesh.vertices)
		if (!IsWithin(vertex, MaxSize))
			return false;
	for (const std::uint32_t index : mesh.triangles)
		if (index >= mesh.vertices.size())
			return false;
	return true;
}

}

MeshShape::MeshShape(const TriangleMesh &mesh)
{
	// Starts from a vertex that is in use, so vertices no triangle refers to don't enlarge the
	// bounds.
	bounds = {mesh.vertices[mesh.triangles[0]], mesh.vertices[mesh.triangles[0]]};
	for (const std::uint32_t index : mesh.triangles)
	{
		bounds.min = glm::min(bounds.min, mesh.vertices[index]);
		bounds.max = glm::max(bounds.max, mesh.vertices[index]);
	}
	// The first hash seeds the second, so the digest depends on both vertices and indices.
	digest = Fnv1a(0xcbf29ce484222325ull, mesh.vertices.data(), mesh.vertices.size() * sizeof(Vector3));
	digest = Fnv1a(digest, mesh.triangles.data(), mesh.triangles.size() * sizeof(std::uint32_t));

	btIndexedMesh part;
	part.m_numTriangles = static_cast<int>(mesh.triangles.size() / 3);
	part.m_triangleIndexBase = reinterpret_cast<const unsigned char *>(mesh.triangles.data());
	part.m_triangleIndexStride = 3 * sizeof(std::uint32_t);
	part.m_numVertices = static_cast<int>(mesh.vertices.size());
	part.m_vertexBase = reinterpret_cast<const unsigned char *>(mesh.vertices.data());
	part.m_vertexStride = sizeof(Vector3);
	triangles = std::make_unique<btTriangleIndexVertexArray>();
	triangles->addIndexedMesh(part, PHY_INTEGER);
	shape = std::make_unique<btBvhTriangleMeshShape>(triangles.get(), true);
}

// Defined here because the unique_ptr members need the complete Bullet types, which the header
// only declares.
MeshShape::~MeshShape() = default;

btBvhTriangleMeshShape &MeshShape::ForSolver() const
{
	if (!edges)
	{
		// Bullet stores a pointer to this map in the shape, so the map has to live as long as the
		// shape does.
		edges = std::make_unique<btTriangleInfoMap>();
		btGenerateInternalEdgeInfo(shape.get(), edges.get());
	}
	return *shape;
}

TriangleMesh::~TriangleMesh() = default;

const MeshShape *GetMeshShape(const TriangleMesh &mesh)
{
	if (!mesh.prepared)
	{
		// A rejected mesh caches nothing and is checked again on the next call. Once `prepared` is
		// set, later edits to the mesh are not noticed.
		if (!IsValid(mesh))
			return nullptr;
		mesh.prepared = std::make_shared<MeshShape>(mesh);
	}
	return static_cast<const MeshShape *>(mesh.prepared.get());
}

std::optional<MeshHit> RaycastMesh(const WorldShape &shape, Vector3 from, Vector3 to)
{
	// Transform the ray into the mesh's local space; the hit fraction is the same there.
	const Quaternion inverse = glm::conjugate(shape.rotation);
	const Vector3 start = inverse * (from - shape.center) / shape.scale;
	const Vector3 end = inverse * (to - shape.center) / shape.scale;

	struct Callback final : btTriangleCallback
	{
		Vector3 start, delta;
		float fraction = 1.0f;
		Vector3 normal = Zero;

		void processTriangle(btVector3 *triangle, int, int) override
		{
			const Vector3 a = Detail::FromBullet(triangle[0]);
			const Vector3 ab = Detail::FromBullet(triangle[1]) - a, ac = Detail::FromBullet(triangle[2]) - a;
			const Vector3 faceNormal = glm::cross(ab, ac);
			// Positive if the ray runs against the face normal, negative if it comes from behind.
			// Dividing by it cancels the sign, so both sides can be hit. Zero means a parallel ray
			// or a degenerate triangle.
			const float speed = -glm::dot(delta, faceNormal);
			if (speed == 0.0f)
				return;
			const Vector3 to = start - a;
			const float t = glm::dot(to, faceNormal) / speed;
			// Written in the negative so that a NaN is rejected too.
			if (!(t >= 0.0f && t <= fraction))
				return;
			// Möller-Trumbore with a barycentric tolerance, so that no ray slips between adjacent triangles.
			constexpr float tolerance = 1.0e-5f;
			// v and w are the weights of the second and third corners. With a = 0, ab = (1, 0, 0),
			// ac = (0, 0, 1), start (0.25, 2, 0.25) and delta (0, -4, 0), speed is -4, t is 0.5,
			// and v and w are both 0.25.
			const Vector3 across = glm::cross(to, delta) / speed;
			const float v = glm::dot(ac, across), w = -glm::dot(ab, across);
			if (v < -tolerance || w < -tolerance || v + w > 1.0f + tolerance)
				return;
			// Triangles arrive in BVH order, not by distance, so shrinking the limit is what
			// leaves the nearest hit at the end.
			fraction = t;
			normal = faceNormal;
		}
	} callback;
	callback.start = start;
	callback.delta = end - start;
	// A near-vertical ray, such as a ground probe, has a thin AABB: an AABB query of the BVH is then much faster than a
	// ray traversal.
	const Vector3 size = glm::abs(callback.delta);
	if (size.x + size.z < 1.0f)
		shape.mesh->shape->processAllTriangles(&callback, Detail::ToBullet(glm::min(start, end)),
											   Detail::ToBullet(glm::max(start, end)));
	else
		shape.mesh->shape->performRaycast(&callback, Detail::ToBullet(start), Detail::ToBullet(end));
	// A zero normal can't come from a hit, since such a triangle has speed 0 and was skipped.
	if (callback.normal == Zero)
		return std::nullopt;
	// Normals take the inverse of the scale: with scale (2, 1, 1), a local (1, 1, 0) becomes (0.5,
	// 1, 0) before normalising and rotating.
	return MeshHit{callback.fraction, shape.rotation * Normalized(callback.normal / shape.scale)};
}

void VisitTriangles(const WorldShape &shape, const Aabb &bounds, TriangleVisitor &visitor)
{
	const Quaternion inverse = glm::conjugate(shape.rotation);
	// The world box, turned into local axes, is enclosed in a new AABB. That may let in extra
	// triangles, never too few, and the world-space test in the callback drops the extras.
	const WorldShape world = MakeBox(inverse * (bounds.Center() - shape.center), bounds.Size() * 0.5f, inverse);
	const Aabb local = ComputeAabb(world);
	const Vector3 one = local.min / shape.scale, other = local.max / shape.scale;

	struct Callback final : btTriangleCallback
	{
		const WorldShape &shape;
		TriangleVisitor &visitor;
		const Aabb &bounds;
		glm::mat3 toWorld;
		bool isDone = false;

		Callback(const WorldShape &shape, TriangleVisitor &visitor, const Aabb &bounds)
			: shape(shape), visitor(visitor), bounds(bounds), toWorld(glm::mat3_cast(shape.rotation))
		{
			// Scales the columns, so that the matrix applies the scale first and the rotation
			// second.
			for (int i = 0; i < 3; ++i)
				toWorld[i] *= shape.scale[i];
		}
		void processTriangle(btVector3 *triangle, int, int) override
		{
			// Bullet's traversal can't be stopped from the callback, so the remaining triangles
			// are skipped cheaply.
			if (isDone)
				return;
			Triangle t;
			for (int i = 0; i < 3; ++i)
				t[i] = shape.center + toWorld * Detail::FromBullet(triangle[i]);
			const Vector3 low = glm::min(t[0], glm::min(t[1], t[2])), high = glm::max(t[0], glm::max(t[1], t[2]));
			if (glm::all(glm::lessThanEqual(low, bounds.max)) && glm::all(glm::greaterThanEqual(high, bounds.min)))
				isDone = !visitor.Visit(t);
		}
	} callback(shape, visitor, bounds);
	// A negative scale swaps the corners, hence the min and max: 2 to 4 at scale -2 gives -1 and
	// -2.
	shape.mesh->shape->processAllTriangles(&callback, Detail::ToBullet(glm::min(one, other)),
										   Detail::ToBullet(glm::max(one, other)));
}

}
