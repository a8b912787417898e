#pragma once

#include "character/records/Records.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/framework/lists/UISelectionList.h"

namespace Talvaro
{

class DamageableEntity;

// A list of item entries with an optional detail view, as a member of a window:
//
//   UIItemList items{*this, uiCharacterItemPrefab, uiCharacterItemContainer, uiItemDialog};
//   items.Fill(player.StorageItems(), InventoryType::StorageItems, &player);
//
// A stack keeps its entry from one Fill to the next, and with it the selection and a drag; entries whose record hasn't
// changed cost a comparison. Drag sources are set up. Empty slots are listed but can't be selected.
class UIItemList
{
public:
	using Filter = std::function<bool(const Shared<CharacterItem> &)>;

	// The references must be members of `window`; they are read on first use.
	UIItemList(UIBase &window, const Ref<UICharacterItem> &prefab, const Ref<SceneObject> &container)
		: list(window, prefab, container)
	{
	}
	UIItemList(UIBase &window, const Ref<UICharacterItem> &prefab, const Ref<SceneObject> &container,
			   const Ref<UICharacterItem> &detailView)
		: list(window, prefab, container, detailView)
	{
	}

	// The bag or a storage of `character`.
	void Fill(const Records<CharacterItem> &items, InventoryType inventoryType, const CharacterRef &character,
			  const Filter &filter = {});
	void FillLoot(const DamageableEntity &source, const CharacterRef &character);
	// What can only be looked at, such as an offer. Empty records are left out.
	void FillGoods(const std::vector<Shared<CharacterItem>> &items, const CharacterRef &character = nullptr);
	void Clear() { list.Clear(); }

	int Count() const { return list.Count(); }
	UICharacterItem *Selected() { return list.Selected(); }
	void Deselect() { list.GetManager().DeselectSelectedUI(); }
	UISelectionList<UICharacterItem> &Entries() { return list; } // for the selection's events and the manager

private:
	UISelectionList<UICharacterItem> list;
	ObjectId lootSource;
};

}
