/*
 * Finds a landscape, turns the collision geometry of one part into a mesh through the shared
 * cache, and keeps the result for later calls.
 */
#include "world/scenery/LandscapeMeshSource.h"

#include "engine/core/object/Describe.h"
#include "world/scenery/ShapeMeshSource.h"

namespace Talvaro
{

void LandscapeMeshSource::Describe(ClassInfo<LandscapeMeshSource> &c)
{
	c.Base<Component>();
	c.Fields<&LandscapeMeshSource::landscape>();
	c.MainField<&LandscapeMeshSource::part>();
}

std::shared_ptr<const TriangleMesh> LandscapeMeshSource::CollisionMesh()
{
	const Landscape *source = landscape;
	// An explicit landscape wins. Otherwise the search climbs through all ancestors, passing
	// renderers that have no landscape set.
	for (const SceneObject *object = &Self(); object && !source; object = object->Parent())
		if (const auto *renderer = object->Get<LandscapeRenderer>())
			source = renderer->landscape;
	if (mesh || !source)
		return mesh;
	const auto build = [&]
	{
		auto built = std::make_shared<TriangleMesh>();
		if (const LandscapeLayout *layout = source->Layout())
		{
			LandscapeLayout::Triangles geometry = layout->CollisionGeometry(part);
			built->vertices = std::move(geometry.vertices);
			built->triangles = std::move(geometry.indices);
		}
		return built;
	};
	// The part serves as the variant, so the parts of one landscape are cached separately.
	return mesh = SharedCollisionMesh(App(), *source, static_cast<float>(part), build);
}

}
