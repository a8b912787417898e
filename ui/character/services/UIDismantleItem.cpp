/*
 * Works out what dismantling the chosen stack returns, and sends the request. UpdateOperation
 * shows the items and the gold and reports CanDismantle, which OnClickDismantle tests again before
 * it sends. The drop handler passes a dropped entry on to that entry's own dismantle action.
 */
#include "ui/character/services/UIDismantleItem.h"

#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemRefinement.h"
#include "core/rules/GameDataHelpers.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/character/stats/UIAmounts.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerItems.h"

namespace Talvaro
{

void UIDismantleItem::Describe(ClassInfo<UIDismantleItem> &c)
{
	c.Base<BaseUICharacterItemByIndex>();
	c.Fields<&UIDismantleItem::formatKeyReturnGold, &UIDismantleItem::uiReturnItems, &UIDismantleItem::uiTextReturnGold,
			 &UIDismantleItem::cannotDismantleObject>();
	c.Methods<&UIDismantleItem::OnClickDismantle>();
}

bool UIDismantleItem::CanDismantle() const
{
	const Shared<CharacterItem> item = GetCharacterItem();
	// Only unworn items pass, which is why the request can do with the index and leave out the
	// inventory type.
	return item && GetInventoryType() == InventoryType::NonEquipItems &&
		   GameInstance::Singleton()->dismantleFilter.Filter(item);
}

void UIDismantleItem::OnClickDismantle()
{
	if (CanDismantle())
		Request([](BasePlayerCharacterEntity &player, InventoryType, std::int16_t index)
				{ return player.Items().RequestDismantleItem(index); });
}

bool UIDismantleItem::UpdateOperation()
{
	const Shared<CharacterItem> item = GetCharacterItem();
	const std::vector<ItemAmount> parts = GetDismantleReturnItems(item.get());
	ItemAmounts totals;
	GameDataHelpers::CombineItems(totals, parts);
	if (uiReturnItems)
		uiReturnItems->showAsRequirement = false;
	ShowSubView(uiReturnItems, std::move(totals), !parts.empty());
	// Widened before the multiplication: 300000 gold for each of 10000 pieces makes 3000000000,
	// which a 32-bit int can't hold.
	const std::int64_t gold = item ? std::int64_t{item->GetItem()->DismantleReturnGold()} * item->amount : 0;
	uiTextReturnGold.Format(formatKeyReturnGold, gold);
	// A zero is shown only if there are no parts either; beside parts it is hidden.
	uiTextReturnGold.SetActive(gold > 0 || parts.empty());
	SetActive(cannotDismantleObject, item && !CanDismantle());
	return CanDismantle();
}

void UIDismantleItemDropHandler::OnItemDropped(UICharacterItem &entry)
{
	entry.OnClickSetDismantleItem();
}

}
