/*
 * Shows one offer of an NPC's shop and sends the player's purchase of it. Setup stores the offer
 * with its place in the dialog's list, and UpdateData draws it. A click leads to
 * OnBuyAmountConfirmed, directly or by way of an amount dialog, and the request names the offer by
 * that place alone.
 */
#include "ui/game/npc/UINpcSellItem.h"

#include "core/items/BaseItem.h"
#include "engine/ui/layout/Ui.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/framework/lists/SubView.h"
#include "world/npcs/PlayerNpc.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UINpcSellItem::Describe(ClassInfo<UINpcSellItem> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UINpcSellItem::formatKeySellPrice, &UINpcSellItem::uiCharacterItem, &UINpcSellItem::uiTextSellPrice>();
	c.Methods<&UINpcSellItem::OnClickBuy>();
}

void UINpcSellItem::Setup(const NpcSellItem &offer, int index)
{
	// Stored first, so that whatever SetData sets off already sees the index that belongs to the
	// new offer.
	indexOfData = index;
	SetData(offer);
}

void UINpcSellItem::OnClickBuy()
{
	const BaseItem *item = Data().item;
	if (!item)
		return LogWarning("[UINpcSellItem] Cannot buy item, the item data is empty");
	if (item->MaxStack() == 1)
	{
		App().Get<Ui>().MarkReplaced(Self()); // an impatient second press buys no second one
		return OnBuyAmountConfirmed(1);
	}
	// By the time of the answer the shop may be closed, or the entry may show another offer.
	const auto buy = [this, item, index = indexOfData](int amount)
	{
		// Both must match, because the request carries only the index. If the dialog was opened
		// for index 2 and the entry has since been set up with index 5, the answer is dropped
		// instead of buying offer 5.
		if (IsRunning() && Data().item == item && indexOfData == index)
			OnBuyAmountConfirmed(amount);
	};
	UISceneGlobal::ShowInputDialog(*this, IntegerInput{.title = Localize(UITextKeys::UI_BUY_ITEM),
													   .description = Localize(UITextKeys::UI_BUY_ITEM_DESCRIPTION),
													   .onConfirm = buy,
													   .minAmount = 1,
													   .maxAmount = item->MaxStack(),
													   .defaultAmount = 1});
}

void UINpcSellItem::OnBuyAmountConfirmed(int amount)
{
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter())
		player->Npc().RequestBuyNpcItem(static_cast<std::int16_t>(indexOfData), static_cast<std::int16_t>(amount));
}

void UINpcSellItem::UpdateData()
{
	if (uiCharacterItem && Data().item)
	{
		uiCharacterItem->ShowGoods(Data().item);
		uiCharacterItem->Show();
	}
	else
		HideSubView(uiCharacterItem);
	uiTextSellPrice.Format(formatKeySellPrice, Data().sellPrice);
}

}
