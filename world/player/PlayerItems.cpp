/*
 * Carries out a player's item requests in two halves. The Validate methods run before a request is
 * sent and hold it back during the action delay; the NetFunc methods check again when the call
 * arrives, because the slot or the player may have changed in between. Both halves of item use
 * read slots through UnlockedItemAt and SkillItemAt, so they turn down the same items. Refining,
 * socketing and repairing share one dispatcher, which picks the function by the item's place.
 */
#include "world/player/PlayerItems.h"

#include <algorithm>

#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "core/contracts/BaseNpcDialog.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/items/IItem.h"
#include "core/items/ItemRefinement.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/skills/BaseSkill.h"
#include "core/util/Saturate.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/npcs/PlayerNpc.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

// Runs the form of an item operation that fits the item's place, and tells the player the outcome.
template <class Listed, class Held, class... Args>
void RunItemService(BasePlayerCharacterEntity &player, InventoryType inventoryType, int index, Listed inInventory,
					Listed worn, Held inRightHand, Held inLeftHand, Args... args)
{
	if (player.IsDead())
		return;
	GameMessage message = GameMessage::None;
	switch (inventoryType)
	{
	case InventoryType::NonEquipItems:
		inInventory(player, index, args..., message);
		break;
	case InventoryType::EquipItems:
		worn(player, index, args..., message);
		break;
	case InventoryType::EquipWeaponRight:
		inRightHand(player, args..., message);
		break;
	case InventoryType::EquipWeaponLeft:
		inLeftHand(player, args..., message);
		break;
	// An unlisted place leaves before the message is sent, so the player hears nothing.
	default:
		return;
	}
	player.SendGameMessage(message);
}

}

void PlayerItems::Describe(ClassInfo<PlayerItems> &c)
{
	c.Base<Component>();
}

void PlayerItems::NetFuncUseItem(std::int16_t itemIndex)
{
	// The reference keeps the record alive when its last unit is used up.
	const Shared<CharacterItem> item = UnlockedItemAt(itemIndex);
	if (Player().CanUseItem() && item && item->GetUsableItem())
		item->GetUsableItem()->UseItem(Player(), itemIndex, *item);
}

void PlayerItems::NetFuncUseSkillItem(std::int16_t itemIndex, bool isLeftHand)
{
	UseSkillItem(itemIndex, isLeftHand, std::nullopt);
}

void PlayerItems::NetFuncSwapOrMergeItem(std::int16_t fromIndex, std::int16_t toIndex)
{
	// Without the last test, a partial stack dropped on its own slot would be merged with itself.
	if (!Player().CanDoActions() || !IsSlot(fromIndex) || !IsSlot(toIndex) || fromIndex == toIndex)
		return;
	ItemList &items = Player().NonEquipItems();
	// Held by value: after the first Set of a swap, the list no longer holds the record that the
	// second one needs.
	const Shared<CharacterItem> from = items[fromIndex], to = items[toIndex];
	if (IsEmptySlot(from) || IsEmptySlot(to) || from->dataId != to->dataId || from->IsFull() || to->IsFull())
	{
		items.Set(fromIndex, to);
		items.Set(toIndex, from);
		return;
	}

	// With a maximum of 10, moving 5 onto 7 gives min(3, 5) = 3, so the target ends at 10 and 2
	// stay behind. If all of them fit, the source gives up its whole amount.
	const auto moved = static_cast<std::int16_t>(std::clamp<int>(to->GetMaxStack() - to->amount, 0, from->amount));
	to->amount = static_cast<std::int16_t>(to->amount + moved);
	items.Set(toIndex, to);
	if (moved > 0)
		DecreaseItemsByIndex(Player(), fromIndex, moved);
}

void PlayerItems::NetFuncUseSkillItemWithAimPosition(std::int16_t itemIndex, bool isLeftHand, Vector3 aimPosition)
{
	UseSkillItem(itemIndex, isLeftHand, aimPosition);
}

