#pragma once

#include <vector>

#include "engine/visual/scene/SurfaceMaterial.h"
#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

// Base class of components that draw a mesh.
class Renderer : public Visual
{
public:
	static void Describe(ClassInfo<Renderer> &c);

	// The first material draws the mesh; each further one adds an overlay pass.
	const std::vector<MaterialPtr> &Materials() const { return materials; }
	void SetMaterials(std::vector<MaterialPtr> value);
	void SetMaterial(MaterialPtr value) { SetMaterials({std::move(value)}); }
	// This renderer's own instance of a material, copied from the shared one on first use.
	MaterialPtr MaterialInstance(std::size_t index = 0);

	bool CastsShadows() const { return castsShadows; }
	void SetCastsShadows(bool value);

	// Multiplies the material colour; for sprites and highlights.
	const Color &Tint() const { return tint; }
	void SetTint(const Color &value);

	// Among transparent surfaces, higher values draw later.
	int SortingOrder() const { return sortingOrder; }
	void SetSortingOrder(int value);

private:
	std::vector<MaterialPtr> materials;
	Color tint;
	int sortingOrder = 0;
	bool castsShadows = true;
};

}
