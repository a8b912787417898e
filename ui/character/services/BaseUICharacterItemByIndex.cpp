/*
 * Keeps a dialog on one item of the local player while the inventory changes around it. Locate
 * turns the stored place and id into the item's present place, and the getters, Refresh and
 * Request all go through it. Refresh redraws the item and lets the derived class's UpdateOperation
 * decide whether the button applies. Request sets `activated` to hold back repeats until a game
 * message, a failed send, the player's death or reopening the dialog clears it.
 */
#include "ui/character/services/BaseUICharacterItemByIndex.h"

#include "engine/ui/layout/Ui.h"
#include "engine/visual/audio/SoundClip.h"
#include "model/audio/SoundEffects.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/framework/lists/SubView.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

Shared<CharacterItem> ItemAtPlace(BasePlayerCharacterEntity &player, InventoryType inventoryType, int index)
{
	// An index outside the list gives null, so the default of -1 names no item.
	const auto at = [index](Records<CharacterItem> &list)
	{ return index >= 0 && index < list.Count() ? list[index] : nullptr; };
	switch (inventoryType)
	{
	case InventoryType::NonEquipItems:
		return at(player.NonEquipItems());
	case InventoryType::EquipItems:
		return at(player.EquipItems());
	case InventoryType::EquipWeaponRight:
		return player.GetEquipWeapons()->rightHand;
	case InventoryType::EquipWeaponLeft:
		return player.GetEquipWeapons()->leftHand;
	default:
		return nullptr;
	}
}

}

void BaseUICharacterItemByIndex::Describe(ClassInfo<BaseUICharacterItemByIndex> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&BaseUICharacterItemByIndex::uiCharacterItem, &BaseUICharacterItemByIndex::noItemObjects,
			 &BaseUICharacterItemByIndex::itemObjects, &BaseUICharacterItemByIndex::buttonConfirm,
			 &BaseUICharacterItemByIndex::requestSound>();
}

IEquipmentItem *BaseUICharacterItemByIndex::EquipmentItem() const
{
	const Shared<CharacterItem> item = GetCharacterItem();
	return item ? item->GetEquipmentItem() : nullptr;
}

std::int16_t BaseUICharacterItemByIndex::Level() const
{
	const Shared<CharacterItem> item = GetCharacterItem();
	return item ? item->level : std::int16_t{1};
}

std::int16_t BaseUICharacterItemByIndex::Amount() const
{
	const Shared<CharacterItem> item = GetCharacterItem();
	return item ? item->amount : std::int16_t{0};
}

void BaseUICharacterItemByIndex::OnUpdateCharacterItems()
{
	if (!IsVisible())
		return;
	const ItemLocation location = Locate();
	SetData({location.inventoryType, location.itemIndex, location.item ? location.item->id : std::string()});
}

void BaseUICharacterItemByIndex::Hide()
{
	UIBase::Hide();
	SetData({});
}

void BaseUICharacterItemByIndex::Request(
	const std::function<bool(BasePlayerCharacterEntity &, InventoryType, std::int16_t)> &send)
{
	const ItemLocation location = Locate();
	// Only a repeat for the same item is held back; a request for an item with another id goes out
	// even while an answer is awaited.
	if (!location.item || (activated && activeItemId == location.item->id))
		return;
	// Locate finds an item only if there is a local player, so the pointer can't be null here.
	BasePlayerCharacterEntity &player = *LocalPlayerCharacter();
	activeItemId = location.item->id;
	activated = true; // before sending: a host may answer inside the call
	if (send(player, location.inventoryType, static_cast<std::int16_t>(location.itemIndex)))
		PlaySoundEffect(App(), requestSound, player.Position());
	else
		activated = false;
}

void BaseUICharacterItemByIndex::Refresh()
{
	const ItemLocation location = Locate();
	if (uiCharacterItem && location.item)
	{
		uiCharacterItem->Setup({location.item, location.item->level, location.inventoryType}, LocalPlayerCharacter(),
							   location.itemIndex);
		ShowSubView(uiCharacterItem);
	}
	else
		HideSubView(uiCharacterItem);
	SwitchObjects(itemObjects, noItemObjects, location.item != nullptr);
	// Called even without a confirm button, because it also fills the operation's widgets.
	const bool applies = UpdateOperation();
	if (buttonConfirm)
		buttonConfirm->SetInteractable(applies);
}

void BaseUICharacterItemByIndex::OnShowing()
{
	// A request that was unanswered when the dialog closed must not block the reopened one.
	activated = false;
	Listen(BaseGameNetworkManager::Singleton(), &BaseGameNetworkManager::onClientReceiveGameMessage,
		   &BaseUICharacterItemByIndex::OnAnswer);
	// Derived dialogs compare prices with the player's gold, so a change of gold redraws them.
	Listen(LocalPlayerCharacter(), &BasePlayerCharacterEntity::onGoldChange, &BaseUICharacterItemByIndex::Refresh);
	Refresh();
}

void BaseUICharacterItemByIndex::UpdateData()
{
	// A newly set index: from now on the dialog follows the item that is there.
	if (const ItemLocation location = Locate(); Data().itemId.empty() && location.item && !location.item->id.empty())
		SetData({location.inventoryType, location.itemIndex, location.item->id});
	else if (IsVisible())
		Refresh();
}

void BaseUICharacterItemByIndex::UpdateUI()
{
	// The server drops the requests of the dead without an answer.
	if (const BasePlayerCharacterEntity *player = LocalPlayerCharacter(); player && player->IsDead())
		activated = false;
}

// Tries the stored place first: with an empty id any item there will do, otherwise only the one
// with that id. Failing that, it searches by id. If the item was at index 3 and a stack before it
// is used up, index 3 now holds another id or nothing, and the search finds the item at index 2.
ItemLocation BaseUICharacterItemByIndex::Locate() const
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	const auto &[inventoryType, index, id] = Data();
	if (!player)
		return {.item = nullptr};
	if (const Shared<CharacterItem> item = ItemAtPlace(*player, inventoryType, index);
		!IsEmptySlot(item) && (id.empty() || item->id == id))
		return {.inventoryType = inventoryType, .itemIndex = index, .item = item};

	// After a change of the weapon set, the same hand holds another weapon.
	ItemLocation moved = LocateItem(*player, id);
	// Read again from the place just found, so that the item and its place agree. An empty slot
	// becomes null, which leaves callers one test to make.
	moved.item = ItemAtPlace(*player, moved.inventoryType, moved.itemIndex);
	if (IsEmptySlot(moved.item))
		moved.item = nullptr;
	return moved;
}

// An impatient second press on Refine wasn't meant for the next level, which may cost the item.
void BaseUICharacterItemByIndex::OnAnswer()
{
	// A message that arrives while no request is pending changes nothing.
	if (std::exchange(activated, false))
		App().Get<Ui>().MarkReplaced(Self());
}
}
