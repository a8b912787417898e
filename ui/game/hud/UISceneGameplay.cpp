#include "ui/game/hud/UISceneGameplay.h"

#include <algorithm>

#include "control/base/BasePlayerCharacterController.h"
#include "core/util/GenericUtils.h"
#include "engine/ui/layout/Ui.h"
#include "entity/character/CharacterLootComponent.h"
#include "entity/vehicles/VehicleEntity.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "ui/character/equipment/UIAmmoAmount.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"
#include "ui/character/stats/UICharacter.h"
#include "ui/framework/nameplates/UIBaseGameEntity.h"
#include "ui/framework/widgets/UIDragHandler.h"
#include "ui/game/buildings/UIConstructBuilding.h"
#include "ui/game/buildings/UICurrentBuilding.h"
#include "world/buildings/BuildingEntity.h"
#include "world/drops/ItemDropEntity.h"
#include "world/harvesting/HarvestableEntity.h"
#include "world/npcs/NpcEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UISceneGameplay::UIToggleUI::Describe(ClassInfo<UIToggleUI> &c)
{
	c.Field("ui", &UIToggleUI::ui);
	c.Field("key", &UIToggleUI::key);
}

void UISceneGameplay::Describe(ClassInfo<UISceneGameplay> &c)
{
	c.Base<BaseUISceneGameplay>();
	c.Field("uiCharacters", &UISceneGameplay::uiCharacters);
	c.Field("uiCharacterHotkeys", &UISceneGameplay::uiCharacterHotkeys);
	c.Field("uiAmmoAmount", &UISceneGameplay::uiAmmoAmount);
	c.Field("uiCasting", &UISceneGameplay::uiCasting);
	c.Field("uiTargetCharacter", &UISceneGameplay::uiTargetCharacter);
	c.Field("uiTargetNpc", &UISceneGameplay::uiTargetNpc);
	c.Field("uiTargetItemDrop", &UISceneGameplay::uiTargetItemDrop);
	c.Field("uiTargetBuilding", &UISceneGameplay::uiTargetBuilding);
	c.Field("uiTargetHarvestable", &UISceneGameplay::uiTargetHarvestable);
	c.Field("uiTargetVehicle", &UISceneGameplay::uiTargetVehicle);
	c.Field("uiConstructBuilding", &UISceneGameplay::uiConstructBuilding);
	c.Field("uiCurrentBuilding", &UISceneGameplay::uiCurrentBuilding);
	c.Field("toggleUis", &UISceneGameplay::toggleUis);
	c.Field("ignorePointerDetectionUis", &UISceneGameplay::ignorePointerDetectionUis);
	c.Field("blockControllerUIs", &UISceneGameplay::blockControllerUIs);
	c.Event("onCharacterDead", &UISceneGameplay::onCharacterDead);
	c.Event("onCharacterRespawn", &UISceneGameplay::onCharacterRespawn);
	c.Method("OnClickRespawn", &UISceneGameplay::OnClickRespawn);
	c.Method("OnClickExitVehicle", &UISceneGameplay::OnClickExitVehicle);
	c.Method("OnClickExit", &UISceneGameplay::OnClickExit);
	c.Method("OnClickQuit", &UISceneGameplay::OnClickQuit);
}

bool UISceneGameplay::IsBlockController()
{
	return BaseUISceneGameplay::IsBlockController() || std::any_of(blockControllerUIs.begin(), blockControllerUIs.end(),
																   [](UIBase *ui) { return ui && ui->IsVisible(); });
}

bool UISceneGameplay::IsPointerOverUIObject(Vector2 screenPoint)
{
	const std::vector<SceneObject *> hits = App().Get<Ui>().HitTest(screenPoint);
	const auto counts = [&](SceneObject *hit)
	{
		return std::find(ignorePointerDetectionUis.begin(), ignorePointerDetectionUis.end(), hit) ==
			   ignorePointerDetectionUis.end();
	};
	return std::any_of(hits.begin(), hits.end(), counts) || !UIDragHandler::DraggingObjects().empty();
}

void UISceneGameplay::OnControllerSetup(BasePlayerCharacterEntity &character)
{
	character.onEquipWeaponSetChange.Add(this, &UISceneGameplay::MarkItemsChanged);
	for (auto *event :
		 {&character.onSelectableWeaponSetsOperation, &character.onSkillsOperation, &character.onEquipItemsOperation,
		  &character.onNonEquipItemsOperation, &character.onHotkeysOperation})
		event->Add(this, &UISceneGameplay::MarkItemsChanged);
	UpdateCharacter();
	UpdateEquipWeapons();
	UpdateHotkeys();
}

