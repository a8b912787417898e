#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "core/rules/CombatAmountType.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

class BaseGameEntity;
class BasePlayerCharacterEntity;
class BuildingEntity;
class DamageableEntity;
class UICombatText;
class WorkbenchEntity;
enum class InventoryType : std::uint8_t;

// What the player controllers and the item windows need from the HUD, and the floating combat numbers. The controller
// creates the HUD from the game instance's template and destroys it with itself.
class BaseUISceneGameplay : public Component
{
public:
	static void Describe(ClassInfo<BaseUISceneGameplay> &c);
	static BaseUISceneGameplay *Singleton(); // the current peer's HUD, or null

	static constexpr double CombatTextInterval = 0.1;    // seconds between two damage numbers of one entity
	static constexpr double RecoveryTextInterval = 0.45; // and between two of its recovery numbers

	// The parent and the templates of combat numbers. Without them nothing is shown.
	Ref<SceneObject> combatTextTransform;
	Ref<UICombatText> uiCombatTextMiss, uiCombatTextNormalDamage, uiCombatTextCriticalDamage, uiCombatTextBlockedDamage,
		uiCombatTextHpRecovery, uiCombatTextMpRecovery, uiCombatTextPirodoRecovery, uiCombatTextFoodRecovery,
		uiCombatTextWaterRecovery;
	Ref<UICombatText> uiCombatTextOwnDamage; // replaces normal and critical damage on the local player

	// Whether a window keeps the shooter from moving, and frees its cursor.
	virtual bool IsBlockController();
	virtual bool IsPointerOverUIObject(Vector2 screenPoint) { return false; }
	// False for what lies over the world only to take its touches.
	virtual bool CountsAsUIObject(const SceneObject &hit) const { return true; }

	virtual void OnControllerSetup(BasePlayerCharacterEntity &character) = 0;
	virtual void OnControllerDesetup(BasePlayerCharacterEntity &character) = 0;
	virtual void SetTargetEntity(BaseGameEntity *entity) = 0; // null hides the target frame
	virtual void SetActivePlayerCharacter(BasePlayerCharacterEntity *player) = 0;
	virtual void ShowConstructBuildingDialog(BuildingEntity *building) = 0;
	virtual void HideConstructBuildingDialog() = 0;
	virtual void ShowCurrentBuildingDialog(BuildingEntity *building) = 0;
	virtual void HideCurrentBuildingDialog() = 0;
	virtual void ShowNpcDialog(std::int32_t dataId) = 0;  // an unknown id closes the window
	virtual void ShowNpcDialog2(std::int32_t dataId) = 0; // of an NPC that is a building
	virtual void HideNpcDialog() = 0;                     // and all else that needs the player to stand still
	virtual bool IsNpcDialogVisible() = 0;
	virtual bool IsShopDialogVisible() = 0;
	virtual bool IsRefineItemDialogVisible() = 0;
	virtual bool IsDismantleItemDialogVisible() = 0;
	virtual bool IsEnhanceSocketItemDialogVisible() = 0;
	virtual bool IsStorageDialogVisible() = 0;
	virtual bool IsLootBagVisible() = 0;
	virtual bool IsDealingDialogVisibleWithDealingState() = 0; // items and gold can still be offered
	virtual void ShowRefineItemDialog(InventoryType inventoryType, int index) = 0;
	virtual void ShowDismantleItemDialog(InventoryType inventoryType, int index) = 0;
	virtual void ShowEnhanceSocketItemDialog(InventoryType inventoryType, int index) = 0;
	virtual void ShowWorkbenchDialog(WorkbenchEntity *workbench) = 0;
	virtual void OnShowLootBag(DamageableEntity *entity) = 0;
	void ShowNotice(const std::string &text); // among the game messages

	// Queues a number, unless the entity is beyond the game's combatTextDistance. Recoveries have a queue of their own,
	// so they never delay damage, and waiting recoveries of one type are added up.
	void PrepareCombatText(DamageableEntity *entity, CombatAmountType type, int amount);
	void SpawnCombatText(SceneObject &followed, CombatAmountType type, int amount);
	void SpawnCombatText(SceneObject &followed, const UICombatText *prefab, int amount);

protected:
	void OnCreate() override;
	void OnUpdate() override;

private:
	struct CombatTextQueue
	{
		Ref<DamageableEntity> entity;
		bool isRecovery = false;
		std::deque<std::pair<CombatAmountType, int>> amounts;
		double nextTime = 0.0; // unscaled
	};

	std::vector<CombatTextQueue> spawningCombatTexts;
};

}
