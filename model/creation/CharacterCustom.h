#pragma once

#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/visual/scene/SurfaceMaterial.h"

namespace Talvaro
{

class Shape;

// A button handler that gives the object named "Chr_FacialHair_Male_01" another beard.
class CharacterCustom : public Component
{
public:
	static void Describe(ClassInfo<CharacterCustom> &c);

	// The first of each is used. The mesh must be a piece of the object's rig.
	std::vector<Shape *> breadMeshes; // beards
	std::vector<MaterialPtr> materials;

	// Does nothing if the object is missing or a list is empty.
	void Change();
};

}
