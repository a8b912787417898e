/*
 * Holds the draw settings of a mesh component and marks it changed only when a setter really
 * alters a value, so repeated writes cause no work.
 */
#include "engine/visual/scene/Renderer.h"

#include "engine/visual/scene/MaterialTraits.inl"

namespace Talvaro
{

void Renderer::Describe(ClassInfo<Renderer> &c)
{
	c.Base<Visual>();
	c.Fields<&Renderer::materials, &Renderer::castsShadows, &Renderer::tint, &Renderer::sortingOrder>();
}

void Renderer::SetMaterials(std::vector<MaterialPtr> value)
{
	if (materials == value)
		return;
	materials = std::move(value);
	Changed();
}

MaterialPtr Renderer::MaterialInstance(std::size_t index)
{
	if (index >= materials.size())
		materials.resize(index + 1);
	// An empty slot also becomes an instance, of a default material, because Copy accepts null;
	// later calls return the same one.
	if (!materials[index].IsInstance())
	{
		materials[index] = MaterialPtr::Copy(materials[index]);
		Changed();
	}
	return materials[index];
}

void Renderer::SetCastsShadows(bool value)
{
	if (std::exchange(castsShadows, value) != value)
		Changed();
}

void Renderer::SetTint(const Color &value)
{
	if (!(std::exchange(tint, value) == value))
		Changed();
}

void Renderer::SetSortingOrder(int value)
{
	if (std::exchange(sortingOrder, value) != value)
		Changed();
}

}
