#include "ui/game/buildings/UIConstructBuilding.h"

#include "control/base/BasePlayerCharacterController.h"
#include "world/buildings/BuildingArea.h"
#include "world/buildings/BuildingEntity.h"

namespace Talvaro
{

namespace
{

const BuildingEntity *CurrentGhost()
{
	const BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton();
	return controller ? controller->ConstructingBuildingEntity() : nullptr;
}

}

void UIConstructBuilding::Describe(ClassInfo<UIConstructBuilding> &c)
{
	c.Base<UIBase>();
	c.Field("textTitle", &UIConstructBuilding::textTitle);
	c.Field("textCannotBuild", &UIConstructBuilding::textCannotBuild);
	c.Field("buttonTurn", &UIConstructBuilding::buttonTurn);
	c.Field("buttonBuild", &UIConstructBuilding::buttonBuild);
	c.Method("OnClickConfirmBuild", &UIConstructBuilding::OnClickConfirmBuild);
	c.Method("OnClickCancelBuild", &UIConstructBuilding::OnClickCancelBuild);
	c.Method("OnClickRotate", &UIConstructBuilding::OnClickRotate);
}

void UIConstructBuilding::Show()
{
	const BuildingEntity *ghost = CurrentGhost();
	if (!ghost)
		return;
	UIBase::Show();
	textTitle.SetText(ghost->Title());
}

void UIConstructBuilding::OnClickConfirmBuild()
{
	if (BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton())
		controller->ConfirmBuild();
	Hide();
}

void UIConstructBuilding::OnClickCancelBuild()
{
	if (BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton())
		controller->CancelBuild();
	Hide();
}

void UIConstructBuilding::OnClickRotate()
{
	if (BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton())
		controller->RotateBuild();
}

void UIConstructBuilding::OnUpdate()
{
	const BuildingEntity *ghost = CurrentGhost();
	const bool canBuild = ghost && ghost->CanBuild();
	textCannotBuild.SetText(ghost ? ghost->BuildRefusal() : "");
	textCannotBuild.SetActive(ghost && !canBuild);
	if (buttonBuild)
		buttonBuild->SetInteractable(canBuild);
	const BuildingArea *area = ghost ? ghost->GetBuildingArea() : nullptr;
	if (buttonTurn)
		buttonTurn->SetInteractable(!area || !area->snapBuildingObject);
}

}
