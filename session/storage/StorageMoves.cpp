#include "session/storage/StorageMoves.h"

#include <algorithm>

#include "character/records/ICharacterData.h"
#include "core/game/GameInstance.h"
#include "core/util/GenericUtils.h"

namespace Talvaro
{

namespace
{

bool HasSlot(const ItemList &list, int index)
{
	return index >= 0 && index < list.Count();
}

std::int16_t AmountIn(const Shared<CharacterItem> &slot)
{
	return IsEmptySlot(slot) ? std::int16_t{0} : slot->amount;
}

bool HoldSameItem(const Shared<CharacterItem> &a, const Shared<CharacterItem> &b)
{
	return (IsEmptySlot(a) ? 0 : a->dataId) == (IsEmptySlot(b) ? 0 : b->dataId);
}

// `amount` items of a slot as a stack of their own.
Shared<CharacterItem> SplitOff(const Shared<CharacterItem> &slot, int amount)
{
	if (amount < 1)
		return CharacterItem::Empty();
	auto stack = slot->CloneWithNewId();
	stack->amount = static_cast<std::int16_t>(amount);
	return stack;
}

Shared<CharacterItem> WholeStack(const Shared<CharacterItem> &slot)
{
	return SplitOff(slot, AmountIn(slot));
}

InventoryChange SwapSlots(const ItemList &inventory, int nonEquipIndex, ItemList &items, int storageIndex)
{
	InventoryChange change{nonEquipIndex, AmountIn(inventory[nonEquipIndex]), WholeStack(items[storageIndex])};
	items.Set(storageIndex, WholeStack(inventory[nonEquipIndex]));
	return change;
}

bool IsViewOf(const Shared<CharacterItem> &shown, const Shared<CharacterItem> &slot)
{
	return IsEmptySlot(slot) ? IsEmptySlot(shown) : shown && *shown == *slot;
}

Shared<CharacterItem> MakeView(const Shared<CharacterItem> &slot)
{
	return IsEmptySlot(slot) ? CharacterItem::Empty() : slot->Clone();
}

}

void InventoryChange::ApplyTo(ICharacterData &character) const
{
	if (takenAmount == 0 && IsEmptySlot(received))
		return;
	ItemList &inventory = character.NonEquipItems();
	if (NotEmptySlot(received) && HasSlot(inventory, index) && AmountIn(inventory[index]) == takenAmount)
		inventory.Set(index, received->Clone());
	else
	{
		DecreaseItemsByIndex(character, index, takenAmount);
		IncreaseItems(character, received);
	}
	FillEmptySlots(character, false);
}

void StorageMoves::Normalize(ItemList &items, const Storage &limits)
{
	FillEmptySlots(items, limits.slotLimit > 0, limits.slotLimit);
	for (const Shared<CharacterItem> &item : items)
		if (NotEmptySlot(item) && item->id.empty())
			item->id = GenericUtils::GetUniqueId();
}

InventoryChange StorageMoves::MoveToStorage(ICharacterData &character, ItemList &items, const Storage &limits,
											int nonEquipIndex, int amount, int storageIndex)
{
	const ItemList &inventory = character.NonEquipItems();
	if (!HasSlot(inventory, nonEquipIndex))
		return {};
	const Shared<CharacterItem> &source = inventory[nonEquipIndex];
	if (HasSlot(items, storageIndex) && !HoldSameItem(source, items[storageIndex]))
		return SwapSlots(inventory, nonEquipIndex, items, storageIndex);

	const ItemLimits room{limits.weightLimit > 0, static_cast<float>(limits.weightLimit), GetTotalItemWeight(items),
						  limits.slotLimit > 0, limits.slotLimit};
	if (amount < 1 || amount > AmountIn(source) || IncreasingItemsWillOverwhelming(items, source->dataId, amount, room))
		return {};
	IncreaseItems(items, SplitOff(source, amount));
	return {nonEquipIndex, static_cast<std::int16_t>(amount), nullptr};
}

InventoryChange StorageMoves::MoveFromStorage(ICharacterData &character, ItemList &items, const Storage &limits,
											  int storageIndex, int amount, int nonEquipIndex)
{
	if (!HasSlot(items, storageIndex))
		return {};
	const ItemList &inventory = character.NonEquipItems();
	const Shared<CharacterItem> source = items[storageIndex];
	if (HasSlot(inventory, nonEquipIndex) && !HoldSameItem(source, inventory[nonEquipIndex]))
	{
		InventoryChange change = SwapSlots(inventory, nonEquipIndex, items, storageIndex);
		change.isWithdrawal = NotEmptySlot(source);
		return change;
	}

	if (amount < 1 || amount > AmountIn(source) || IncreasingItemsWillOverwhelming(character, source->dataId, amount))
		return {};
	InventoryChange change{.received = SplitOff(source, amount), .isWithdrawal = true};
	DecreaseItemsByIndex(items, storageIndex, amount, limits.slotLimit > 0);
	return change;
}

void StorageMoves::SwapOrMerge(ItemList &items, int fromIndex, int toIndex)
{
	if (!HasSlot(items, fromIndex) || !HasSlot(items, toIndex) || fromIndex == toIndex)
		return;
	const Shared<CharacterItem> from = items[fromIndex], to = items[toIndex];
	const int maxStack = NotEmptySlot(to) && HoldSameItem(from, to) ? to->GetMaxStack() : 0;
	if (AmountIn(from) < maxStack && AmountIn(to) < maxStack)
	{
		const int total = from->amount + to->amount;
		items.Set(toIndex, SplitOff(to, std::min(total, maxStack)));
		items.Set(fromIndex, SplitOff(from, total - maxStack));
	}
	else
	{
		items.Set(toIndex, WholeStack(from));
		items.Set(fromIndex, WholeStack(to));
	}
}

void StorageMoves::UpdateView(ItemList &view, const ItemList &items)
{
	for (int i = 0; i < items.Count(); ++i)
	{
		if (i == view.Count())
		{
			view.Add(MakeView(items[i]));
			continue;
		}
		// In a list that has shrunk, the slot may have moved up: one removal then realigns all that follow.
		const int last = i + std::max(view.Count() - items.Count(), 0);
		int match = i;
		while (match <= last && !IsViewOf(view[match], items[i]))
			++match;
		if (match > last)
			view.Set(i, MakeView(items[i]));
		else
			for (; match > i; --match)
				view.RemoveAt(i);
	}
	while (view.Count() > items.Count())
		view.RemoveLast();
}

}
