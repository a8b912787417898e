#pragma once

#include "ui/character/items/ItemHandle.h"
#include "ui/framework/widgets/UIDragHandler.h"

namespace Talvaro
{

class UICharacterHotkey;
class UICharacterItem;

// Drags an item entry. The drag is cancelled as soon as the entry shows another item, so a drop target can trust the
// entry. Released where no target takes it, an item of the bag is dropped to the ground (outside the UI), a worn one
// comes off (over the UI), a stored or looted one is taken, and a hotkey is cleared.
class UICharacterItemDragHandler : public UIDragHandler
{
public:
	enum class SourceLocation
	{
		NonEquipItems = 0,
		EquipItems = 1,
		StorageItems = 2,
		Hotkey = 3,
		LootItems = 4,
	};

	static void Describe(ClassInfo<UICharacterItemDragHandler> &c);

	SourceLocation sourceLocation = SourceLocation::NonEquipItems;
	ObjectId sourceObjectId;                  // for loot: the owner of the bag
	Ref<UICharacterItem> uiCharacterItem;     // for all but a hotkey
	Ref<UICharacterHotkey> uiCharacterHotkey; // for a hotkey

	UICharacterItem *CacheUI() const; // the entry on its own object
	// Whether it comes from the player's bag or equipment.
	bool IsOwnItem() const { return sourceLocation < SourceLocation::StorageItems; }

	void SetupForNonEquipItems(UICharacterItem &ui) { Setup(SourceLocation::NonEquipItems, ui); }
	void SetupForEquipItems(UICharacterItem &ui) { Setup(SourceLocation::EquipItems, ui); }
	void SetupForStorageItems(UICharacterItem &ui) { Setup(SourceLocation::StorageItems, ui); }
	void SetupForLootItems(UICharacterItem &ui, ObjectId objectId);
	void SetupForHotkey(UICharacterHotkey &ui);

	bool CanDrag() const override;
	bool AcceptsDrag(const PointerEvent &event) override;
	void OnBeginDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override;

protected:
	void OnStart() override;

private:
	void Setup(SourceLocation location, UICharacterItem &ui);
	void Release(bool isOverUi);

	ItemHandle pressedItem; // what the entry showed when the pointer went down
};

}
