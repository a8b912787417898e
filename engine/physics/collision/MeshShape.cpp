#include "engine/physics/collision/MeshShape.h"

#include <limits>

#include <BulletCollision/CollisionDispatch/btInternalEdgeUtility.h>
#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>
#include <BulletCollision/CollisionShapes/btTriangleInfoMap.h>
#include <glm/geometric.hpp>

#include "engine/physics/collision/ColliderSpace.h"

namespace Talvaro
{

namespace
{

std::uint64_t Mix(std::uint64_t digest, const void *data, std::size_t size)
{
	const auto *bytes = static_cast<const unsigned char *>(data);
	for (std::size_t i = 0; i < size; ++i)
		digest = (digest ^ bytes[i]) * 0x100000001b3ull;
	return digest;
}

bool IsUsable(const TriangleMesh &mesh)
{
	if (mesh.triangles.empty() || mesh.triangles.size() % 3 != 0)
		return false;
	for (const Vector3 &vertex : mesh.vertices)
		if (!IsWithin(vertex, LargestSize))
			return false;
	for (const std::uint32_t index : mesh.triangles)
		if (index >= mesh.vertices.size())
			return false;
	return true;
}

}

PreparedMesh::PreparedMesh(const TriangleMesh &mesh)
{
	bounds = {mesh.vertices[mesh.triangles[0]], mesh.vertices[mesh.triangles[0]]};
	for (const std::uint32_t index : mesh.triangles)
	{
		bounds.min = glm::min(bounds.min, mesh.vertices[index]);
		bounds.max = glm::max(bounds.max, mesh.vertices[index]);
	}
	digest = Mix(0xcbf29ce484222325ull, mesh.vertices.data(), mesh.vertices.size() * sizeof(Vector3));
	digest = Mix(digest, mesh.triangles.data(), mesh.triangles.size() * sizeof(std::uint32_t));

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

PreparedMesh::~PreparedMesh() = default;

btBvhTriangleMeshShape &PreparedMesh::ForSolver() const
{
	if (!edges)
	{
		edges = std::make_unique<btTriangleInfoMap>();
		btGenerateInternalEdgeInfo(shape.get(), edges.get());
	}
	return *shape;
}

TriangleMesh::~TriangleMesh() = default;

const PreparedMesh *Prepare(const TriangleMesh &mesh)
{
	if (!mesh.prepared)
	{
		if (!IsUsable(mesh))
			return nullptr;
		mesh.prepared = std::make_shared<PreparedMesh>(mesh);
	}
	return static_cast<const PreparedMesh *>(mesh.prepared.get());
}

std::optional<MeshHit> RayAgainstMesh(const Solid &solid, Vector3 from, Vector3 to)
{
	// In the space of the unscaled mesh, where the fractions along the ray are the same.
	const Quaternion back = glm::conjugate(solid.rotation);
	const Vector3 start = back * (from - solid.center) / solid.scale;
	const Vector3 end = back * (to - solid.center) / solid.scale;

	struct Callback final : btTriangleCallback
	{
		Vector3 start, way;
		float fraction = 1.0f;
		Vector3 normal = Zero;

		void processTriangle(btVector3 *triangle, int, int) override
		{
			const Vector3 a = Detail::FromBullet(triangle[0]);
			const Vector3 ab = Detail::FromBullet(triangle[1]) - a, ac = Detail::FromBullet(triangle[2]) - a;
			const Vector3 side = glm::cross(ab, ac);
			const float speed = -glm::dot(way, side);
			if (speed == 0.0f)
				return;
			const Vector3 to = start - a;
			const float t = glm::dot(to, side) / speed;
			if (!(t >= 0.0f && t <= fraction))
				return;
			// A little wider than the triangle: no ray slips through between two of them.
			constexpr float edge = 1.0e-5f;
			const Vector3 across = glm::cross(to, way) / speed;
			const float v = glm::dot(ac, across), w = -glm::dot(ab, across);
			if (v < -edge || w < -edge || v + w > 1.0f + edge)
				return;
			fraction = t;
			normal = side;
		}
	} callback;
	callback.start = start;
	callback.way = end - start;
	// Steep rays, such as those that look for the ground, pass few triangles whose boxes they don't cross: then the
	// search for boxes is much faster than that for rays.
	const Vector3 size = glm::abs(callback.way);
	if (size.x + size.z < 1.0f)
		solid.mesh->shape->processAllTriangles(&callback, Detail::ToBullet(glm::min(start, end)),
											   Detail::ToBullet(glm::max(start, end)));
	else
		solid.mesh->shape->performRaycast(&callback, Detail::ToBullet(start), Detail::ToBullet(end));
	if (callback.normal == Zero)
		return std::nullopt;
	return MeshHit{callback.fraction, solid.rotation * Normalized(callback.normal / solid.scale)};
}

void VisitTriangles(const Solid &solid, const Bounds &bounds, TriangleVisitor &visitor)
{
	const Quaternion back = glm::conjugate(solid.rotation);
	const Solid world = MakeBox(back * (bounds.Center() - solid.center), bounds.Size() * 0.5f, back);
	const Bounds local = BoundsOf(world);
	const Vector3 one = local.min / solid.scale, other = local.max / solid.scale;

	struct Callback final : btTriangleCallback
	{
		const Solid &solid;
		TriangleVisitor &visitor;
		const Bounds &bounds;
		glm::mat3 toWorld;
		bool isDone = false;

		Callback(const Solid &solid, TriangleVisitor &visitor, const Bounds &bounds)
			: solid(solid), visitor(visitor), bounds(bounds), toWorld(glm::mat3_cast(solid.rotation))
		{
			for (int i = 0; i < 3; ++i)
				toWorld[i] *= solid.scale[i];
		}
		void processTriangle(btVector3 *triangle, int, int) override
		{
			if (isDone)
				return;
			Triangle t;
			for (int i = 0; i < 3; ++i)
				t[i] = solid.center + toWorld * Detail::FromBullet(triangle[i]);
			const Vector3 low = glm::min(t[0], glm::min(t[1], t[2])), high = glm::max(t[0], glm::max(t[1], t[2]));
			if (glm::all(glm::lessThanEqual(low, bounds.max)) && glm::all(glm::greaterThanEqual(high, bounds.min)))
				isDone = !visitor.Visit(t);
		}
	} callback(solid, visitor, bounds);
	solid.mesh->shape->processAllTriangles(&callback, Detail::ToBullet(glm::min(one, other)),
										   Detail::ToBullet(glm::max(one, other)));
}

}
