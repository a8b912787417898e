#pragma once

#include "ui/character/crafting/UICraftItem.h"
#include "ui/framework/lists/UISelectionList.h"

namespace Talvaro
{

// The recipes of a workbench, or of the local player's craft skills. The selection follows the position in the list.
class UICraftItems : public UIBase
{
public:
	static void Describe(ClassInfo<UICraftItems> &c);

	Ref<UICraftItem> uiCraftItemDialog; // the detail view
	Ref<UICraftItem> uiCraftItemPrefab;
	Ref<SceneObject> uiCraftItemContainer;
	Ref<SceneObject> listEmptyObject;

	CrafterType GetCrafterType() const { return crafterType; }
	BaseGameEntity *TargetEntity() const;

	// Without arguments, for the last crafter; at first that is the character.
	using UIBase::Show;
	// For an NPC, or an entity that is no workbench, the list keeps what it showed.
	void Show(CrafterType type, BaseGameEntity *target);
	void UpdateData(const std::vector<ItemCraft> &itemCrafts);

protected:
	void OnShowing() override;
	void OnLateUpdate() override;

private:
	void UpdateCharacterRecipes();

	CrafterType crafterType = CrafterType::Character;
	Ref<BaseGameEntity> targetEntity;
	bool areSkillsDirty = false;
	UISelectionList<UICraftItem> recipes{*this, uiCraftItemPrefab, uiCraftItemContainer, uiCraftItemDialog};
};

}
