#pragma once

#include <map>
#include <string>
#include <vector>

#include "ui/character/items/UIItemPanel.h"

namespace Talvaro
{

class ArmorType;

// What a character wears: fixed entries, one for each armor slot and for each hand of each weapon set. A piece without
// a slot is not shown. The layout is read once; of two slots with the same key the first is used.
class UIEquipItems : public UIItemPanel
{
public:
	static void Describe(ClassInfo<UIEquipItems> &c);

	struct UIEquipWeaponsPair
	{
		std::uint8_t equipWeaponSetIndex = 0;
		Ref<UICharacterItem> rightHandSlot, leftHandSlot;
		static void Describe(ClassInfo<UIEquipWeaponsPair> &c);
	};
	struct UIEquipItemPair
	{
		ArmorType *armorType = nullptr;
		std::uint8_t equipSlotIndex = 0;
		Ref<UICharacterItem> ui;
		static void Describe(ClassInfo<UIEquipItemPair> &c);
	};

	Ref<UICharacterItem> rightHandSlot, leftHandSlot; // of set 0, if equipWeaponSlots is empty
	std::vector<UIEquipWeaponsPair> equipWeaponSlots;
	std::vector<UIEquipItemPair> otherEquipSlots;

	// A slot's key is its equip position, a colon and its index or weapon set: "RingFinger:1", "<LEFT_HAND>:0".
	UICharacterItem *FindSlot(const std::string &key);
	UISelectionManagerOf<UICharacterItem> &CacheItemSelectionManager();
	bool MigrateUIWeaponSlots(); // returns whether the two single slots became a pair

protected:
	void Refill() override;
	void Deselect() override;

private:
	struct Slot
	{
		Ref<UICharacterItem> ui;
		InventoryType inventoryType = InventoryType::EquipItems;
	};

	const std::map<std::string, Slot> &CacheEquipItemSlots();
	void AddSlot(UICharacterItem *ui, InventoryType inventoryType, const std::string &position, std::uint8_t index);
	void OnSelectCharacterItem(UICharacterItem &ui);
	void HideItemDialog();

	std::optional<std::map<std::string, Slot>> slots;
	Ref<UISelectionManagerOf<UICharacterItem>> selection;
};

}
