#pragma once

#include "ui/character/services/BaseUICharacterItemByIndex.h"

namespace Talvaro
{

class ItemRefineLevel;
class UIItemAmounts;

// Shows the cost, the chance and the risk of an item's next refinement, and the price of repairing it. Requests both.
class UIRefineItem : public BaseUICharacterItemByIndex
{
public:
	static void Describe(ClassInfo<UIRefineItem> &c);

	UILocaleKeySetting formatKeyRequireGold = UIFormatKeys::UI_FORMAT_REQUIRE_GOLD;
	UILocaleKeySetting formatKeyRequireGoldNotEnough = UIFormatKeys::UI_FORMAT_REQUIRE_GOLD_NOT_ENOUGH;
	UILocaleKeySetting formatKeySuccessRate = UIFormatKeys::UI_FORMAT_REFINE_SUCCESS_RATE;
	UILocaleKeySetting formatKeyRefiningLevel = UIFormatKeys::UI_FORMAT_REFINING_LEVEL;
	Ref<UICharacterItem> uiRefiningItem; // the older name of uiCharacterItem
	Ref<UIItemAmounts> uiRequireItemAmounts;
	TextRef uiTextRequireGold, uiTextSuccessRate, uiTextRefiningLevel;
	// Active for an item that can be refined; that can't; whose failed attempt costs levels; or destroys it.
	Ref<SceneObject> canRefineObject, cannotRefineObject, failDecreasesLevelObject, failDestroysItemObject;
	Ref<SceneObject> canRepairObject; // active for a worn item
	TextRef uiTextRepairGold;         // in the formats of the required gold

	bool CanRefine() const { return RefineLevel() != nullptr; }
	const ItemRefineLevel *RefineLevel() const; // of the next refinement; null if there is none

	void OnClickRefine();
	void OnClickRepair();

protected:
	void OnCreate() override;
	bool UpdateOperation() override;

private:
	void UpdateRepair();
	void FormatGold(TextRef &text, int gold, int price);
};

}
