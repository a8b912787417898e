/*
 * Changes how equipment and characters look after an item is put on, in two independent ways. The
 * level glow is rebuilt on each call from the equipment's template, so it can be applied again
 * after a level change. The appearance colours are remembered from colour items and painted onto
 * the skinned meshes below hair sockets and body parts, so that hair equipped later also takes the
 * stored colour.
 */
#include "model/equipment/EquipmentLook.h"

#include "engine/core/text/Log.h"
#include "engine/visual/animation/SkinnedRenderer.h"
#include "engine/visual/scene/ParticleSource.h"
#include "engine/visual/shapes/ShapeRenderer.h"

namespace Talvaro
{

namespace
{

constexpr std::string_view eyeColorProperty = "_Color_Eyes";

bool IsHairSocket(std::string_view socket)
{
	return socket == "All_01_Hair" || socket == "Male_02_FacialHair" || socket == "Male_01_Eyebrows" ||
		   socket == "Female_01_Eyebrows";
}

MaterialPtr FirstMaterial(const Renderer *renderer)
{
	return renderer && !renderer->Materials().empty() ? renderer->Materials().front() : nullptr;
}

// Visits the first skinned renderer on or below each direct child.
template <class F> void ForEachChildMesh(const SceneObject *parent, F &&visit)
{
	if (parent)
		for (const SceneObject *child : parent->Children())
			if (auto *renderer = child->GetInChildren<SkinnedRenderer>(true))
				visit(*renderer);
}

// Colour items carry one swatch per race as children: the socket `first` selects the first, `second` the second.
void PickSwatch(MaterialPtr &color, const SceneObject &equipment, std::string_view socket, std::string_view first,
				std::string_view second)
{
	if (socket != first && socket != second)
		return;
	// Counts the skinned renderers still to pass over: 0 takes the first, 1 the second. The
	// decrement makes it negative after the match, so later children cannot match. Children
	// without such a renderer are not counted, and a swatch without a material leaves the colour
	// as it was.
	int skip = socket == second ? 1 : 0;
	for (const SceneObject *child : equipment.Children())
		if (const auto *renderer = child->Get<SkinnedRenderer>(); renderer && skip-- == 0 && FirstMaterial(renderer))
			color = FirstMaterial(renderer);
}

}

void ApplyLevelGlow(SceneObject &equipment, int itemLevel, const std::vector<MaterialPtr> &overlays,
					const std::vector<Ref<SceneObject>> &particles)
{
	auto *renderer = equipment.Get<ShapeRenderer>();
	if (!renderer)
		return;
	const auto isGlow = [&](const SceneObject *child)
	{
		// Glow from an earlier call is recognized by its template. The null check keeps a child
		// without a template from matching an empty list entry.
		return child->Template() &&
			   std::ranges::any_of(particles, [&](const auto &prefab) { return prefab.Get() == child->Template(); });
	};
	for (SceneObject *child : equipment.Children())
		if (isGlow(child))
		{
			child->SetActive(false);
			child->Destroy();
		}

	const bool isGlowing = itemLevel >= 4 && itemLevel <= 10;
	// Taken from the template because the instance may still wear an earlier overlay. The
	// equipment must therefore be a copy of a template that has a ShapeRenderer.
	const auto *plain = equipment.Template()->Get<ShapeRenderer>();
	// Levels 4 and 5 share overlay 0; level 6 uses 1 and level 10 uses 5.
	const int overlay = std::max(itemLevel - 5, 0);
	if (isGlowing && overlay < std::ssize(overlays) && overlays[overlay])
		renderer->SetMaterials({FirstMaterial(plain), overlays[overlay]});
	else
		renderer->SetMaterials(plain->Materials());

	// Level 6 gives 0 and level 10 gives 4; levels 4 and 5 come out negative and get no particles.
	const int index = itemLevel - 6;
	if (!isGlowing || index < 0 || index >= std::ssize(particles) || !particles[index])
		return;
	SceneObject &copy = Instantiate(*particles[index], {.parent = &equipment});
	copy.SetLocalScale(One);
	copy.SetLocalPosition(Zero);
	copy.SetLocalRotation(IdentityRotation);
	if (auto *source = copy.Get<ParticleSource>())
		source->surface = renderer;
	// Only the copy itself and its direct children are given the surface.
	for (const SceneObject *child : copy.Children())
		if (auto *source = child->Get<ParticleSource>())
			source->surface = renderer;
}

void AppearanceColors::Apply(SceneObject &equipment, std::string_view equipPosition, std::string_view equipSocket,
							 const std::vector<EquipmentContainer> &containers,
							 const std::vector<Ref<SceneObject>> &bodyParts)
{
	const auto colorHair = [this](SkinnedRenderer &renderer)
	{
		if (hair)
			renderer.SetMaterial(hair);
	};
	if (equipPosition == "HairColor")
	{
		if (const MaterialPtr material = FirstMaterial(equipment.Get<SkinnedRenderer>()))
			hair = material;
		// Recolours the hair already worn; hair put on later gets the stored colour through the
		// socket check below.
		for (const EquipmentContainer &container : containers)
			if (IsHairSocket(container.equipSocket))
				ForEachChildMesh(container.transform, colorHair);
	}
	if (IsHairSocket(equipSocket))
	{
		ForEachChildMesh(&equipment, colorHair);
		LogError("found");
	}

	const bool isBodyColor = equipPosition == "BodyColor";
	if (isBodyColor)
		PickSwatch(main, equipment, equipSocket, "HBodyColor", "DBodyColor");
	else if (equipPosition == "EyeColor")
		PickSwatch(eye, equipment, equipSocket, "HEyeColor", "DEyeColor");
	else
		return;
	const auto colorBody = [&](SkinnedRenderer &renderer)
	{
		if (isBodyColor && main)
			renderer.SetMaterial(main);
		// Must follow SetMaterial, which brings in a material without the character's eye colour.
		// For this reason a new body colour also reapplies the eyes.
		if (eye)
			renderer.MaterialInstance()->SetColor(eyeColorProperty, eye->GetColor(eyeColorProperty));
	};
	for (const SceneObject *part : bodyParts)
		ForEachChildMesh(part, colorBody);
}

}
