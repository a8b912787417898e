#pragma once

#include "engine/visual/scene/Renderer.h"
#include "engine/visual/shapes/Shape.h"

namespace Talvaro
{

// Draws a shape at its object's transform.
class ShapeRenderer : public Renderer
{
public:
	static void Describe(ClassInfo<ShapeRenderer> &c);

	Shape *GetShape() const { return shape; }
	void SetShape(Shape *value);

private:
	Shape *shape = nullptr;
};

}
