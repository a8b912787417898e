#pragma once

#include <string_view>
#include <vector>

#include "engine/visual/scene/SurfaceMaterial.h"
#include "model/equipment/EquipmentContainer.h"

namespace Talvaro
{

// Gives an equipment object the glow of its item's level in place of any other: from 4 to 10 an overlay material, and
// from 6 particles emitted from its surface. Entries missing from the lists are skipped.
void ApplyLevelGlow(SceneObject &equipment, int itemLevel, const std::vector<MaterialPtr> &overlays,
					const std::vector<Ref<SceneObject>> &particles);

// The colours that items at the equip positions "HairColor", "BodyColor" and "EyeColor" gave a character. They persist
// when the item is removed. An unset colour changes nothing.
struct AppearanceColors
{
	MaterialPtr hair, eye, main;

	// Takes a colour from a new equipment object and recolours the character, or colours the object if it is hair.
	void Apply(SceneObject &equipment, std::string_view equipPosition, std::string_view equipSocket,
			   const std::vector<EquipmentContainer> &containers, const std::vector<Ref<SceneObject>> &bodyParts);
};

}
