#pragma once

#include <functional>

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/Colliders.h"

namespace Talvaro
{

class Shape;

// The collision mesh made from an asset, cached per process and shared by all its peers. `variant` tells apart several
// meshes of one asset.
std::shared_ptr<const TriangleMesh>
SharedCollisionMesh(Application &app, const Asset &source, float variant,
					const std::function<std::shared_ptr<const TriangleMesh>()> &build);

// Supplies a shape's triangles to the MeshCollider on the same object, for static geometry such as terrain, houses
// and rocks. Also works on a headless server.
class ShapeMeshSource : public Component, public MeshSource
{
public:
	static void Describe(ClassInfo<ShapeMeshSource> &c);

	Shape *shape = nullptr; // default: the shape of the ShapeRenderer on the same object
	float radius = 0.0f;    // keeps only triangles within this horizontal distance of the origin; 0 keeps all

	std::shared_ptr<const TriangleMesh> CollisionMesh() override;

private:
	std::shared_ptr<const TriangleMesh> mesh;
};

}
