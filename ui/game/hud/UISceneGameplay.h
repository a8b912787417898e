#pragma once

#include "engine/core/object/Event.h"
#include "engine/ui/input/Keys.h"
#include "ui/game/hud/BaseUISceneGameplay.h"

namespace Talvaro
{

class UIAmmoAmount;
class UIBase;
class UIBaseGameEntity;
class UICharacter;
class UICharacterHotkeys;
class UIConstructBuilding;
class UICurrentBuilding;

// The HUD: it keeps the local player's panels up to date and opens the windows that the controllers ask for. Every
// window is optional.
class UISceneGameplay : public BaseUISceneGameplay
{
public:
	static void Describe(ClassInfo<UISceneGameplay> &c);

	struct UIToggleUI
	{
		Ref<UIBase> ui;
		Key key = Key::None;
		static void Describe(ClassInfo<UIToggleUI> &c);
	};

	std::vector<Ref<UICharacter>> uiCharacters;
	std::vector<Ref<UICharacterHotkeys>> uiCharacterHotkeys;
	Ref<UIAmmoAmount> uiAmmoAmount;
	Ref<UIBaseGameEntity> uiCasting; // shows the local player's cast bar
	// Target frames. Kinds may share one.
	Ref<UIBaseGameEntity> uiTargetCharacter, uiTargetNpc, uiTargetItemDrop, uiTargetBuilding, uiTargetHarvestable,
		uiTargetVehicle;
	Ref<UIConstructBuilding> uiConstructBuilding;
	Ref<UICurrentBuilding> uiCurrentBuilding;
	std::vector<UIToggleUI> toggleUis;
	std::vector<Ref<SceneObject>> ignorePointerDetectionUis; // don't count as UI under the pointer
	std::vector<Ref<UIBase>> blockControllerUIs;             // while visible

	Event<> onCharacterDead, onCharacterRespawn;

	bool IsBlockController() override;
	bool IsPointerOverUIObject(Vector2 screenPoint) override;
	void OnControllerSetup(BasePlayerCharacterEntity &character) override;
	void OnControllerDesetup(BasePlayerCharacterEntity &character) override;
	void SetTargetEntity(BaseGameEntity *entity) override;
	void ShowConstructBuildingDialog(BuildingEntity *building) override;
	void HideConstructBuildingDialog() override;
	void ShowCurrentBuildingDialog(BuildingEntity *building) override;
	void HideCurrentBuildingDialog() override;
	// Without a loot window, this takes everything in the bag.
	void OnShowLootBag(DamageableEntity *entity) override;
	// TODO: these windows are not implemented yet.
	void SetActivePlayerCharacter(BasePlayerCharacterEntity *) override {}
	void HideNpcDialog() override {}
	void ShowWorkbenchDialog(WorkbenchEntity *) override {}

	void UpdateCharacter();
	void UpdateHotkeys();
	void UpdateEquipWeapons();

	// For buttons.
	void OnClickRespawn();
	void OnClickExitVehicle();
	void OnClickExit(); // leaves the world
	void OnClickQuit(); // ends the program

protected:
	void OnUpdate() override;

private:
	void MarkItemsChanged() { areItemPanelsStale = true; }
	UIBaseGameEntity *TargetFrameOf(const BaseGameEntity &entity) const;

	Ref<UIBaseGameEntity> shownTargetFrame;
	bool areItemPanelsStale = false;
	bool isDeathShown = false;
	bool wasTyping = false;
};

}
