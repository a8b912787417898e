#pragma once

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/visual/terrain/LandscapeLayout.h"

namespace Talvaro
{

// Supplies one part of a landscape's collision geometry to the MeshCollider on the same object. Also works on a
// headless server.
class LandscapeMeshSource : public Component, public MeshSource
{
public:
	static void Describe(ClassInfo<LandscapeMeshSource> &c);

	Landscape *landscape = nullptr; // default: that of the LandscapeRenderer on this object or its parent
	LandscapePart part = LandscapePart::Ground;

	std::shared_ptr<const TriangleMesh> CollisionMesh() override;

private:
	std::shared_ptr<const TriangleMesh> mesh;
};

}
