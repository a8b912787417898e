/*
 * Swaps the mesh piece and the first material of one fixed scene object, which is looked up by
 * name on each call. All checks come before the first write, so a call that gives up leaves the
 * old beard whole.
 */
#include "model/creation/CharacterCustom.h"

#include "engine/core/scene/Application.h"
#include "engine/visual/animation/SkinnedRenderer.h"
#include "engine/visual/scene/MaterialTraits.inl"

namespace Talvaro
{

void CharacterCustom::Describe(ClassInfo<CharacterCustom> &c)
{
	c.Base<Component>();
	c.Fields<&CharacterCustom::breadMeshes, &CharacterCustom::materials>();
	c.Methods<&CharacterCustom::Change>();
}

void CharacterCustom::Change()
{
	const SceneObject *object = App().scenes.Find("Chr_FacialHair_Male_01", false);
	auto *part = object ? object->Get<SkinnedRenderer>() : nullptr;
	if (!part || breadMeshes.empty() || !breadMeshes.front() || materials.empty())
		return;
	part->pieces = {breadMeshes.front()->Name()};
	std::vector<MaterialPtr> partMaterials = part->Materials();
	// A renderer without materials gets one slot here, so that front() is valid; slots after the
	// first keep their materials.
	partMaterials.resize(std::max<std::size_t>(partMaterials.size(), 1));
	partMaterials.front() = materials.front();
	part->SetMaterials(std::move(partMaterials));
	part->Changed();
}

}
