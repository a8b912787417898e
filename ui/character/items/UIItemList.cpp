#include "ui/character/items/UIItemList.h"

#include "entity/combat/DamageableEntity.h"
#include "ui/character/items/UICharacterItemDragHandler.h"

namespace Talvaro
{

namespace
{

// Records of other owners arrive without an id. Equal keys are matched in their order, which also suits empty slots.
ListKey KeyOfItem(const Shared<CharacterItem> &item)
{
	if (IsEmptySlot(item))
		return 0;
	return item->id.empty() ? ListKey(std::int64_t{item->dataId} * 65536 + item->level) : ListKey(item->id);
}

UICharacterItemDragHandler *DragHandlerOf(UICharacterItem &entry)
{
	return entry.Self().GetInChildren<UICharacterItemDragHandler>(true);
}

}

void UIItemList::Fill(const Records<CharacterItem> &items, InventoryType inventoryType, const CharacterRef &character,
					  const Filter &filter)
{
	const auto bind = [&](UICharacterItem &entry, const Shared<CharacterItem> &item, int index)
	{
		entry.SetLootSource(inventoryType == InventoryType::LootItems ? lootSource : ObjectId());
		entry.SetupIfChanged(item, inventoryType, character, index);
		UICharacterItemDragHandler *drag = DragHandlerOf(entry);
		if (!drag)
			return;
		if (inventoryType == InventoryType::LootItems)
			drag->SetupForLootItems(entry, lootSource);
		else if (inventoryType == InventoryType::StorageItems)
			drag->SetupForStorageItems(entry);
		else if (inventoryType == InventoryType::NonEquipItems)
			drag->SetupForNonEquipItems(entry);
		else
			drag->SetupForEquipItems(entry);
	};
	list.Fill(items, {.key = KeyOfItem, .filter = filter, .bind = bind, .canSelect = NotEmptySlot});
}

void UIItemList::FillLoot(const DamageableEntity &source, const CharacterRef &character)
{
	if (lootSource != source.GetObjectId())
		Deselect();
	lootSource = source.GetObjectId();
	UISelectionManager &selection = list.GetManager();
	const int place = selection.IndexOf(selection.GetSelectedUI());
	Fill(source.LootBag(), InventoryType::LootItems, character);
	// After the selected stack, the one that takes its place can be taken.
	if (!selection.GetSelectedUI())
		selection.Select(place);
}

void UIItemList::FillGoods(const std::vector<Shared<CharacterItem>> &items, const CharacterRef &character)
{
	const auto bind = [&](UICharacterItem &entry, const Shared<CharacterItem> &item, int)
	{ entry.SetupIfChanged(item, InventoryType::NonEquipItems, character, -1); };
	list.Fill(items, {.key = KeyOfItem, .filter = NotEmptySlot, .bind = bind});
}

}
