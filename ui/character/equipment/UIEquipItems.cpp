/*
 * Connects the equipment slots of a panel with what a character wears. Slots and worn items are
 * both filed under a key made of position and slot index, so Refill only has to look up each
 * slot's key and set the slot up with the item found or with an empty one. The slot map and the
 * selection manager are created on first use and kept. Selecting a filled slot opens the item
 * dialog, and hiding the dialog drops the selection again.
 */
#include "ui/character/equipment/UIEquipItems.h"

#include "character/inventory/EquipWeapons.h"
#include "core/game/GameDataConst.h"
#include "core/items/ArmorType.h"
#include "core/items/IItem.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "ui/character/items/UICharacterItemDragHandler.h"
#include "ui/framework/lists/SubView.h"

namespace Talvaro
{

namespace
{

// Both maps must build their keys with this one function, or an item would not find its slot.
constexpr auto slotKeyOf = CharacterEquipmentComponent::GetEquipPosition;

// The defaults describe an empty slot, with -1 as the index for nothing worn.
struct WornItem
{
	Shared<CharacterItem> item = CharacterItem::Empty();
	int index = -1;
};

// By slot key. Weapon records get the index of their set.
std::map<std::string, WornItem> CollectWornItems(ICharacterData &character)
{
	std::map<std::string, WornItem> worn;
	for (int i = 0; i < character.EquipItems().Count(); ++i)
		if (const Shared<CharacterItem> &item = character.EquipItems()[i]; item && item->GetArmorItem())
			worn[slotKeyOf(item->GetArmorItem()->EquipPosition(), item->equipSlotIndex)] = {item, i};

	std::uint8_t set = 0;
	const auto addHand = [&](const Shared<CharacterItem> &item, const char *position)
	{
		if (!item || !item->GetEquipmentItem())
			return;
		// This writes to the character's own record, not to a copy.
		item->equipSlotIndex = set;
		worn[slotKeyOf(position, set)] = {item, 0};
	};
	for (const Shared<EquipWeapons> &weapons : character.SelectableWeaponSets())
	{
		if (weapons)
		{
			addHand(weapons->rightHand, GameDataConst::EQUIP_POSITION_RIGHT_HAND);
			addHand(weapons->leftHand, GameDataConst::EQUIP_POSITION_LEFT_HAND);
		}
		// Counts missing sets too, so the number stays the position in the list: with the second
		// of three sets missing, the third still gets 2.
		++set;
	}
	return worn;
}

}

void UIEquipItems::UIEquipWeaponsPair::Describe(ClassInfo<UIEquipWeaponsPair> &c)
{
	c.Fields<&UIEquipWeaponsPair::equipWeaponSetIndex, &UIEquipWeaponsPair::rightHandSlot,
			 &UIEquipWeaponsPair::leftHandSlot>();
}

void UIEquipItems::UIEquipItemPair::Describe(ClassInfo<UIEquipItemPair> &c)
{
	c.Fields<&UIEquipItemPair::armorType, &UIEquipItemPair::equipSlotIndex, &UIEquipItemPair::ui>();
}

void UIEquipItems::Describe(ClassInfo<UIEquipItems> &c)
{
	c.Base<UIItemPanel>();
	c.Fields<&UIEquipItems::rightHandSlot, &UIEquipItems::leftHandSlot, &UIEquipItems::equipWeaponSlots,
			 &UIEquipItems::otherEquipSlots>();
}

UICharacterItem *UIEquipItems::FindSlot(const std::string &key)
{
	// The call has to come first, since it creates the map that the next line reads through slots.
	const auto found = CacheEquipItemSlots().find(key);
	return found != slots->end() ? found->second.ui.Get() : nullptr;
}

UISelectionManagerOf<UICharacterItem> &UIEquipItems::CacheItemSelectionManager()
{
	if (selection)
		return *selection;
	selection = &Self().GetOrAdd<UICharacterItemSelectionManager>();
	selection->selectionMode = UISelectionMode::SelectSingle;
	selection->eventOnSelected.Add(this, &UIEquipItems::OnSelectCharacterItem);
	selection->eventOnDeselected.Add(this, &UIEquipItems::HideItemDialog);
	// Hidden before the onHide handler is added, so this first hiding does not run Deselect.
	HideItemDialog();
	if (uiItemDialog)
		uiItemDialog->onHide.Add(this, &UIEquipItems::Deselect);
	return *selection;
}

// Turns the two single hand slots into weapon set 0 if no sets were configured, and tells whether
// it did.
bool UIEquipItems::MigrateUIWeaponSlots()
{
	if (!equipWeaponSlots.empty())
		return false;
	equipWeaponSlots.push_back({0, rightHandSlot, leftHandSlot});
	return true;
}

void UIEquipItems::Refill()
{
	UICharacterItem *selected = CacheItemSelectionManager().SelectedUI();
	// Remembered before the slots are set up, because that replaces the content of the selected
	// entry and the old item could no longer be compared.
	const ItemHandle chosen = selected ? selected->Handle() : ItemHandle();

	// Each slot is set up once, with its final content, so that a drag from it goes on.
	auto worn = Character() ? CollectWornItems(*Character()) : std::map<std::string, WornItem>();
	for (const auto &[key, slot] : CacheEquipItemSlots())
	{
		// The lookup adds a default entry for a key with nothing worn, which clears the slot and
		// gives it level 1.
		const auto &[item, index] = worn[key];
		if (slot.ui)
			slot.ui->Setup({item, index < 0 ? std::int16_t{1} : item->level, slot.inventoryType}, Character(), index);
	}

	// The selection is dropped when another item takes the selected slot.
	if (selected && !selected->Handle().IsSameItem(chosen))
		Deselect();
	else if (selected && uiItemDialog)
		uiItemDialog->Mirror(*selected);
}

void UIEquipItems::Deselect()
{
	if (selection)
		selection->DeselectSelectedUI();
}

const std::map<std::string, UIEquipItems::Slot> &UIEquipItems::CacheEquipItemSlots()
{
	if (slots)
		return *slots;
	// Created empty before it is filled, because AddSlot inserts into it and a nested call then
	// gets the map as it stands instead of starting over.
	slots.emplace();
	MigrateUIWeaponSlots();
	for (const UIEquipWeaponsPair &pair : equipWeaponSlots)
	{
		AddSlot(pair.rightHandSlot, InventoryType::EquipWeaponRight, GameDataConst::EQUIP_POSITION_RIGHT_HAND,
				pair.equipWeaponSetIndex);
		AddSlot(pair.leftHandSlot, InventoryType::EquipWeaponLeft, GameDataConst::EQUIP_POSITION_LEFT_HAND,
				pair.equipWeaponSetIndex);
	}
	for (const UIEquipItemPair &pair : otherEquipSlots)
		if (pair.armorType)
			AddSlot(pair.ui, InventoryType::EquipItems, pair.armorType->Id(), pair.equipSlotIndex);
	return *slots;
}

void UIEquipItems::AddSlot(UICharacterItem *ui, InventoryType inventoryType, const std::string &position,
						   std::uint8_t index)
{
	// A missing view is skipped, and of two views for the same key the first one keeps the slot.
	if (!ui || !slots->try_emplace(slotKeyOf(position, index), Slot{ui, inventoryType}).second)
		return;
	ui->Setup({CharacterItem::Empty(), 1, inventoryType}, Character(), -1);
	ui->SetupAsEquipSlot(position, index);
	if (auto *drag = ui->Self().GetInChildren<UICharacterItemDragHandler>(true))
		drag->SetupForEquipItems(*ui);
	CacheItemSelectionManager().Add(ui);
}

void UIEquipItems::OnSelectCharacterItem(UICharacterItem &ui)
{
	// An empty slot has no details to show, so selecting it is undone at once.
	if (IsEmptySlot(ui.GetCharacterItem()))
		return Deselect();
	if (!uiItemDialog)
		return;
	uiItemDialog->selectionManager = selection.Get();
	// Filled before it is shown, so the dialog does not appear with the previous item.
	uiItemDialog->Mirror(ui);
	uiItemDialog->Show();
}

void UIEquipItems::HideItemDialog()
{
	HideSubView(uiItemDialog);
}

}