void UISceneGameplay::OnControllerDesetup(BasePlayerCharacterEntity &character)
{
	character.onEquipWeaponSetChange.RemoveAll(this);
	for (auto *event :
		 {&character.onSelectableWeaponSetsOperation, &character.onSkillsOperation, &character.onEquipItemsOperation,
		  &character.onNonEquipItemsOperation, &character.onHotkeysOperation})
		event->RemoveAll(this);
}

void UISceneGameplay::SetTargetEntity(BaseGameEntity *entity)
{
	UIBaseGameEntity *frame = entity ? TargetFrameOf(*entity) : nullptr;
	if (shownTargetFrame == frame && (!frame || frame->Data() == entity))
		return;
	if (shownTargetFrame && shownTargetFrame != frame)
		shownTargetFrame->Hide();
	shownTargetFrame = frame;
	if (frame)
	{
		frame->SetData(entity);
		frame->Show();
	}
}

UIBaseGameEntity *UISceneGameplay::TargetFrameOf(const BaseGameEntity &entity) const
{
	return entity.Get<BaseCharacterEntity>() ? uiTargetCharacter.Get()
		   : entity.Get<NpcEntity>()         ? uiTargetNpc.Get()
		   : entity.Get<ItemDropEntity>()    ? uiTargetItemDrop.Get()
		   : entity.Get<BuildingEntity>()    ? uiTargetBuilding.Get()
		   : entity.Get<HarvestableEntity>() ? uiTargetHarvestable.Get()
		   : entity.Get<VehicleEntity>()     ? uiTargetVehicle.Get()
											 : nullptr;
}

void UISceneGameplay::ShowConstructBuildingDialog(BuildingEntity *building)
{
	HideConstructBuildingDialog();
	if (building && uiConstructBuilding)
		uiConstructBuilding->Show();
}

void UISceneGameplay::HideConstructBuildingDialog()
{
	if (uiConstructBuilding && uiConstructBuilding->IsVisible())
		uiConstructBuilding->Hide();
}

// Called in every frame while the player stands at the building, so an open menu is only redrawn.
void UISceneGameplay::ShowCurrentBuildingDialog(BuildingEntity *building)
{
	if (!building)
		HideCurrentBuildingDialog();
	else if (uiCurrentBuilding)
		uiCurrentBuilding->Show();
}

void UISceneGameplay::HideCurrentBuildingDialog()
{
	if (uiCurrentBuilding && uiCurrentBuilding->IsVisible())
		uiCurrentBuilding->Hide();
}

void UISceneGameplay::OnShowLootBag(DamageableEntity *entity)
{
	if (BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter(); player && entity)
		player->Loot().RequestPickupAllLootBagItems(entity->GetObjectId());
}

void UISceneGameplay::UpdateCharacter()
{
	BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter();
	for (UICharacter *ui : uiCharacters)
		if (ui)
			ui->SetData(player);
	if (uiCasting)
		uiCasting->SetData(player);
}

void UISceneGameplay::UpdateHotkeys()
{
	if (BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter())
		for (UICharacterHotkeys *ui : uiCharacterHotkeys)
			if (ui)
				ui->UpdateData(*player);
}

void UISceneGameplay::UpdateEquipWeapons()
{
	if (BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter(); player && uiAmmoAmount)
		uiAmmoAmount->UpdateData(*player);
}

void UISceneGameplay::OnClickRespawn()
{
	if (BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter())
	{
		player->respawnHere = false;
		player->RequestRespawn();
	}
}

void UISceneGameplay::OnClickExitVehicle()
{
	if (BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter())
		player->RequestExitVehicle();
}

void UISceneGameplay::OnClickExit()
{
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		session->StopHost();
}

void UISceneGameplay::OnClickQuit()
{
	App().Quit();
}

void UISceneGameplay::OnUpdate()
{
	BaseUISceneGameplay::OnUpdate();
	if (std::exchange(areItemPanelsStale, false))
	{
		UpdateEquipWeapons();
		UpdateHotkeys();
	}
	// By state and not by notice, so that a character who enters the world dead can respawn too.
	const BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter();
	if (player && std::exchange(isDeathShown, player->IsDead()) != player->IsDead())
		isDeathShown ? onCharacterDead() : onCharacterRespawn();

	// The Escape that ends typing opens no menu.
	if (std::exchange(wasTyping, GenericUtils::IsFocusInputField()) || wasTyping)
		return;
	for (const auto &[ui, key] : toggleUis)
	{
		if (!ui || !App().Get<Input>().WasPressed(key))
			continue;
		if (key == Key::Escape && UICharacterHotkeys::UsingHotkey())
			UICharacterHotkeys::FinishHotkeyAimControls(true);
		else
			ui->Toggle();
	}
}

}
