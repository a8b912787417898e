/*
 * Pairs the dialog's item with a socket enhancer picked from a second list, and requests the
 * insertion. UpdateOperation limits that list to enhancers and fills it. A pick or its removal
 * calls UpdateButton, which sets only the confirm button and so doesn't refill the list being
 * picked from. Both go by the same condition: a free socket and a selected enhancer.
 */
#include "ui/character/services/UIEnhanceSocketItem.h"

#include "core/items/BaseItem.h"
#include "ui/character/items/UINonEquipItems.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerItems.h"

namespace Talvaro
{

void UIEnhanceSocketItem::Describe(ClassInfo<UIEnhanceSocketItem> &c)
{
	c.Base<BaseUICharacterItemByIndex>();
	c.Fields<&UIEnhanceSocketItem::formatKeySockets, &UIEnhanceSocketItem::uiSocketEnhancerItems,
			 &UIEnhanceSocketItem::uiTextSockets>();
	c.Methods<&UIEnhanceSocketItem::OnClickEnhanceSocket>();
}

bool UIEnhanceSocketItem::CanEnhance() const
{
	const IEquipmentItem *equipment = EquipmentItem();
	// True with 2 of 3 sockets filled, false with 3 of 3. Equipment is found only through an item,
	// so the item can be dereferenced.
	return equipment && GetCharacterItem()->sockets.size() < equipment->MaxSocket();
}

std::int32_t UIEnhanceSocketItem::SelectedEnhancerId() const
{
	const UICharacterItem *entry = uiSocketEnhancerItems ? uiSocketEnhancerItems->Selected() : nullptr;
	const Shared<CharacterItem> item = entry ? entry->GetCharacterItem() : nullptr;
	// An empty slot or an item that isn't an enhancer counts as no selection and gives 0.
	return !IsEmptySlot(item) && item->GetSocketEnhancerItem() ? item->dataId : 0;
}

void UIEnhanceSocketItem::OnClickEnhanceSocket()
{
	if (const std::int32_t enhancerId = SelectedEnhancerId())
		Request([=](BasePlayerCharacterEntity &player, InventoryType inventoryType, std::int16_t index)
				{ return player.Items().RequestEnhanceSocketItem(inventoryType, index, enhancerId); });
}

void UIEnhanceSocketItem::OnShowing()
{
	// The base's first Refresh fills the picker before the listeners below are added.
	BaseUICharacterItemByIndex::OnShowing();
	if (!uiSocketEnhancerItems)
		return;
	Listen(uiSocketEnhancerItems->Items().Entries().OnSelected(), &UIEnhanceSocketItem::UpdateButton);
	Listen(uiSocketEnhancerItems->Items().Entries().OnDeselected(), &UIEnhanceSocketItem::UpdateButton);
}

bool UIEnhanceSocketItem::UpdateOperation()
{
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter(); player && uiSocketEnhancerItems)
	{
		// Set before UpdateData, so that this very fill already goes by them.
		uiSocketEnhancerItems->filterItemTypes = {ItemType::SocketEnhancer};
		uiSocketEnhancerItems->filterCategories.clear();
		uiSocketEnhancerItems->UpdateData(*player);
	}
	const IEquipmentItem *equipment = EquipmentItem();
	uiTextSockets.Format(formatKeySockets, equipment ? GetCharacterItem()->sockets.size() : 0,
						 equipment ? equipment->MaxSocket() : 0);
	return CanEnhance() && SelectedEnhancerId() != 0;
}

void UIEnhanceSocketItem::UpdateButton() const
{
	if (buttonConfirm)
		buttonConfirm->SetInteractable(CanEnhance() && SelectedEnhancerId() != 0);
}

}
