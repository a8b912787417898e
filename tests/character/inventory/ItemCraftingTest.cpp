/*
 * Tests what a smith does with items: refining, repairing, filling sockets, dismantling and
 * crafting. Each test sets up a Smithy, which is a small game, a session and a hero with 1000
 * gold, and calls the work on a bag index. It then checks the returned message together with gold,
 * materials and the item itself. Chance is removed by queueing the next random value before a
 * refinement, and prices, chances and recipes come from the data of SmallGame.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "character/inventory/Inventory.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemCraft.h"
#include "core/items/ItemRefine.h"
#include "core/items/ItemRefinement.h"
#include "tests/support/FakeEntities.h"
#include "tests/support/SmallGame.h"

namespace Talvaro
{

namespace
{

using testing::ElementsAre;

// The order of the members matters: the game is built first and destroyed last, since the hero's
// items are looked up in it.
struct Smithy
{
	explicit Smithy(InventorySystem mode = InventorySystem::Simple) : game(mode)
	{
		game.MakeHero(hero);
		hero.gold = 1000;
	}
	// Takes any work with this signature, so refining and repairing share one helper.
	GameMessage Do(void (*work)(IPlayerCharacterData &, int, GameMessage &), int index)
	{
		GameMessage message;
		work(hero, index, message);
		return message;
	}
	GameMessage Enhance(int index, const char *enhancer)
	{
		GameMessage message;
		EnhanceSocketNonEquipItem(hero, index, IdOf(enhancer), message);
		return message;
	}
	// Decides the next draw only. Queue it right before the refinement it is meant for.
	void Draw(float fraction) { game.peer->random.QueueValues({fraction}); }

	SmallGame game;
	FakeSession session;
	FakePlayer hero;
};

}

TEST(ItemCrafting, RefiningRaisesLowersOrDestroys)
{
	Smithy smithy;
	auto &bag = smithy.hero.nonEquipItems;
	const auto sword = Item("Sword");
	bag.Add(Item("Potion", 4));
	bag.Add(sword);
	// Before the bag, past its end, and a potion, which can't be refined.
	for (const int index : {-1, 2, 0})
		EXPECT_EQ(smithy.Do(RefineNonEquipItem, index), GameMessage::CannotRefine) << index;

	// Even the highest draw succeeds at level 1. The step costs 10 gold and 3 of the 4 potions.
	smithy.Draw(1.0f);
	EXPECT_EQ(smithy.Do(RefineNonEquipItem, 1), GameMessage::RefineSuccess);
	EXPECT_EQ(sword->level, 2);
	EXPECT_EQ(smithy.hero.gold, 990);
	EXPECT_EQ(CountNonEquipItems(smithy.hero, IdOf("Potion")), 1);
	// Just beyond the chance at level 2. This failure takes a level off, and level 1 again asks
	// for 3 potions where only 1 is left.
	smithy.Draw(0.51f);
	EXPECT_EQ(smithy.Do(RefineNonEquipItem, 1), GameMessage::RefineFail);
	EXPECT_EQ(sword->level, 1);
	EXPECT_EQ(smithy.Do(RefineNonEquipItem, 1), GameMessage::NotEnoughItems);

	sword->level = 4;
	EXPECT_EQ(smithy.Do(RefineNonEquipItem, 1), GameMessage::RefineItemReachedMaxLevel);
	sword->level = 0;
	EXPECT_EQ(smithy.Do(RefineNonEquipItem, 1), GameMessage::CannotRefine);
	// At level 3 a failure costs the item, so only the potion remains in the bag.
	sword->level = 3;
	smithy.Draw(1.0f);
	EXPECT_EQ(smithy.Do(RefineNonEquipItem, 1), GameMessage::RefineFail);
	EXPECT_EQ(bag.Count(), 1) << "destroyed";

	smithy.hero.GetEquipWeapons()->rightHand = Item("Sword", 1, 3);
	GameMessage message;
	smithy.Draw(1.0f);
	RefineRightHandItem(smithy.hero, message);
	// A destroyed weapon leaves the shared empty item in the hand, not null.
	EXPECT_EQ(smithy.hero.GetEquipWeapons()->rightHand, CharacterItem::Empty());
}

TEST(ItemCrafting, RepairPriceDependsOnDurability)
{
	// The first bracket costs 500, the second 200. A durability above all brackets is charged like
	// the last one, and a failed repair changes neither gold nor durability.
	const struct
	{
		const char *what;
		float durability;
		int gold;
		GameMessage message;
		int goldLeft;
	} cases[] = {
		{"first bracket", 20, 600, GameMessage::RepairSuccess, 100},
		{"second bracket", 40, 600, GameMessage::RepairSuccess, 400},
		{"too poor", 40, 150, GameMessage::NotEnoughGold, 150},
		{"no bracket fits: the last", 80, 600, GameMessage::RepairSuccess, 400},
		{"no bracket fits, too poor", 80, 150, GameMessage::NotEnoughGold, 150},
		{"without wear", 100, 600, GameMessage::CannotRepair, 600},
	};
	Smithy smithy;
	const auto sword = Item("Sword");
	smithy.hero.nonEquipItems.Add(sword);
	smithy.hero.nonEquipItems.Add(Item("Helmet")); // has no durability
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		sword->durability = c.durability;
		smithy.hero.gold = c.gold;
		EXPECT_EQ(smithy.Do(RepairNonEquipItem, 0), c.message);
		EXPECT_EQ(smithy.hero.gold, c.goldLeft);
		// Repairing restores full durability, not just a part.
		EXPECT_EQ(sword->durability, c.message == GameMessage::RepairSuccess ? 100.0f : c.durability);
	}
	EXPECT_EQ(smithy.Do(RepairNonEquipItem, 1), GameMessage::CannotRepair);
	EXPECT_EQ(smithy.Do(RepairNonEquipItem, 7), GameMessage::CannotRepair);
}

TEST(ItemCrafting, EnhancedItemsKeepTheirSlot)
{
	for (const auto mode : {InventorySystem::Simple, InventorySystem::LimitSlots})
	{
		Smithy smithy(mode);
		auto &bag = smithy.hero.nonEquipItems;
		const auto sword = Item("Sword"), other = Item("Sword");
		// Using up this ruby may shift the sword while it is being worked on. A smith who kept the
		// old index would then change the other sword.
		bag.Add(Item("Ruby")); // consumed from a slot before the sword
		bag.Add(sword);
		bag.Add(other);
		EXPECT_EQ(smithy.Enhance(1, "Potion"), GameMessage::CannotEnhanceSocket);
		EXPECT_EQ(smithy.Enhance(9, "Ruby"), GameMessage::CannotEnhanceSocket);
		EXPECT_EQ(smithy.Enhance(1, "Ruby"), GameMessage::None);
		EXPECT_THAT(sword->sockets, ElementsAre(IdOf("Ruby")));
		// Without a slot limit the ruby's slot disappears and the sword moves from 1 to 0. With
		// one the slot stays empty and the sword keeps its place.
		const int first = mode == InventorySystem::Simple ? 0 : 1;
		EXPECT_EQ(bag[first], sword);
		EXPECT_EQ(bag[first + 1], other);
		EXPECT_EQ(smithy.Enhance(first, "Ruby"), GameMessage::NotEnoughSocketEnchaner);
		// Two filled sockets are all the sword has. That is reported before the lack of a ruby.
		sword->sockets.resize(2);
		EXPECT_EQ(smithy.Enhance(first, "Ruby"), GameMessage::CannotEnhanceSocket);
	}
}

TEST(ItemCrafting, DismantlingReturnsMaterials)
{
	Smithy smithy;
	const auto swords = Item("Sword", 3);
	// The unknown id 99 gives nothing back. The ruby is returned once for the stack, while the 2
	// potions per sword count for all three.
	swords->sockets = {IdOf("Ruby"), 99};
	const auto list = [](const CharacterItem *item)
	{
		std::vector<std::string> result;
		for (const ItemAmount &part : GetDismantleReturnItems(item))
			result.push_back(part.item->Name() + " " + std::to_string(part.amount));
		return result;
	};
	EXPECT_THAT(list(swords.get()), ElementsAre("Potion 6", "Ruby 1"));
	// 40000 potions don't fit a 16-bit amount, so they are split: 32767 + 7233.
	EXPECT_THAT(list(Item("Sword", 20000).get()), ElementsAre("Potion 32767", "Potion 7233"));
	EXPECT_THAT(list(nullptr), ElementsAre());
}

TEST(ItemCrafting, CraftingConsumesIngredients)
{
	Smithy smithy;
	FakePlayer &hero = smithy.hero;
	hero.currentFood = hero.currentWater = 10;
	BaseItem *sword = GameInstance::Items().Find(IdOf("Sword")), *arrow = GameInstance::Items().Find(IdOf("Arrow"));
	BaseItem *potion = GameInstance::Items().Find(IdOf("Potion"));
	ItemCraft recipe;
	GameMessage message;
	EXPECT_FALSE(recipe.CanCraft(hero, message));
	EXPECT_EQ(message, GameMessage::InvalidItemData);
	recipe.craftingItem = sword;
	recipe.requireGold = 2000;
	recipe.rewardXp = 30;
	EXPECT_FALSE(recipe.CanCraft(hero, message));
	EXPECT_EQ(message, GameMessage::NotEnoughGold);
	recipe.requireGold = 400;
	// The same item twice asks for the sum of 5. With 4 potions each line alone would be met, but
	// not both.
	recipe.craftRequirements = {{potion, 2}, {potion, 3}}; // which the window adds up
	hero.nonEquipItems.Add(Item("Potion", 4));
	EXPECT_FALSE(recipe.CanCraft(hero, message));
	EXPECT_EQ(message, GameMessage::NotEnoughItems);
	hero.nonEquipItems.Add(Item("Potion", 2));
	EXPECT_TRUE(recipe.CanCraft(hero, message));
	recipe.CraftItem(hero);
	EXPECT_EQ(CountNonEquipItems(hero, IdOf("Potion")), 1);
	EXPECT_EQ(hero.gold, 600);
	EXPECT_EQ(hero.rewardedExp, 30);
	// Crafting takes 30 food, and the value may fall below zero.
	EXPECT_EQ(hero.currentFood, -20);

	recipe.craftingItem = arrow;
	// Goes through with 1 potion left of the 5 required, so this call doesn't depend on CanCraft.
	recipe.CraftItem(hero);
	EXPECT_EQ(CountNonEquipItems(hero, IdOf("Arrow")), 20);
	EXPECT_EQ(hero.gold, 600) << "arrows take nothing";
	EXPECT_EQ(hero.rewardedExp, 60);
	// One requirement without an item turns the batch of 20 into 5 and gives no experience.
	recipe.craftRequirements = {{}};
	recipe.CraftItem(hero);
	EXPECT_EQ(CountNonEquipItems(hero, IdOf("Arrow")), 25);
	EXPECT_EQ(hero.rewardedExp, 60);
	EXPECT_THAT(smithy.session.rewardNotifications, ElementsAre("Sword 1", "Arrow 20", "Arrow 5"));
}

TEST(ItemCrafting, NeedsRoomForTheWholeBatch)
{
	Smithy smithy(InventorySystem::LimitSlots);
	auto &bag = smithy.hero.nonEquipItems;
	ItemCraft recipe;
	recipe.craftingItem = GameInstance::Items().Find(IdOf("Arrow"));
	FillEmptySlots(smithy.hero, true);
	const int slots = bag.Count();
	// Other items fill the remaining slots, so arrows can only go into slot 0.
	for (int i = 1; i < slots; ++i)
		bag.Set(i, Item("Potion"));
	GameMessage message;
	// Leaves room for 19 arrows, one less than a batch.
	bag.Set(0, Item("Arrow", recipe.craftingItem->MaxStack() - 19));
	EXPECT_FALSE(recipe.CanCraft(smithy.hero, message));
	EXPECT_EQ(message, GameMessage::CannotCarryAnymore);
	// Now there is room for exactly 20, and the batch fills the slot without needing another.
	DecreaseItemsByIndex(smithy.hero, 0, 1);
	ASSERT_TRUE(recipe.CanCraft(smithy.hero, message));
	recipe.CraftItem(smithy.hero);
	EXPECT_EQ(bag.Count(), slots);
	EXPECT_TRUE(bag[0]->IsFull());
}
}
