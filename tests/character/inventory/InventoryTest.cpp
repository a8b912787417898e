/*
 * Tests the functions that add, take and count items in a list of stacks. The small tests write a
 * list as name and amount pairs, run one operation and compare the list as text, so order, stack
 * sizes and empty slots are all checked at once. The last test runs a long random mix of
 * operations on a character and compares the result with a plain count per item after each step.
 * All of them need a SmallGame alive first, because items are looked up by id in the loaded game,
 * where potions and arrows stack to 20.
 */
#include <map>
#include <random>
#include <set>

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "character/inventory/Inventory.h"
#include "character/records/CharacterHotkey.h"
#include "character/records/ItemHotkeys.h"
#include "character/stats/CharacterDataCache.h"
#include "core/items/AmmoType.h"
#include "core/items/BaseItem.h"
#include "core/rules/Amounts.h"
#include "tests/support/SmallGame.h"

namespace Talvaro
{

namespace
{

using Slots = std::vector<std::pair<std::string, int>>; // "" for an empty slot

// Builds the list slot by slot, without the stacking rules, so a test can also start from states
// that adding wouldn't produce, such as a stack of 30 potions.
Records<CharacterItem> ListOf(const Slots &slots)
{
	Records<CharacterItem> list;
	for (const auto &[name, amount] : slots)
		list.Add(name.empty() ? CharacterItem::Empty() : Item(name, amount));
	return list;
}

// Writes an empty slot as "-", which keeps it apart from a slot that was removed: "Sword 1, -" has
// two slots, "Sword 1" has one.
std::string ToText(const ItemList &list)
{
	std::string text;
	for (const auto &item : list)
		text += (text.empty() ? "" : ", ") +
				(IsEmptySlot(item) ? "-" : item->GetItem()->Name() + " " + std::to_string(item->amount));
	return text;
}

std::vector<std::string> IdsOf(const ItemList &list)
{
	std::vector<std::string> ids;
	for (const auto &item : list)
		ids.push_back(item->id);
	return ids;
}

}

TEST(Inventory, AddsToStacksThenToFreeSlotsThenAtTheEnd)
{
	SmallGame game;
	// In the first case 5 of the 10 potions fill the stack of 15 and the other 5 take the empty
	// slot. In the second the search starts at index 1, so slot 2 gets 20 arrows and the remaining
	// 10 go back to slot 0. With no empty slot left, a new stack is appended.
	const struct
	{
		const char *what;
		Slots before;
		std::pair<const char *, int> adding;
		int minSlotIndex;
		const char *after;
	} cases[] = {
		{"the rest goes to the first free slot",
		 {{"Potion", 15}, {"", 0}, {"Potion", 20}},
		 {"Potion", 10},
		 0,
		 "Potion 20, Potion 5, Potion 20"},
		{"from an index on, then anywhere",
		 {{"", 0}, {"Sword", 1}, {"", 0}},
		 {"Arrow", 30},
		 1,
		 "Arrow 10, Sword 1, Arrow 20"},
		{"a full stack counts as one found", {{"Potion", 20}, {"", 0}}, {"Potion", 1}, 0, "Potion 20, Potion 1"},
		{"an overfull stack stays", {{"Potion", 30}}, {"Potion", 1}, 0, "Potion 30, Potion 1"},
		{"nothing to add", {{"Potion", 1}}, {"Potion", 0}, 0, "Potion 1"},
		{"stacks of less than one hold one", {}, {"Stone", 3}, 0, "Stone 1, Stone 1, Stone 1"},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		auto list = ListOf(c.before);
		// Adding nothing reports false and leaves the list alone.
		EXPECT_EQ(IncreaseItems(list, Item(c.adding.first, c.adding.second), c.minSlotIndex), c.adding.second > 0);
		EXPECT_EQ(ToText(list), c.after);
	}
}

TEST(Inventory, NewStacksGetUniqueIds)
{
	SmallGame game;
	Records<CharacterItem> list;
	// 50 arrows make stacks of 20, 20 and 10. The first keeps the id of the added record; the
	// others need new ones, or two stacks would share an id.
	const auto arrows = Item("Arrow", 50);
	IncreaseItems(list, arrows);
	const auto ids = IdsOf(list);
	EXPECT_EQ(ids.size(), 3u);
	EXPECT_EQ(ids[0], arrows->id);
	EXPECT_EQ(std::set<std::string>(ids.begin(), ids.end()).size(), 3u);

	const auto nameless = Item("Sword");
	// An item that arrives without an id gets a generated one of 8 characters.
	nameless->id.clear();
	IncreaseItems(list, nameless);
	EXPECT_EQ(list[3]->id.size(), 8u);
}

TEST(Inventory, DetectsOverflow)
{
	SmallGame game;
	// No slots means no slot limit, which leaves the weight as the only check. The weight limit is
	// 100 throughout.
	const auto limits = [](int slots, float weight = 0.0f) {
		return ItemLimits{true, 100.0f, weight, slots > 0, static_cast<std::int16_t>(slots)};
	};
	// With 2 slots there is room for 1 + 20 = 21 potions, with 3 slots for 1 + 20 + 20 = 41. The
	// third slot counts although the list doesn't hold it yet.
	const auto one = ListOf({{"Potion", 19}, {"", 0}});
	EXPECT_TRUE(IncreasingItemsWillOverwhelming(one, IdOf("Potion"), 25, limits(2)));
	EXPECT_FALSE(IncreasingItemsWillOverwhelming(one, IdOf("Potion"), 21, limits(2)));
	EXPECT_FALSE(IncreasingItemsWillOverwhelming(one, IdOf("Potion"), 41, limits(3)));
	EXPECT_TRUE(IncreasingItemsWillOverwhelming(one, IdOf("Potion"), 1, limits(0, 101.0f))) << "too heavy already";
	EXPECT_FALSE(IncreasingItemsWillOverwhelming(one, IdOf("Potion"), 500, limits(0, 99.0f)));
	// An item the game doesn't know never overflows, not even when the character is already too
	// heavy.
	EXPECT_FALSE(IncreasingItemsWillOverwhelming(one, IdOf("Nothing"), 1, limits(1, 101.0f)));

	// Several items at once: each uses space that later ones need, and equal items share stacks.
	BaseItem *potion = GameInstance::Items().Find(IdOf("Potion")), *sword = GameInstance::Items().Find(IdOf("Sword"));
	const auto empty = ListOf({{"", 0}});
	EXPECT_TRUE(IncreasingItemsWillOverwhelming(empty, {{potion, 15}, {potion, 15}}, limits(1)));
	EXPECT_FALSE(IncreasingItemsWillOverwhelming(empty, {{potion, 15}, {potion, 5}}, limits(1)));
	// The one potion completes the stack of 19 and leaves the empty slot to the sword. With two
	// potions, the second takes that slot and the sword has no place.
	EXPECT_FALSE(IncreasingItemsWillOverwhelming(one, {{potion, 1}, {sword, 1}}, limits(2)));
	EXPECT_TRUE(IncreasingItemsWillOverwhelming(one, {{potion, 2}, {sword, 1}}, limits(2)));
	// The check has to work on a copy or a count, as the real list must not change.
	EXPECT_EQ(ToText(one), "Potion 19, -");
}

TEST(Inventory, TakesFromTheLastStacks)
{
	SmallGame game;
	auto list = ListOf({{"Arrow", 10}, {"Sword", 1}, {"Arrow", 5}});
	// It is all or nothing: 16 of 15 arrows takes none, and a negative amount is refused too.
	EXPECT_FALSE(DecreaseItems(list, IdOf("Arrow"), 16, true));
	EXPECT_FALSE(DecreaseItems(list, IdOf("Arrow"), -1, true));
	EXPECT_EQ(ToText(list), "Arrow 10, Sword 1, Arrow 5");

	DecreasedItems taken;
	// Copies of the pointers, taken before the call, because the emptied slot no longer leads to
	// its record.
	const auto last = list[2], first = list[0];
	// The last stack gives its 5 first, then the first stack gives 7 of its 10. With true the
	// emptied slot stays in the list, so the indexes of the others don't shift.
	EXPECT_TRUE(DecreaseItems(list, IdOf("Arrow"), 12, true, &taken));
	EXPECT_EQ(ToText(list), "Arrow 3, Sword 1, -");
	EXPECT_THAT(taken, testing::ElementsAre(testing::Pair(last, 5), testing::Pair(first, 7)));

	EXPECT_FALSE(DecreaseItemsByIndex(list, 2, 1, false)) << "an empty slot";
	EXPECT_FALSE(DecreaseItemsByIndex(list, 3, 1, false));
	// With false the emptied slot is removed and the sword moves to index 0. The slot that was
	// empty before stays.
	EXPECT_TRUE(DecreaseItemsByIndex(list, 0, 3, false));
	EXPECT_EQ(ToText(list), "Sword 1, -");
}

TEST(Inventory, PadsToTheSlotLimit)
{
	SmallGame game;
	auto list = ListOf({{"Sword", 1}, {"", 0}, {"Sword", 1}, {"", 0}, {"", 0}});
	// Empty slots go only as far as needed: the two at the end are dropped, the one between the
	// swords may stay.
	FillEmptySlots(list, true, 3);
	EXPECT_EQ(ToText(list), "Sword 1, -, Sword 1");
	FillEmptySlots(list, true, 1);
	EXPECT_EQ(ToText(list), "Sword 1, Sword 1") << "items stay";
	FillEmptySlots(list, true, 4);
	EXPECT_EQ(ToText(list), "Sword 1, Sword 1, -, -");
	// Without a limit there are no empty slots at all.
	FillEmptySlots(list, false, 4);
	EXPECT_EQ(ToText(list), "Sword 1, Sword 1");
}

// 100,000 random inventory operations in each slot mode, checked against a reference count.
TEST(Inventory, RandomOperationsConserveItems)
{
	for (const auto mode : {InventorySystem::Simple, InventorySystem::LimitSlots})
	{
		SCOPED_TRACE(mode == InventorySystem::Simple ? "simple" : "limited slots");
		SmallGame game(mode);
		PlayerCharacterData hero;
		game.MakeHero(hero);
		FillEmptySlots(hero, true);
		// The hotkey names the kind of item, not one stack, so it must find a potion as long as
		// any is left, whichever stacks come and go.
		hero.hotkeys.Add(std::make_shared<CharacterHotkey>(
			CharacterHotkey{"1", HotkeyType::Item, fmt::format("pet:{}:", IdOf("Potion"))}));
		const int slotLimit = CharacterDataCacheManager::GetCaches(hero).LimitItemSlot;
		const bool isLimited = mode == InventorySystem::LimitSlots;
		const std::vector<std::string> names = {"Potion", "Arrow", "Sword", "Stone"};
		const AmmoType *arrows = game.peer->content.Find<AmmoType>("Arrows");
		std::map<std::int32_t, int> wanted;
		// A fixed seed gives the same sequence in every run, so a failure can be repeated.
		std::mt19937 random(11);
		// From 1 to most, both included.
		const auto upTo = [&](int most) { return static_cast<int>(random() % static_cast<unsigned>(most)) + 1; };

		for (int run = 0; run < 100000; ++run)
		{
			const std::int32_t dataId = IdOf(names[random() % names.size()]);
			const int amount = upTo(45);
			switch (random() % 8)
			{
			case 0:
			case 1:
			case 2:
				// Without a slot limit the bag stops taking items beyond 40 stacks, which keeps
				// each step of the long run cheap.
				if (IncreasingItemsWillOverwhelming(hero, dataId, amount) ||
					(!isLimited && hero.nonEquipItems.Count() > 40))
					break;
				// The index to start from runs from -1 to 10, so a negative one is tried as well.
				ASSERT_TRUE(IncreaseItems(hero, CharacterItem::Create(dataId, 1, static_cast<std::int16_t>(amount)),
										  upTo(12) - 2));
				wanted[dataId] += amount;
				break;
			case 3:
			{
				const std::vector<ItemAmount> several = {
					{GameInstance::Items().Find(dataId), static_cast<std::int16_t>(amount)},
					{GameInstance::Items().Find(IdOf("Arrow")), 7}};
				if (IncreasingItemsWillOverwhelming(hero, several) || (!isLimited && hero.nonEquipItems.Count() > 40))
					break;
				IncreaseItems(hero, several);
				wanted[dataId] += amount;
				// A separate addition, since the random item may itself be the arrow; then both
				// amounts count for the same id.
				wanted[IdOf("Arrow")] += 7;
				break;
			}
			case 4:
			{
				const bool isEnough = wanted[dataId] >= amount;
				ASSERT_EQ(DecreaseItems(hero, dataId, amount, isLimited), isEnough);
				FillEmptySlots(hero, false);
				wanted[dataId] -= isEnough ? amount : 0;
				break;
			}
			case 5:
			{
				// From -1 to 48, which covers indexes before the list, empty slots and places past
				// its end.
				const int index = upTo(50) - 2;
				const bool isItem =
					index >= 0 && index < hero.nonEquipItems.Count() && !IsEmptySlot(hero.nonEquipItems[index]);
				// Holds the record beyond the call, as taking the whole stack removes it from the
				// bag and its dataId is still needed below.
				const Shared<CharacterItem> item = isItem ? hero.nonEquipItems[index] : nullptr;
				const int held = isItem ? item->amount : 0, taken = upTo(25);
				// A stack gives all of the amount or nothing. Where there is no item, held is 0
				// and taken at least 1, so false is expected.
				ASSERT_EQ(DecreaseItemsByIndex(hero, index, taken), held >= taken);
				if (held >= taken)
					wanted[item->dataId] -= taken;
				break;
			}
			case 6:
			{
				const bool isEnough = wanted[IdOf("Arrow")] >= amount;
				ASSERT_EQ(DecreaseAmmos(hero, arrows, amount), isEnough);
				wanted[IdOf("Arrow")] -= isEnough ? amount : 0;
				break;
			}
			case 7:
				FillEmptySlots(hero, random() % 2 == 0);
				break;
			}
			if (wanted[IdOf("Potion")] > 0)
			{
				ASSERT_EQ(LocateHotkeyItem(hero, hero.hotkeys[0]->relateId).item->dataId, IdOf("Potion"));
			}

			// Counted afresh after each step, so a failure shows at the operation that caused it.
			std::map<std::int32_t, int> found;
			std::set<std::string_view> ids;
			int stacks = 0;
			for (const auto &item : hero.nonEquipItems)
			{
				if (IsEmptySlot(item))
				{
					ASSERT_TRUE(isLimited);
					continue;
				}
				++stacks;
				found[item->dataId] += item->amount;
				ASSERT_TRUE(!item->id.empty() && ids.insert(item->id).second) << "an id twice";
				ASSERT_LE(item->amount, std::max<int>(item->GetMaxStack(), 1));
			}
			// Ids that were used up stay in wanted with 0, so this also notices items that should
			// be gone.
			for (const auto &[id, count] : wanted)
				ASSERT_EQ(found[id], count);
			// With a limit the bag is padded to exactly that many slots; without one, each slot
			// holds an item.
			if (isLimited)
				ASSERT_EQ(hero.nonEquipItems.Count(), slotLimit);
			else
				ASSERT_EQ(hero.nonEquipItems.Count(), stacks);
			// The cached number of used slots has to follow each change, so an operation that
			// forgets to invalidate the cache fails here.
			ASSERT_EQ(CharacterDataCacheManager::GetCaches(hero).TotalItemSlot, stacks);
		}
	}
}

}
