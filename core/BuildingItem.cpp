/*
 * Routes the aiming of a building item to the current player controller and registers the
 * building's template with the game instance. Both aim methods look the controller up again on
 * each call and do nothing when there is none.
 */
#include "core/BuildingItem.h"

#include "core/EntityTemplates.h"
#include "core/GameInstance.h"
#include "core/IPlayerController.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void BuildingItem::Describe(ClassInfo<BuildingItem> &c)
{
	c.Base<BaseItem>();
}

bool BuildingItem::HasCustomAimControls() const
{
	return true;
}

std::optional<Vector3> BuildingItem::UpdateAimControls(Vector2 aimAxes, short skillLevel)
{
	// Without a controller there is no aim position, so the caller gets an empty optional.
	IPlayerController *controller = IPlayerController::Current();
	return controller ? controller->UpdateBuildAimControls(aimAxes, buildingEntity) : std::nullopt;
}

void BuildingItem::FinishAimControls(bool isCancel)
{
	if (IPlayerController *controller = IPlayerController::Current())
		controller->FinishBuildAimControls(isCancel);
}

void BuildingItem::PrepareRelatesData()
{
	GameInstance::AddBuildingEntities({buildingEntity});
}

}
