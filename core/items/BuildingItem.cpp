#include "core/items/BuildingItem.h"

#include <fmt/core.h>

#include "core/contracts/EntityTemplates.h"
#include "core/contracts/IPlayerController.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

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

void BuildingItem::OnLoaded(const Json &json, Loader &loader)
{
	if (!buildingEntity)
		return;
	const Json &building = *json.Find("buildingEntity");
	for (const BuildingItem *other : Application::Current().content.All<BuildingItem>())
		if (other->buildingEntity && other->buildingEntity != buildingEntity &&
			other->buildingEntity->DataId() == buildingEntity->DataId())
			loader.ReportProblem(building, fmt::format("{}'s dataId, {}, is also that of the building of {}",
													   building.AsString(), buildingEntity->DataId(), other->Name()));
}
}
