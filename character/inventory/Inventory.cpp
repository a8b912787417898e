/*
 * Adds, removes, counts and finds items in lists of stacks. An addition tops up existing stacks,
 * then splits the rest into new stacks for free slots or the end of the list. A removal by item or
 * ammo type is planned in full before a stack changes, so a shortage leaves the list untouched.
 * The character overloads work on the inventory and take limits from the stats cache and the
 * game's settings; several of them finish with one FillEmptySlots call, which restores the padded
 * or compact form of the list.
 */
#include "character/inventory/Inventory.h"

#include <algorithm>
#include <limits>

#include "character/records/ICharacterData.h"
#include "character/stats/CharacterDataCache.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/rules/Amounts.h"
#include "core/rules/GameDataHelpers.h"

namespace Talvaro
{

namespace
{

// A max stack size below 1 is treated as 1.
int MaxStackOf(const BaseItem &item)
{
	return std::max<int>(item.MaxStack(), 1);
}

bool IsLimitInventorySlot()
{
	return GameInstance::Singleton()->IsLimitInventorySlot();
}

// The weight limit applies to every character, while the slot limit depends on the game's setting.
ItemLimits LimitsOf(ICharacterData &data)
{
	const CharacterDataCache &cache = CharacterDataCacheManager::GetCaches(data);
	return {true, cache.LimitItemWeight, cache.TotalItemWeight, IsLimitInventorySlot(), cache.LimitItemSlot};
}

// Splits an added item into stacks. The first stack keeps the item's id; the others get new ids.
class StackFactory
{
public:
	// An item without an id has none to pass on, so even its first stack gets a new one.
	explicit StackFactory(const CharacterItem &item) : item(item), isFirst(!item.id.empty()) {}

