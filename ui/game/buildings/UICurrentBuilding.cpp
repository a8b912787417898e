#include "ui/game/buildings/UICurrentBuilding.h"

#include "control/base/BasePlayerCharacterController.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/buildings/StorageEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

const BuildingEntity *CurrentTargetBuilding()
{
	const BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton();
	return controller ? controller->TargetBuildingEntity() : nullptr;
}

}

void UICurrentBuilding::Describe(ClassInfo<UICurrentBuilding> &c)
{
	c.Base<UIBase>();
	c.Fields<&UICurrentBuilding::textTitle, &UICurrentBuilding::lockableObjects, &UICurrentBuilding::lockedObjects,
			 &UICurrentBuilding::unlockedObjects, &UICurrentBuilding::buttonDestroy,
			 &UICurrentBuilding::buttonSetPassword, &UICurrentBuilding::buttonLock, &UICurrentBuilding::buttonUnlock,
			 &UICurrentBuilding::buttonActivate>();
	c.Methods<&UICurrentBuilding::OnClickDeselect, &UICurrentBuilding::OnClickDestroy,
			  &UICurrentBuilding::OnClickSetPassword, &UICurrentBuilding::OnClickLock,
			  &UICurrentBuilding::OnClickUnlock, &UICurrentBuilding::OnClickActivate>();
}

void UICurrentBuilding::Show()
{
	const BuildingEntity *building = CurrentTargetBuilding();
	if (!building)
		return;
	if (!IsVisible())
		UIBase::Show();
	textTitle.SetText(building->Title());
	SetActive(lockableObjects, building->Lockable());
	SwitchObjects(lockedObjects, unlockedObjects, building->IsLocked());

	const BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter();
	const bool isCreator = player && building->IsCreator(*player);
	const auto enable = [](Button *button, bool isEnabled)
	{
		if (button)
			button->SetInteractable(isEnabled);
	};
	enable(buttonDestroy, player && building->CanBePulledDownBy(*player));
	for (Button *button : {buttonSetPassword, buttonLock, buttonUnlock})
		enable(button, isCreator && building->Lockable());
	enable(buttonActivate, building->Activatable());
}

void UICurrentBuilding::OnClickDeselect()
{
	CallAndHide(&BasePlayerCharacterController::DeselectBuilding);
}

void UICurrentBuilding::OnClickDestroy()
{
	const BuildingEntity *building = CurrentTargetBuilding();
	if (!building)
		return Hide();
	const auto *storage = dynamic_cast<const StorageEntity *>(building);
	const char *question = storage && storage->HoldsItems() ? "UI_BUILDING_DESTROY_FILLED" : "UI_BUILDING_DESTROY";
	UISceneGlobal::ShowConfirmDialog(*this, Localize("UI_HUD_DESTROY"), Localize(question, building->Title()),
									 [=, this]
									 {
										 if (IsVisible() && CurrentTargetBuilding() == building)
											 CallAndHide(&BasePlayerCharacterController::DestroyBuilding);
									 });
}

void UICurrentBuilding::OnClickSetPassword()
{
	CallAndHide(&BasePlayerCharacterController::SetBuildingPassword);
}

void UICurrentBuilding::OnClickLock()
{
	CallAndHide(&BasePlayerCharacterController::LockBuilding);
}

void UICurrentBuilding::OnClickUnlock()
{
	CallAndHide(&BasePlayerCharacterController::UnlockBuilding);
}

void UICurrentBuilding::OnClickActivate()
{
	CallAndHide(&BasePlayerCharacterController::ActivateBuilding);
}

void UICurrentBuilding::OnUpdate()
{
	const BuildingEntity *building = CurrentTargetBuilding();
	const BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter();
	if (IsVisible() && !(building && player && player->Building().IsInReach(*building)))
		Hide();
}

void UICurrentBuilding::CallAndHide(void (BasePlayerCharacterController::*operation)())
{
	if (BasePlayerCharacterController *controller = BasePlayerCharacterController::Singleton())
		(controller->*operation)();
	Hide();
}

}
