#pragma once

#include "core/items/ItemCraft.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class BaseGameEntity;
class BasePlayerCharacterEntity;
class SoundClip;
class UICharacterItem;
class UIItemAmounts;

enum class CrafterType : std::uint8_t
{
	Character = 0, // crafts by using a skill
	Npc = 1,       // crafts when the dialog is confirmed
	Workbench = 2,
};

// A recipe: what it makes, and what it costs against what the local player has.
class UICraftItem : public UISelectionEntry<ItemCraft>
{
public:
	static void Describe(ClassInfo<UICraftItem> &c);

	UILocaleKeySetting formatKeyRequireGold = UIFormatKeys::UI_FORMAT_REQUIRE_GOLD;
	UILocaleKeySetting formatKeyRequireGoldNotEnough = UIFormatKeys::UI_FORMAT_REQUIRE_GOLD_NOT_ENOUGH;
	Ref<UICharacterItem> uiCraftingItem;
	Ref<UIItemAmounts> uiRequireItemAmounts;
	TextRef uiTextRequireGold;
	Ref<SceneObject> costsObject;      // active if it costs anything
	Ref<SceneObject> affordableObject; // active while the player has the materials and the gold
	SoundClip *craftSound = nullptr;

	CrafterType GetCrafterType() const { return crafterType; }
	BaseGameEntity *TargetEntity() const; // the workbench
	BaseItem *CraftingItem() const { return Data().craftingItem; }

	void Setup(CrafterType type, BaseGameEntity *target, ItemCraft recipe);
	void Mirror(const UICraftItem &other) { Setup(other.crafterType, other.TargetEntity(), other.Data()); }

	void OnClickCraft(); // does nothing except at a workbench

protected:
	void UpdateData() override;
	void OnLateUpdate() override;

private:
	void Watch(BasePlayerCharacterEntity *player);
	void UpdateCosts();

	CrafterType crafterType = CrafterType::Character;
	Ref<BaseGameEntity> targetEntity;
	Ref<BasePlayerCharacterEntity> watchedPlayer; // whose inventory and gold mark the costs as dirty
	bool areCostsDirty = true;
};

class UICraftItemSelectionManager : public UISelectionManagerOf<UICraftItem>
{
};
}
