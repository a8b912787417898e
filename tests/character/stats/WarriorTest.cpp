#include <gtest/gtest.h>

#include "apps/all_classes/AllClasses.h"
#include "character/inventory/Inventory.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "character/stats/CharacterDataCache.h"
#include "character/stats/CharacterStatsText.h"
#include "core/actors/PlayerCharacter.h"
#include "core/items/ItemAs.h"
#include "core/items/ItemCraft.h"
#include "core/items/ItemRefinement.h"
#include "core/items/WeaponItem.h"
#include "core/rules/DefaultGameplayRule.h"
#include "engine/core/text/Log.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"
#include "tests/support/FakeEntities.h"
#include "tests/support/SmallGame.h"

namespace Talvaro
{

namespace
{

BaseItem &Definition(const char *name)
{
	return *GameInstance::Items().Find(IdOf(name));
}

GameMessage EquipError(ICharacterData &character, const char *item)
{
	GameMessage message;
	const bool canEquip = ItemExtension::CanEquip(ItemAs<IEquipmentItem>(&Definition(item)), &character, 1, message);
	EXPECT_EQ(canEquip, message == GameMessage::None);
	return message;
}

}

// An integration test with the shipped content: a warrior from creation to refined equipment.
TEST(Warrior, ProgressesWithTheShippedContent)
{
	for (const auto mode : {InventorySystem::Simple, InventorySystem::LimitSlots})
	{
		SCOPED_TRACE(mode == InventorySystem::Simple ? "simple" : "limited slots");
		RegisterAllClasses();
		TestPeer peer(TestPeer::GameContent());
		auto &game = peer.Make<GameInstance>("GameInstance");
		game.inventorySystem = mode;
		game.SetOnGameDataLoadedCallback([] {});
		peer.Frame();
		FakeSession session;
		FakePlayer warrior;
		const auto totals = [&]() -> const CharacterDataCache &
		{ return CharacterDataCacheManager::GetCaches(warrior); };

		SetNewPlayerCharacterData(warrior, "Bora", IdOf("Warrior"), 1);
		FillEmptySlots(warrior, true);
		EXPECT_TRUE(warrior.GetEquipWeapons()->GetRightHandWeaponItem());
		EXPECT_TRUE(warrior.GetEquipWeapons()->GetLeftHandShieldItem());
		EXPECT_EQ(warrior.currentHp, totals().MaxHp);
		EXPECT_GT(warrior.currentHp, 180);
		EXPECT_GT(CountNonEquipItems(warrior, IdOf("RedPotion")), 0);
		LogInfo("[Warrior] hp {}, mp {}, evasion {}, carries {} of {} in {} of {} slots", totals().MaxHp,
				totals().MaxMp, totals().Stats.evasion, totals().TotalItemWeight, totals().LimitItemWeight,
				totals().TotalItemSlot, totals().LimitItemSlot);

		// Equipment requirements depend on level, strength and class.
		auto *greatsword = dynamic_cast<WeaponItem *>(&Definition("Greatsword"));
		EXPECT_EQ(EquipError(warrior, "Helmet"), GameMessage::None);
		EXPECT_EQ(EquipError(warrior, "Greatsword"), GameMessage::NotEnoughLevel);
		const int oldMaxHp = totals().MaxHp;
		game.GameplayRule()->RewardExp(warrior, {300, 0}, 1.0f, RewardGivenType::Quest);
		EXPECT_EQ(warrior.level, 3);
		EXPECT_GT(totals().MaxHp, oldMaxHp);
		EXPECT_EQ(EquipError(warrior, "Greatsword"), GameMessage::None);
		greatsword->requirement.character = GameInstance::PlayerCharacters().Find(IdOf("Hunter"));
		EXPECT_EQ(EquipError(warrior, "Greatsword"), GameMessage::NotMatchCharacterClass);
		auto *rifle = dynamic_cast<WeaponItem *>(&Definition("Rifle"));
		rifle->requirement.attributeAmounts = {{GameInstance::Attributes().Find(IdOf("Strength")), 50.0f}};
		EXPECT_EQ(EquipError(warrior, "Rifle"), GameMessage::NotEnoughAttributeAmounts);

		// Refining.
		warrior.SetGold(1000);
		IncreaseItems(warrior, {{&Definition("IronBar"), 10}, {&Definition("Ruby"), 1}});
		GameMessage message;
		const Shared<CharacterItem> sword = warrior.GetEquipWeapons()->rightHand;
		RefineRightHandItem(warrior, message);
		EXPECT_EQ(message, GameMessage::RefineSuccess);
		EXPECT_EQ(sword->level, 2);
		EnhanceSocketRightHandItem(warrior, IdOf("Ruby"), message);
		EXPECT_EQ(message, GameMessage::None);
		sword->durability = 10.0f;
		RepairRightHandItem(warrior, message);
		EXPECT_EQ(message, GameMessage::RepairSuccess);
		EXPECT_EQ(GetDismantleReturnItems(sword.get()).size(), 2u) << "iron and the ruby";
		EXPECT_EQ(warrior.gold, 1000 - 20 - 30);
		ItemCraft recipe;
		recipe.craftingItem = &Definition("Dagger");
		recipe.craftRequirements = {{&Definition("IronBar"), 2}};
		EXPECT_TRUE(recipe.CanCraft(warrior, message)) << NameOf(message);
		recipe.CraftItem(warrior);
		EXPECT_EQ(CountNonEquipItems(warrior, IdOf("Dagger")), 1);
		EXPECT_EQ(CountNonEquipItems(warrior, IdOf("IronBar")), 10 - 1 - 2);

		// Fill the inventory to its weight or slot limit.
		const std::int32_t filling = IdOf(mode == InventorySystem::Simple ? "IronBar" : "Feather");
		int added = 0;
		for (; !IncreasingItemsWillOverwhelming(warrior, filling, 1) && added < 100000; ++added)
			ASSERT_TRUE(IncreaseItems(warrior, CharacterItem::Create(filling)));
		EXPECT_LT(added, 100000);
		if (mode == InventorySystem::Simple)
			EXPECT_GT(totals().TotalItemWeight, totals().LimitItemWeight);
		else
			EXPECT_EQ(totals().TotalItemSlot, totals().LimitItemSlot);

		// Serialization round trip.
		warrior.buffs.Add(CharacterBuff::Create(BuffType::PotionBuff, IdOf("HoneyDraught"), 1));
		NetWriter writer;
		warrior.Serialize(writer);
		PlayerCharacterData arrived;
		NetReader reader(writer.Bytes());
		arrived.Deserialize(reader);
		EXPECT_TRUE(reader.IsAtEnd() && !reader.HasFailed());
		NetWriter again;
		arrived.Serialize(again);
		EXPECT_EQ(again.Bytes(), writer.Bytes());
		EXPECT_EQ(CharacterDataCacheManager::GetCaches(arrived).Stats, totals().Stats);

		// Validation after an update has removed some of the game data.
		arrived.attributes.Add(CharacterAttribute::Create(IdOf("Luck"), 3));
		arrived.skills.RemoveAt(0);
		const int points = arrived.statPoint;
		ValidateCharacterData(arrived);
		EXPECT_EQ(arrived.statPoint, points + 3);
		EXPECT_EQ(arrived.skills.Count(), warrior.skills.Count());
	}
}

}
