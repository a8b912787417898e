#include "entity/base/ShapeMeshSource.h"

#include <cmath>
#include <map>
#include <mutex>
#include <tuple>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/shapes/ShapeRenderer.h"

namespace Talvaro
{

namespace
{

std::shared_ptr<const TriangleMesh> MakeSurface(const ShapeMesh &shape, float radius)
{
	auto mesh = std::make_shared<TriangleMesh>();
	std::map<std::tuple<int, int, int>, std::uint32_t> known; // corners that are alike, to the millimetre
	const auto add = [&](Vector3 p)
	{
		const auto round = [](float value) { return static_cast<int>(std::lround(value * 1000.0f)); };
		const auto [place, isNew] =
			known.try_emplace({round(p.x), round(p.y), round(p.z)}, static_cast<std::uint32_t>(mesh->vertices.size()));
		if (isNew)
			mesh->vertices.push_back(p);
		return place->second;
	};
	const auto isNear = [&](const ShapeCorner &corner)
	{ return radius <= 0.0f || std::hypot(corner.position.x, corner.position.z) <= radius; };
	for (std::size_t i = 0; i + 2 < shape.corners.size(); i += 3)
	{
		const ShapeCorner *corner = &shape.corners[i];
		if (!isNear(corner[0]) && !isNear(corner[1]) && !isNear(corner[2]))
			continue;
		const std::uint32_t a = add(corner[0].position), b = add(corner[1].position), c = add(corner[2].position);
		if (a != b && b != c && c != a)
			mesh->triangles.insert(mesh->triangles.end(), {a, b, c});
	}
	return mesh;
}

}

void ShapeMeshSource::Describe(ClassInfo<ShapeMeshSource> &c)
{
	c.Base<Component>();
	c.MainField("shape", &ShapeMeshSource::shape);
	c.Field("radius", &ShapeMeshSource::radius);
}

std::shared_ptr<const TriangleMesh> ShapeMeshSource::CollisionMesh()
{
	if (mesh)
		return mesh;
	const auto *renderer = Get<ShapeRenderer>();
	const Shape *solid = shape ? shape : renderer ? renderer->GetShape() : nullptr;
	if (!solid)
		return nullptr;
	// All peers of the process stand on the same triangles.
	using Place = std::tuple<const ContentFiles *, std::string, float>;
	static std::mutex mutex;
	static std::map<Place, std::weak_ptr<const TriangleMesh>> shared;
	const std::lock_guard lock(mutex);
	auto &known = shared[{&App().content.Files(), solid->Key(), radius}];
	mesh = known.lock();
	if (!mesh)
		known = mesh = MakeSurface(solid->Mesh(), radius);
	return mesh;
}

}
