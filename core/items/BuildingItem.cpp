#include "core/items/BuildingItem.h"

#include "core/contracts/EntityTemplates.h"
#include "core/contracts/IPlayerController.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"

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