	Shared<CharacterItem> Make(int amount)
	{
		auto stack = isFirst ? item.Clone() : item.CloneWithNewId();
		stack->amount = static_cast<std::int16_t>(amount);
		isFirst = false;
		return stack;
	}

private:
	// A reference, so the item must outlive the factory.
	const CharacterItem &item;
	bool isFirst;
};

// The index is valid only until an entry before it is added or removed.
struct Withdrawal
{
	int index;
	int amount;
};

// Plans a withdrawal from the last stack to the first. Empty if there are not enough items.
template <class F> std::vector<Withdrawal> FindStacks(const ItemList &list, int amount, F &&matches)
{
	// With stacks of 5, 3 and 4 and an amount of 6, the plan takes 4 from the last stack and 2
	// from the middle one. An amount below 1 gives an empty plan, which callers report as a
	// failure.
	std::vector<Withdrawal> withdrawals;
	for (int i = list.Count() - 1; i >= 0 && amount > 0; --i)
	{
		if (IsEmptySlot(list[i]) || !matches(*list[i]))
			continue;
		withdrawals.push_back({i, std::min<int>(list[i]->amount, amount)});
		amount -= withdrawals.back().amount;
	}
	if (amount > 0)
		withdrawals.clear();
	return withdrawals;
}

bool TakeFromStacks(ItemList &list, const std::vector<Withdrawal> &withdrawals, bool isLimitInventorySlot,
					DecreasedItems *decreaseItems)
{
	if (decreaseItems)
		decreaseItems->clear();
	// The plan runs from high to low indices, so removing a used-up stack does not shift the ones
	// still to come.
	for (const Withdrawal &withdrawal : withdrawals)
	{
		// Recorded before the decrease, since that may drop the stack from the list. The pair
		// shares the record itself: after a partial withdrawal its amount is what remains, and the
		// second value is what was taken.
		if (decreaseItems)
			decreaseItems->emplace_back(list[withdrawal.index], static_cast<std::int16_t>(withdrawal.amount));
		DecreaseItemsByIndex(list, withdrawal.index, withdrawal.amount, isLimitInventorySlot);
	}
	return !withdrawals.empty();
}

bool IsAmmoOf(const CharacterItem &item, const AmmoType *ammoType)
{
	const IAmmoItem *ammo = item.amount > 0 ? item.GetAmmoItem() : nullptr;
	return ammo && ammo->GetAmmoType() == ammoType;
}

}

float GetTotalItemWeight(const ItemList &list)
{
	float total = 0.0f;
	for (const auto &item : list)
		if (!IsEmptySlot(item))
			total += item->GetItem()->Weight() * item->amount;
	return total;
}

std::int16_t GetTotalItemSlot(const ItemList &list)
{
	return static_cast<std::int16_t>(
		std::count_if(list.begin(), list.end(), [](const auto &item) { return !IsEmptySlot(item); }));
}

void FillEmptySlots(ItemList &list, bool isLimitSlot, std::int16_t slotLimit)
{
	if (isLimitSlot)
		while (list.Count() < slotLimit)
			list.Add(CharacterItem::CreateEmptySlot());
	// Going backwards keeps the unvisited indices valid during removal. A limited list loses free
	// slots only while it is too long: with a limit of 3, a list of item, free, item, free loses
	// just its last entry. If the items alone exceed the limit, the list stays longer.
	for (int i = list.Count() - 1; i >= 0 && (!isLimitSlot || list.Count() > slotLimit); --i)
		if (IsEmptySlot(list[i]))
			list.RemoveAt(i);
}

void FillEmptySlots(ICharacterData &data, bool recacheStats)
{
	if (recacheStats)
		CharacterDataCacheManager::MarkToMakeCaches(data);
	const bool isLimitSlot = IsLimitInventorySlot();
	FillEmptySlots(data.NonEquipItems(), isLimitSlot,
				   isLimitSlot ? CharacterDataCacheManager::GetSlotLimit(data) : std::int16_t{0});
}

bool IncreasingItemsWillOverwhelming(const ItemList &list, std::int32_t dataId, int amount, const ItemLimits &limits)
{
	const BaseItem *item = GameInstance::Items().Find(dataId);
	// Adding nothing, or an unknown item, cannot exceed a limit.
	if (amount < 1 || !item)
		return false;
	if (limits.isLimitWeight && limits.totalItemWeight > limits.weightLimit)
		return true;
	if (!limits.isLimitSlot)
		return false;

	// Subtracts the space in each slot from the amount. With a max stack of 10 and 25 to add, a
	// stack of 7 takes 3 and a free slot takes 10, which leaves 12. If the list is one entry short
	// of its limit, that slot takes only 10 more, so the result is true.
	const int maxStack = MaxStackOf(*item);
	for (const auto &entry : list)
	{
		int freeSpace = 0;
		if (IsEmptySlot(entry))
			freeSpace = maxStack;
		else if (entry->dataId == dataId)
			freeSpace = std::max(maxStack - entry->amount, 0);
		amount -= freeSpace;
		if (amount <= 0)
			return false;
	}
	// The list may not be padded yet, so missing entries count as free slots. 64 bits keep the
	// product below from overflowing.
	const std::int64_t newSlots = std::max(limits.slotLimit - list.Count(), 0);
	return amount > newSlots * maxStack;
}

bool IncreasingItemsWillOverwhelming(ICharacterData &data, std::int32_t dataId, int amount)
{
	return IncreasingItemsWillOverwhelming(data.NonEquipItems(), dataId, amount, LimitsOf(data));
}

bool IncreasingItemsWillOverwhelming(const ItemList &list, const std::vector<ItemAmount> &increasingItems,
									 const ItemLimits &limits)
{
	// With a slot limit, each item uses space that later ones need, so the additions are simulated on a copy.
	Records<CharacterItem> copy;
	// Stacks are cloned because topping up changes their amount in place. Empty entries can be
	// shared, since adding replaces them.
	if (limits.isLimitSlot)
		for (const auto &entry : list)
			copy.Add(IsEmptySlot(entry) ? entry : entry->Clone());
	for (const ItemAmount &adding : increasingItems)
	{
		if (!adding.item || adding.amount < 1)
			continue;
		const std::int32_t dataId = adding.item->DataId();
		if (IncreasingItemsWillOverwhelming(limits.isLimitSlot ? copy : list, dataId, adding.amount, limits))
			return true;
		if (limits.isLimitSlot)
			IncreaseItems(copy, CharacterItem::Create(dataId, 1, adding.amount));
	}
	return false;
}

bool IncreasingItemsWillOverwhelming(ICharacterData &data, const std::vector<ItemAmount> &increasingItems)
{
	return IncreasingItemsWillOverwhelming(data.NonEquipItems(), increasingItems, LimitsOf(data));
}

bool UnEquipItemWillOverwhelming(ICharacterData &data, int unEquipCount)
{
	if (!IsLimitInventorySlot())
		return false;
	const CharacterDataCache &cache = CharacterDataCacheManager::GetCaches(data);
	// Reserves a whole slot for each unequipped item, even if it could join an existing stack.
	return cache.TotalItemSlot + unEquipCount > cache.LimitItemSlot;
}

// A friend of CharacterItem, whose cached definition spares the loop all calls.
struct InventoryScan
{
	// The first slot from `index` on that is empty, holds the item or has not looked up its definition yet; else
	// `count`.
	static int SkipOtherItems(const Shared<CharacterItem> *entries, int index, int count, std::int32_t dataId)
	{
		const auto holdsOtherItem = [dataId](const Shared<CharacterItem> &entry)
		{ return entry && entry->amount > 0 && entry->HasCachedItem() && entry->dataId != dataId; };
		return static_cast<int>(std::find_if_not(entries + index, entries + count, holdsOtherItem) - entries);
	}
};

namespace
{

struct TopUpResult
{
	// The amount that still has to be placed.
	int remaining;
	// Also true if the stacks found were already full.
	bool hasFoundStack;
	int firstFreeSlot; // the list's length if the scan passed none
};

// Tops up stacks of the same item from `firstIndex` on.
TopUpResult TopUpStacks(ItemList &list, const CharacterItem &adding, int remaining, int firstIndex)
{
	const std::int32_t dataId = adding.dataId;
	const int maxStack = MaxStackOf(*adding.GetItem());
	const int count = list.Count();
	std::vector<int> changed;
	bool hasFoundStack = false;
	int firstFreeSlot = count;
	// The raw pointer stays valid because the scan changes amounts but neither the list's length
	// nor its entries.
	const Shared<CharacterItem> *const entries = list.Items().data();
	// A negative start becomes 0, and one past the end scans nothing.
	for (int i = std::clamp(firstIndex, 0, count);; ++i)
	{
		i = InventoryScan::SkipOtherItems(entries, i, count, dataId);
		if (i == count)
			break;
		CharacterItem *entry = entries[i].get();
		if (IsEmptySlot(entry))
		{
			firstFreeSlot = std::min(firstFreeSlot, i);
			continue;
		}
		// The id is tested again because the skip also stops at entries whose definition is not
		// cached. An oversized stack is left alone: 12 items with a max stack of 10 would make the
		// space -2 and take items away.
		if (entry->dataId != dataId || entry->amount > maxStack)
			continue;
		hasFoundStack = true;
		const int taken = std::min(maxStack - entry->amount, remaining);
		if (taken == 0)
			continue;
		entry->amount = static_cast<std::int16_t>(entry->amount + taken);
		remaining -= taken;
		changed.push_back(i);
		if (remaining == 0)
			break;
	}
	// Notify after the scan, because listeners may modify the list.
	for (const int i : changed)
		list.Set(i, Shared<CharacterItem>(list[i]));
	return {remaining, hasFoundStack, firstFreeSlot};
}

// `isLimited`: the list must not grow while stacks before `minSlotIndex` still have space.
bool AddToList(ItemList &list, const Shared<CharacterItem> &addingItem, int minSlotIndex, bool isLimited)
{
	if (IsEmptySlot(addingItem))
		return false;
	const int maxStack = MaxStackOf(*addingItem->GetItem());
	StackFactory stacks(*addingItem);
	auto [remaining, hasFoundStack, firstFreeSlot] = TopUpStacks(list, *addingItem, addingItem->amount, minSlotIndex);
	// Runs only if the scan met no stack of this item; otherwise the rest goes straight to the
	// loop below, which searches for free slots from the start of the list. The length is read on
	// every round because listeners may change it.
	if (!hasFoundStack)
		for (int i = firstFreeSlot; remaining > 0 && i < list.Count(); ++i)
		{
			if (NotEmptySlot(list[i]))
				continue;
			const int taken = std::min(maxStack, remaining);
			list.Set(i, stacks.Make(taken));
			remaining -= taken;
		}
	// Each round places one stack, so 25 items with a max stack of 10 become stacks of 10, 10 and
	// 5.
	while (remaining > 0)
	{
		// Before a limited list grows, the stacks skipped by `minSlotIndex` get one chance. With 8
		// items to add and 7 of 10 in a skipped slot, that stack takes 3 and the other 5 are
		// appended. Clearing the flag makes this happen once and lets the loop end.
		if (isLimited && IndexOfEmptyItemSlot(list) < 0)
		{
			isLimited = false;
			remaining = TopUpStacks(list, *addingItem, remaining, 0).remaining;
			continue;
		}
		const int taken = std::min(maxStack, remaining);
		AddOrSetItems(list, stacks.Make(taken));
		remaining -= taken;
	}
	return true;
}

}

bool IncreaseItems(ItemList &list, const Shared<CharacterItem> &addingItem, int minSlotIndex)
{
	return AddToList(list, addingItem, minSlotIndex, false);
}

bool IncreaseItems(ICharacterData &data, const Shared<CharacterItem> &addingItem, int minSlotIndex)
{
	if (!AddToList(data.NonEquipItems(), addingItem, minSlotIndex, IsLimitInventorySlot()))
		return false;
	FillEmptySlots(data, false);
	return true;
}

void IncreaseItems(ICharacterData &data, const std::vector<ItemAmount> &increasingItems, int minSlotIndex)
{
	// All items are added before the single FillEmptySlots call, so a limited list is padded or
	// trimmed only once.
	for (const ItemAmount &adding : increasingItems)
		if (adding.item)
			AddToList(data.NonEquipItems(), CharacterItem::Create(*adding.item, 1, adding.amount), minSlotIndex,
					  IsLimitInventorySlot());
	FillEmptySlots(data, false);
}

bool DecreaseItems(ItemList &list, std::int32_t dataId, int amount, bool isLimitInventorySlot,
				   DecreasedItems *decreaseItems)
{
	const auto withdrawals =
		FindStacks(list, amount, [dataId](const CharacterItem &item) { return item.dataId == dataId; });
	return TakeFromStacks(list, withdrawals, isLimitInventorySlot, decreaseItems);
}

bool DecreaseItems(ICharacterData &data, std::int32_t dataId, int amount, bool isLimitInventorySlot,
				   DecreasedItems *decreaseItems)
{
	// Leaves FillEmptySlots to the caller, which lets TakeItems call it once after several
	// removals.
	return DecreaseItems(data.NonEquipItems(), dataId, amount, isLimitInventorySlot, decreaseItems);
}

bool DecreaseItemsByIndex(ItemList &list, int index, int amount, bool isLimitInventorySlot)
{
	// A stack that is smaller than the amount is refused, not partly used.
	if (amount < 1 || index < 0 || index >= list.Count() || IsEmptySlot(list[index]) || list[index]->amount < amount)
		return false;
	if (list[index]->amount > amount)
	{
		// The record is changed in place, then set into its own slot again so that the list's
		// listeners are notified.
		const Shared<CharacterItem> item = list[index];
		item->amount = static_cast<std::int16_t>(item->amount - amount);
		list.Set(index, item);
	}
	else if (isLimitInventorySlot)
		list.Set(index, CharacterItem::Empty());
	else
		list.RemoveAt(index);
	return true;
}

bool DecreaseItemsByIndex(ICharacterData &data, int index, int amount)
{
	if (!DecreaseItemsByIndex(data.NonEquipItems(), index, amount, IsLimitInventorySlot()))
		return false;
	FillEmptySlots(data, false);
	return true;
}

bool DecreaseAmmos(ICharacterData &data, const AmmoType *ammoType, int amount, DecreasedItems *decreaseItems)
{
	const auto withdrawals = FindStacks(data.NonEquipItems(), amount,
										[ammoType](const CharacterItem &item) { return IsAmmoOf(item, ammoType); });
	// Pad once at the end: padding in between could shift the indices of the remaining withdrawals.
	if (!TakeFromStacks(data.NonEquipItems(), withdrawals, IsLimitInventorySlot(), decreaseItems))
		return false;
	FillEmptySlots(data, false);
	return true;
}

int CountNonEquipItems(ICharacterData &data, std::int32_t dataId)
{
	int count = 0;
	for (const auto &item : data.NonEquipItems())
		if (item && item->dataId == dataId && !IsEmptySlot(item))
			count += item->amount;
	return count;
}

int CountAmmos(ICharacterData &data, const AmmoType *ammoType)
{
	int count = 0;
	// Without this check, a null type would match ammo that has no type.
	if (ammoType)
		for (const auto &item : data.NonEquipItems())
			if (item && IsAmmoOf(*item, ammoType))
				count += item->amount;
	return count;
}

bool HasItems(ICharacterData &data, const std::vector<ItemAmount> &items)
{
	// Entries are combined first because each total is compared with the whole inventory. Two
	// entries of 3 need 6, so 5 items fail even though they cover either entry alone.
	ItemAmounts totals;
	GameDataHelpers::CombineItems(totals, items);
	return std::ranges::all_of(totals, [&](const ItemAmounts::Entry &needed)
							   { return CountNonEquipItems(data, needed.first->DataId()) >= needed.second; });
}

void TakeItems(ICharacterData &data, const std::vector<ItemAmount> &items)
{
	// Results are ignored: an entry that is short takes nothing while the others are still paid.
	// This is why HasItems must come first.
	for (const ItemAmount &needed : items)
		if (needed.item)
			DecreaseItems(data, needed.item->DataId(), needed.amount, IsLimitInventorySlot());
	FillEmptySlots(data, false);
}

int AddOrSetItems(ItemList &list, Shared<CharacterItem> item)
{
	int index = IndexOfEmptyItemSlot(list);
	if (index >= 0)
		list.Set(index, std::move(item));
	else
	{
		index = list.Count();
		list.Add(std::move(item));
	}
	return index;
}

int AddOrSetNonEquipItems(ICharacterData &data, Shared<CharacterItem> item)
{
	// Neither pads nor trims the list afterwards, unlike the character overloads of IncreaseItems.
	return AddOrSetItems(data.NonEquipItems(), std::move(item));
}

int IndexOfEmptyItemSlot(const ItemList &list)
{
	for (int i = 0; i < list.Count(); ++i)
		if (IsEmptySlot(list[i]))
			return i;
	return -1;
}

int IndexOfEmptyNonEquipItemSlot(ICharacterData &data)
{
	return IndexOfEmptyItemSlot(data.NonEquipItems());
}

int IndexOfNonEquipItem(ICharacterData &data, std::string_view id)
{
	// An empty id matches nothing, so it cannot find a record that has no id.
	return id.empty() ? -1 : IndexOf(data.NonEquipItems(), [id](const CharacterItem &item) { return item.id == id; });
}

int IndexOfNonEquipItem(ICharacterData &data, std::int32_t dataId)
{
	return IndexOf(data.NonEquipItems(), [dataId](const CharacterItem &item) { return item.dataId == dataId; });
}

int IndexOfAmmoItem(ICharacterData &data, const AmmoType *ammoType)
{
	return ammoType ? IndexOf(data.NonEquipItems(), [=](const CharacterItem &item) { return IsAmmoOf(item, ammoType); })
					: -1;
}

}
