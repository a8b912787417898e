#include "engine/visual/terrain/Landscape.h"

#include "engine/core/object/Describe.h"
#include "engine/visual/shapes/ShapeTraits.inl"
#include "engine/visual/terrain/LandscapeLayout.h"
#include "engine/visual/terrain/Terrain.h"

namespace Talvaro
{

void PropPlacement::Describe(ClassInfo<PropPlacement> &c)
{
	c.Fields<&PropPlacement::shape, &PropPlacement::at, &PropPlacement::y, &PropPlacement::lift, &PropPlacement::yaw,
			 &PropPlacement::size, &PropPlacement::to, &PropPlacement::count>();
}

void ScatterRule::Describe(ClassInfo<ScatterRule> &c)
{
	c.Fields<&ScatterRule::shapes, &ScatterRule::density, &ScatterRule::center, &ScatterRule::ring, &ScatterRule::size,
			 &ScatterRule::patchSize, &ScatterRule::coverage, &ScatterRule::patchSeed, &ScatterRule::heights,
			 &ScatterRule::slopes, &ScatterRule::sink, &ScatterRule::floats>();
}

Landscape::Landscape() = default;
Landscape::~Landscape() = default;

void Landscape::Describe(ClassInfo<Landscape> &c)
{
	c.Base<Asset>();
	c.Fields<&Landscape::terrain, &Landscape::cellSize, &Landscape::props, &Landscape::scatter, &Landscape::groundCover,
			 &Landscape::clearings, &Landscape::shallowWater, &Landscape::deepWater, &Landscape::water>();
}

const LandscapeLayout *Landscape::Layout() const
{
	if (!layout && terrain && terrain->innerRadius > 0.0f && cellSize > 0.1f)
		layout = std::make_unique<LandscapeLayout>(*this);
	return layout.get();
}

void LandscapeRenderer::Describe(ClassInfo<LandscapeRenderer> &c)
{
	c.Base<Renderer>();
	c.MainField<&LandscapeRenderer::landscape>();
}

}