void PlayerItems::NetFuncSellItem(std::int16_t nonEquipIndex, std::int16_t amount)
{
	BasePlayerCharacterEntity &player = Player();
	const BaseNpcDialog *dialog = player.Npc().currentNpcDialog;
	if (player.IsDead() || !IsSlot(nonEquipIndex) || !dialog || !dialog->IsShop() ||
		IsEmptySlot(player.NonEquipItems()[nonEquipIndex]))
		return;
	// Taken before the decrease, which may empty the slot.
	const BaseItem &item = *player.NonEquipItems()[nonEquipIndex]->GetItem();
	// The player is paid only once the units are gone; a failed removal ends the sale without a
	// message.
	if (DecreaseItemsByIndex(player, nonEquipIndex, amount))
		player.CurrentGameplayRule()->IncreaseCurrenciesWhenSellItem(player, item, amount);
}

void PlayerItems::NetFuncDismantleItem(std::int16_t nonEquipIndex)
{
	BasePlayerCharacterEntity &player = Player();
	const GameInstance &game = *player.CurrentGameInstance();
	ItemList &items = player.NonEquipItems();
	if (player.IsDead() || !IsSlot(nonEquipIndex) || !game.dismantleFilter.Filter(items[nonEquipIndex]))
		return;
	const Shared<CharacterItem> stack = items[nonEquipIndex];
	// Copied now, because the gold is worked out after the stack has left the list.
	const int amount = stack->amount;

	// The parts may take the stack's own slot. Removing a whole stack doesn't modify the shared record.
	ItemList remaining;
	for (const Shared<CharacterItem> &item : items)
		remaining.Add(item);
	// The removal is tried on the copy first, so a refusal here or below leaves the player's own
	// list untouched.
	if (!DecreaseItemsByIndex(remaining, nonEquipIndex, amount, game.IsLimitInventorySlot()))
		return player.SendGameMessage(GameMessage::NotEnoughItems);
	const std::vector<ItemAmount> parts = GetDismantleReturnItems(stack.get());
	const CharacterDataCache &cache = CharacterDataCacheManager::GetCaches(player);
	// Room is judged without the stack: with a limit of 20 slots, all taken, a single new part
	// still fits into the slot that was freed.
	if (IncreasingItemsWillOverwhelming(
			remaining, parts,
			{true, cache.LimitItemWeight, cache.TotalItemWeight, game.IsLimitInventorySlot(), cache.LimitItemSlot}))
		return player.SendGameMessage(GameMessage::CannotCarryAnymore);

	// The same removal has just succeeded on the copy, so its result isn't checked again.
	DecreaseItemsByIndex(player, nonEquipIndex, amount);
	IncreaseItems(player, parts);
	// The product is taken in 64 bits: 100,000 gold for each of 30,000 units is 3,000,000,000,
	// more than 32 bits can hold. The sum then stops at the limit instead of wrapping.
	player.SetGold(SaturatingAdd(player.Gold(), std::int64_t{stack->GetItem()->DismantleReturnGold()} * amount));
	// Only the notices depend on a session; the parts and the gold have been given by now.
	if (BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton())
		for (const ItemAmount &part : parts)
			session->SendNotifyRewardItem(player.GetConnectionId(), part.item->DataId(), part.amount);
}

void PlayerItems::NetFuncRefineItem(InventoryType inventoryType, std::int16_t index)
{
	RunItemService(Player(), inventoryType, index, RefineNonEquipItem, RefineEquipItem, RefineRightHandItem,
				   RefineLeftHandItem);
}

void PlayerItems::NetFuncEnhanceSocketItem(InventoryType inventoryType, std::int16_t index, std::int32_t enhancerId)
{
	// The enhancer id travels through the dispatcher's extra arguments, after the index, or
	// directly after the player for a hand.
	RunItemService(Player(), inventoryType, index, EnhanceSocketNonEquipItem, EnhanceSocketEquipItem,
				   EnhanceSocketRightHandItem, EnhanceSocketLeftHandItem, enhancerId);
}

void PlayerItems::NetFuncRepairItem(InventoryType inventoryType, std::int16_t index)
{
	RunItemService(Player(), inventoryType, index, RepairNonEquipItem, RepairEquipItem, RepairRightHandItem,
				   RepairLeftHandItem);
}

