#pragma once

#include <string>
#include <vector>

#include "core/items/ItemType.h"
#include "ui/character/items/UIItemList.h"
#include "ui/character/items/UIItemPanel.h"

namespace Talvaro
{

// Lists a character's bag. Empty slots are listed only in a slot-limited bag without a filter.
class UINonEquipItems : public UIItemPanel
{
public:
	static void Describe(ClassInfo<UINonEquipItems> &c);

	Ref<UICharacterItem> uiCharacterItemPrefab;
	Ref<SceneObject> uiCharacterItemContainer;
	// Empty: no filter. They apply from the next UpdateData on.
	std::vector<std::string> filterCategories; // an item without a category always passes
	std::vector<ItemType> filterItemTypes;

	UIItemList &Items() { return items; }
	UICharacterItem *Selected() { return items.Selected(); }

protected:
	void Refill() override;
	void Deselect() override { items.Deselect(); }

private:
	bool PassesFilters(const BaseItem *item) const;

	UIItemList items{*this, uiCharacterItemPrefab, uiCharacterItemContainer, uiItemDialog};
};

// A tab of the bag: while the toggle on its object is on, the panel has its filters.
class UIItemFilterTab : public Component
{
public:
	static void Describe(ClassInfo<UIItemFilterTab> &c);

	Ref<UINonEquipItems> panel; // null: the nearest ancestor's
	std::vector<std::string> filterCategories;
	std::vector<ItemType> filterItemTypes;

protected:
	void OnCreate() override;

private:
	void OnToggled(bool isOn);
};

}
