#pragma once

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/Colliders.h"

namespace Talvaro
{

class Shape;

// Makes a shape solid, to the triangle: ground, houses, rocks. Without one of its own it takes what the ShapeRenderer
// of the same object shows. A MeshCollider on that object uses it. Works without graphics as well.
class ShapeMeshSource : public Component, public MeshSource
{
public:
	static void Describe(ClassInfo<ShapeMeshSource> &c);

	Shape *shape = nullptr;
	float radius = 0.0f; // only what lies nearer to the object's own middle; 0: everything

	std::shared_ptr<const TriangleMesh> CollisionMesh() override;

private:
	std::shared_ptr<const TriangleMesh> mesh;
};

}