bool PlayerItems::ValidateRequestUseItem(std::int16_t itemIndex)
{
	const Shared<CharacterItem> item = UnlockedItemAt(itemIndex);
	// The delay is asked last, so that an empty, locked or unusable slot never reaches it.
	return item && item->GetUsableItem() && TryBeginItemRequest();
}

bool PlayerItems::ValidateRequestUseSkillItem(std::int16_t itemIndex, bool isLeftHand)
{
	const ISkillItem *item = SkillItemAt(itemIndex);
	// A press within the action delay ends here, before the skill is checked, and so brings up no
	// message.
	if (!item || !TryBeginItemRequest())
		return false;
	CharacterSkillComponent &skills = Player().SkillComponent();
	GameMessage message = GameMessage::None;
	if (skills.CanStartSkill(*item->UsingSkill(), item->UsingSkillLevel(), isLeftHand, message, true))
		return true;

	const double now = App().clock.UnscaledTime();
	// An existing time is kept, while a new entry starts at now. isFirst is needed because a first
	// refusal has an elapsed time of zero and would otherwise stay silent. Each skill has its own
	// entry, so one skill's refusals don't silence another's.
	const auto [errorTime, isFirst] = skills.requestUseSkillErrorTime.try_emplace(item->UsingSkill()->DataId(), now);
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	if (session && Player().IsOwnerClient() && message != GameMessage::None &&
		(isFirst || now - errorTime->second >= CharacterAttackComponent::CombatantMessageDelay))
	{
		// Only a message that is shown restarts the wait. With a delay of 1 second, refusals at
		// 10.0, 10.4 and 11.0 show the first and the third; restarting at 10.4 would have
		// swallowed the third.
		errorTime->second = now;
		session->ClientReceiveGameMessage(message);
	}
	return false;
}

void PlayerItems::UseSkillItem(std::int16_t itemIndex, bool isLeftHand, std::optional<Vector3> aimPosition)
{
	const ISkillItem *item = SkillItemAt(itemIndex);
	CharacterSkillComponent &skills = Player().SkillComponent();
	// The reason is dropped here, since ValidateRequestUseSkillItem reports refusals on the owning
	// client.
	GameMessage ignored = GameMessage::None;
	// The order matters: the item is tested before it is dereferenced, and the unit is taken only
	// after every check has passed, so a refused skill costs nothing. The skill starts only if the
	// unit could be taken.
	if (Player().CanUseItem() && Player().CanUseSkill() && item &&
		skills.CanStartSkill(*item->UsingSkill(), item->UsingSkillLevel(), isLeftHand, ignored, true) &&
		DecreaseItemsByIndex(Player(), itemIndex, 1))
		skills.StartSkill(*item->UsingSkill(), item->UsingSkillLevel(), isLeftHand, aimPosition);
}

bool PlayerItems::TryBeginItemRequest()
{
	// Unscaled time keeps the delay the same when the game's time is slowed or paused.
	return Player().CanUseItem() && Player().action.TryRequest(App().clock.UnscaledTime());
}

bool PlayerItems::IsSlot(int index) const
{
	// Request indexes are signed, so negative ones have to be turned away too.
	return index >= 0 && index < Player().NonEquipItems().Count();
}

Shared<CharacterItem> PlayerItems::UnlockedItemAt(int index) const
{
	if (!IsSlot(index))
		return nullptr;
	const Shared<CharacterItem> &item = Player().NonEquipItems()[index];
	// The lock is read only from a slot that isn't empty. The caller gets its own reference to the
	// record, not one into the list.
	return IsEmptySlot(item) || item->IsLock() ? nullptr : item;
}

const ISkillItem *PlayerItems::SkillItemAt(int index) const
{
	const Shared<CharacterItem> item = UnlockedItemAt(index);
	const ISkillItem *skillItem = item ? item->GetSkillItem() : nullptr;
	// A skill item without a skill counts as none, which lets callers dereference UsingSkill()
	// without a check.
	return skillItem && skillItem->UsingSkill() ? skillItem : nullptr;
}

}
