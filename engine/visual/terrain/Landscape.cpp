#include "engine/visual/terrain/Landscape.h"

#include "engine/core/object/Describe.h"
#include "engine/visual/shapes/ShapeTraits.inl"
#include "engine/visual/terrain/LandscapeLayout.h"
#include "engine/visual/terrain/Terrain.h"

namespace Talvaro
{

void PropPlacement::Describe(ClassInfo<PropPlacement> &c)
{
	c.Field("shape", &PropPlacement::shape);
	c.Field("at", &PropPlacement::at);
	c.Field("y", &PropPlacement::y);
	c.Field("lift", &PropPlacement::lift);
	c.Field("yaw", &PropPlacement::yaw);
	c.Field("size", &PropPlacement::size);
	c.Field("to", &PropPlacement::to);
	c.Field("count", &PropPlacement::count);
}

void ScatterRule::Describe(ClassInfo<ScatterRule> &c)
{
	c.Field("shapes", &ScatterRule::shapes);
	c.Field("density", &ScatterRule::density);
	c.Field("center", &ScatterRule::center);
	c.Field("ring", &ScatterRule::ring);
	c.Field("size", &ScatterRule::size);
	c.Field("patchSize", &ScatterRule::patchSize);
	c.Field("coverage", &ScatterRule::coverage);
	c.Field("patchSeed", &ScatterRule::patchSeed);
	c.Field("heights", &ScatterRule::heights);
	c.Field("slopes", &ScatterRule::slopes);
	c.Field("sink", &ScatterRule::sink);
	c.Field("floats", &ScatterRule::floats);
}

Landscape::Landscape() = default;
Landscape::~Landscape() = default;

void Landscape::Describe(ClassInfo<Landscape> &c)
{
	c.Base<Asset>();
	c.Field("terrain", &Landscape::terrain);
	c.Field("cellSize", &Landscape::cellSize);
	c.Field("props", &Landscape::props);
	c.Field("scatter", &Landscape::scatter);
	c.Field("groundCover", &Landscape::groundCover);
	c.Field("clearings", &Landscape::clearings);
	c.Field("shallowWater", &Landscape::shallowWater);
	c.Field("deepWater", &Landscape::deepWater);
	c.Field("water", &Landscape::water);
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
	c.MainField("landscape", &LandscapeRenderer::landscape);
}

}
