/*
 * Drives two requests on one item, refining and repairing. RefineLevel picks the table row of the
 * next refinement or null, and UpdateOperation derives the refine widgets from it, with zeros for
 * null. UpdateRepair is called from there but doesn't look at that row, since repairing doesn't
 * depend on a next level. Only the refinement decides whether the confirm button is enabled.
 */
#include "ui/character/services/UIRefineItem.h"

#include <cmath>

#include "core/items/BaseItem.h"
#include "core/items/ItemRefine.h"
#include "core/items/ItemRefinement.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/character/stats/UIAmounts.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerItems.h"

namespace Talvaro
{

void UIRefineItem::Describe(ClassInfo<UIRefineItem> &c)
{
	c.Base<BaseUICharacterItemByIndex>();
	c.Fields<&UIRefineItem::formatKeyRequireGold, &UIRefineItem::formatKeyRequireGoldNotEnough,
			 &UIRefineItem::formatKeySuccessRate, &UIRefineItem::formatKeyRefiningLevel, &UIRefineItem::uiRefiningItem,
			 &UIRefineItem::uiRequireItemAmounts, &UIRefineItem::uiTextRequireGold, &UIRefineItem::uiTextSuccessRate,
			 &UIRefineItem::uiTextRefiningLevel, &UIRefineItem::canRefineObject, &UIRefineItem::cannotRefineObject,
			 &UIRefineItem::failDecreasesLevelObject, &UIRefineItem::failDestroysItemObject,
			 &UIRefineItem::canRepairObject, &UIRefineItem::uiTextRepairGold>();
	c.Methods<&UIRefineItem::OnClickRefine, &UIRefineItem::OnClickRepair>();
}

const ItemRefineLevel *UIRefineItem::RefineLevel() const
{
	const Shared<CharacterItem> item = GetCharacterItem();
	// The lower bound matters for the cast below: level 0 would wrap around to a huge index.
	if (!item || !item->GetEquipmentItem() || item->level < 1 || item->level >= item->GetItem()->MaxLevel())
		return nullptr;
	// The row for leaving level n is levels[n - 1]. With a maximum of 10, level 1 reads levels[0]
	// and level 9 reads levels[8], so the table needs at least MaxLevel() - 1 rows.
	return &item->GetItem()->GetItemRefine()->levels[static_cast<std::size_t>(item->level) - 1];
}

void UIRefineItem::OnClickRefine()
{
	// Refining and repairing share the pending flag, so while one is unanswered the other is
	// ignored for the same item.
	Request([](BasePlayerCharacterEntity &player, InventoryType inventoryType, std::int16_t index)
			{ return player.Items().RequestRefineItem(inventoryType, index); });
}

void UIRefineItem::OnClickRepair()
{
	Request([](BasePlayerCharacterEntity &player, InventoryType inventoryType, std::int16_t index)
			{ return player.Items().RequestRepairItem(inventoryType, index); });
}

void UIRefineItem::OnCreate()
{
	// Lets a view that was set only under the older name be the one that Refresh fills.
	if (!uiCharacterItem)
		uiCharacterItem = uiRefiningItem;
	BaseUICharacterItemByIndex::OnCreate();
}

// The refining level shown is the one to be reached if there is a next step: an item of level 3
// shows 3. At a maximum of 10 it is the one the item has, 9, and without an item it is 0.
bool UIRefineItem::UpdateOperation()
{
	const ItemRefineLevel *next = RefineLevel();
	if (uiRequireItemAmounts)
		uiRequireItemAmounts->showAsRequirement = true;
	ShowSubView(uiRequireItemAmounts, next ? next->CacheRequireItems() : ItemAmounts(),
				next && !next->requireItems.empty());

	// A next level implies an item and thereby a local player, so Gold() can be called.
	FormatGold(uiTextRequireGold, next ? LocalPlayerCharacter()->Gold() : 0, next ? next->requireGold : 0);
	// The rate is a fraction: 0.35 is shown as 35.
	uiTextSuccessRate.Format(formatKeySuccessRate, FormatNumber(next ? next->successRate * 100.0f : 0.0f, 2));
	// An item's refine level is its level less one.
	uiTextRefiningLevel.Format(formatKeyRefiningLevel, next ? Level() : Level() - 1);

	const bool canFail = next && next->successRate < 1.0f;
	SetActive(canRefineObject, next != nullptr);
	SetActive(cannotRefineObject, !next && GetCharacterItem());
	SetActive(failDestroysItemObject, canFail && next->refineFailDestroyItem);
	// Destruction takes precedence, so at most one of the two warnings is active. An item of level
	// 1 has no level to lose.
	SetActive(failDecreasesLevelObject,
			  canFail && !next->refineFailDestroyItem && next->refineFailDecreaseLevels > 0 && Level() > 1);
	UpdateRepair();
	return next != nullptr;
}

void UIRefineItem::UpdateRepair()
{
	const Shared<CharacterItem> item = GetCharacterItem();
	float maxDurability = 0.0f; // stays 0 for what can't be repaired
	if (item)
	{
		BasePlayerCharacterEntity &player = *LocalPlayerCharacter();
		ItemRepairPrice price;
		GameMessage refusal;
		// Called for the maximum durability and the price that it fills in; its result and the
		// refusal aren't used.
		CanRepair(*item->GetItem(), player, item->durability, maxDurability, price, refusal);
		FormatGold(uiTextRepairGold, player.Gold(), price.requireGold);
	}
	SetActive(canRepairObject, item && std::round(item->durability) < maxDurability); // as the condition is shown
}

void UIRefineItem::FormatGold(TextRef &text, int gold, int price)
{
	// Gold equal to the price is enough: 100 of 100 uses the normal format, 99 of 100 the other.
	text.Format(gold < price ? formatKeyRequireGoldNotEnough : formatKeyRequireGold, gold, price);
}
}
