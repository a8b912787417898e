#pragma once

#include "engine/physics/Colliders.h"
#include "engine/visual/Renderer.h"
#include "engine/visual/Shape.h"

namespace Talvaro
{

// Shows a shape at the place of its object. A MeshCollider beside it is as solid as the shape looks.
class ShapeRenderer : public Renderer, public MeshSource
{
public:
	static void Describe(ClassInfo<ShapeRenderer> &c);

	Shape *GetShape() const { return shape; }
	void SetShape(Shape *value);

	std::shared_ptr<const TriangleMesh> CollisionMesh() override;

private:
	Shape *shape = nullptr;
};

}
