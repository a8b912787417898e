#pragma once

#include <vector>

#include "engine/visual/scene/SurfaceMaterial.h"
#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

// Base of the components that show a surface.
class Renderer : public Visual
{
public:
	static void Describe(ClassInfo<Renderer> &c);

	// Materials in use. The first paints the shape; each further one draws it again on top, as a glow does.
	const std::vector<MaterialPtr> &Materials() const { return materials; }
	void SetMaterials(std::vector<MaterialPtr> value);
	void SetMaterial(MaterialPtr value) { SetMaterials({std::move(value)}); }
	// A material of this renderer alone, copied from the shared one when first asked for. Others may be given it too.
	MaterialPtr OwnMaterial(std::size_t index = 0);

	bool CastsShadows() const { return castsShadows; }
	void SetCastsShadows(bool value);

	// On top of the materials' colours; for sprites and highlights.
	const Color &Tint() const { return tint; }
	void SetTint(const Color &value);

	// Among see-through surfaces higher ones are drawn later.
	int SortingOrder() const { return sortingOrder; }
	void SetSortingOrder(int value);

private:
	std::vector<MaterialPtr> materials;
	Color tint;
	int sortingOrder = 0;
	bool castsShadows = true;
};

}
