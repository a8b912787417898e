#include "engine/visual/shapes/ShapeRenderer.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void ShapeRenderer::Describe(ClassInfo<ShapeRenderer> &c)
{
	c.Base<Renderer>();
	c.MainField<&ShapeRenderer::shape>();
}

void ShapeRenderer::SetShape(Shape *value)
{
	if (std::exchange(shape, value) != value)
		Changed();
}

}
