#pragma once

#include <functional>
#include <string>
#include <vector>

#include "character/records/CharacterLookups.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class BasePlayerCharacterEntity;
class SoundClip;
class UICharacterItem;

// An item of the local player. The default is no item.
struct UICharacterItemByIndexData
{
	InventoryType inventoryType = InventoryType::NonEquipItems;
	int indexOfData = -1;    // ignored for the hands, which are those of the weapon set in use
	std::string itemId = {}; // filled in by the dialog
};

// Base of the dialogs that offer one server operation on one item. They follow the chosen item by its id, because
// indices shift when a stack is used up; once it is gone they show no item. For a weapon in hand they show that of the
// weapon set in use.
class BaseUICharacterItemByIndex : public UISelectionEntry<UICharacterItemByIndexData>
{
public:
	static void Describe(ClassInfo<BaseUICharacterItemByIndex> &c);

	Ref<UICharacterItem> uiCharacterItem;
	std::vector<Ref<SceneObject>> noItemObjects, itemObjects; // active without an item; with one
	Ref<Button> buttonConfirm;                                // disabled while the operation can't apply
	SoundClip *requestSound = nullptr;

	// Where the item is now.
	InventoryType GetInventoryType() const { return Locate().inventoryType; }
	int IndexOfData() const { return Locate().itemIndex; }
	Shared<CharacterItem> GetCharacterItem() const { return Locate().item; } // null without an item
	IEquipmentItem *EquipmentItem() const;
	std::int16_t Level() const;  // 1 without an item
	std::int16_t Amount() const; // 0 without an item

	// Called by the HUD after the inventory or the equipment has changed.
	void OnUpdateCharacterItems();
	void Hide() override; // also forgets the item

protected:
	// Fills the widgets of the operation. Returns whether it applies to the item.
	virtual bool UpdateOperation() = 0;
	// Sends a request for the item's current place. Presses are ignored until the server has answered, since a second
	// request would name the same index, where another item may be by then.
	void Request(const std::function<bool(BasePlayerCharacterEntity &, InventoryType, std::int16_t)> &send);
	void Refresh();

	void OnShowing() override;
	void UpdateData() override;
	void UpdateUI() override;

private:
	ItemLocation Locate() const;
	void OnAnswer();

	bool activated = false; // a request awaits its answer
	std::string activeItemId;
};

}
