#pragma once

#include <string>

#include "core/contracts/IGameEntity.h"
#include "engine/core/scene/Component.h"
#include "entity/base/IUnHittable.h"

namespace Talvaro
{

class BuildingEntity;

// Marks this object's collider as a surface for buildings of one type: a plot in the scene, or the top of a foundation.
class BuildingArea : public Component, public virtual IGameEntity, public IUnHittable
{
public:
	static void Describe(ClassInfo<BuildingArea> &c);

	Ref<BuildingEntity> entity; // default: the nearest among its ancestors; none for a plot in the scene
	std::string buildingType;
	bool snapBuildingObject = false; // a ghost over the area takes its position and rotation
	// Template, shown here while a fitting ghost is near. It may have a building area of its own, which makes the place
	// react wherever its frame is seen, not just at the floor.
	Ref<SceneObject> marker;
	// If set, the area can be used only where its origin lies on an area of this type (3D only). This keeps a row of
	// foundations, each snapped to the last, from leaving the building ground.
	std::string supportingType;

	BaseGameEntity *Entity() override;
	bool IsSupported() const;

protected:
	void OnStart() override;
};

}
