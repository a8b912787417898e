/*
 * Turns a shape's triangle list into an indexed collision mesh and shares such meshes between the
 * peers of a process. A component picks its shape, then asks the cache, which builds the mesh only
 * if no one holds it any more. The cache itself holds weak pointers, so a mesh lives as long as a
 * component, an application's UsedMeshes or another user keeps it.
 */
#include "world/scenery/ShapeMeshSource.h"

#include <cmath>
#include <map>
#include <mutex>
#include <set>
#include <tuple>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/shapes/ShapeRenderer.h"

namespace Talvaro
{

namespace
{

std::shared_ptr<const TriangleMesh> BuildCollisionMesh(const ShapeMesh &shape, float radius)
{
	auto mesh = std::make_shared<TriangleMesh>();
	std::map<std::tuple<int, int, int>, std::uint32_t> vertexIndices; // vertex welding on a 1 mm grid
	const auto weld = [&](Vector3 p)
	{
		// 1.2336 and 1.2344 both round to 1234 and become one vertex, while 1.2346 gives 1235 and
		// stays apart.
		const auto quantize = [](float value) { return static_cast<int>(std::lround(value * 1000.0f)); };
		// The candidate index is the current vertex count, which is right only if the vertex is
		// appended straight away. For a known cell the old index and the first position remain.
		const auto [entry, isNew] = vertexIndices.try_emplace({quantize(p.x), quantize(p.y), quantize(p.z)},
															  static_cast<std::uint32_t>(mesh->vertices.size()));
		if (isNew)
			mesh->vertices.push_back(p);
		return entry->second;
	};
	// Height is ignored, so the limit is a vertical cylinder around the origin.
	const auto isInRadius = [&](const ShapeVertex &vertex)
	{ return radius <= 0.0f || std::hypot(vertex.position.x, vertex.position.z) <= radius; };
	for (std::size_t i = 0; i + 2 < shape.vertices.size(); i += 3)
	{
		const ShapeVertex *vertex = &shape.vertices[i];
		// One corner inside is enough to keep the whole triangle, so the mesh may reach beyond the
		// radius.
		if (!isInRadius(vertex[0]) && !isInRadius(vertex[1]) && !isInRadius(vertex[2]))
			continue;
		const std::uint32_t a = weld(vertex[0].position), b = weld(vertex[1].position), c = weld(vertex[2].position);
		// Corners welded together leave a triangle without area, which is dropped.
		if (a != b && b != c && c != a)
			mesh->triangles.insert(mesh->triangles.end(), {a, b, c});
	}
	return mesh;
}

// The meshes that a peer has used. They stay for its next visit to their map: building a terrain's BVH takes longer
// than everything else that loads a scene without graphics.
struct UsedMeshes
{
	std::set<std::shared_ptr<const TriangleMesh>> meshes;
};

}

std::shared_ptr<const TriangleMesh>
SharedCollisionMesh(Application &app, const Asset &source, float variant,
					const std::function<std::shared_ptr<const TriangleMesh>()> &build)
{
	using CacheKey = std::tuple<const ContentFiles *, std::string, float>;
	static std::mutex mutex;
	static std::map<CacheKey, std::weak_ptr<const TriangleMesh>> cache;
	// Held during the build too, so two peers cannot build the same mesh at once. `build` must not
	// call this function again, as the mutex is not recursive.
	const std::lock_guard lock(mutex);
	auto &cached = cache[{&app.content.Files(), source.Key(), variant}];
	std::shared_ptr<const TriangleMesh> mesh = cached.lock();
	if (!mesh)
		cached = mesh = build();
	// Done on a cache hit as well, so each application holds its own share of the mesh.
	app.Get<UsedMeshes>().meshes.insert(mesh);
	return mesh;
}

void ShapeMeshSource::Describe(ClassInfo<ShapeMeshSource> &c)
{
	c.Base<Component>();
	c.MainField<&ShapeMeshSource::shape>();
	c.Fields<&ShapeMeshSource::radius>();
}

std::shared_ptr<const TriangleMesh> ShapeMeshSource::CollisionMesh()
{
	if (mesh)
		return mesh;
	const auto *renderer = Get<ShapeRenderer>();
	const Shape *source = shape ? shape : renderer ? renderer->GetShape() : nullptr;
	// Nothing is stored in this case, so a later call looks for a shape again.
	if (!source)
		return nullptr;
	return mesh =
			   SharedCollisionMesh(App(), *source, radius, [&] { return BuildCollisionMesh(source->Mesh(), radius); });
}

}
