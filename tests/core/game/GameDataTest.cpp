#include <gtest/gtest.h>

#include "core/actors/Harvestable.h"
#include "core/actors/Quest.h"
#include "core/game/GameDataMigration.h"
#include "core/items/BaseItem.h"
#include "core/items/EquipmentSet.h"
#include "core/items/WeaponType.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/rules/GameDataHelpers.h"
#include "core/skills/Buff.h"
#include "core/util/GameplayUtils.h"
#include "tests/support/TestGame.h"

using namespace Talvaro;

namespace
{

const TestPeer::Files someData = {
	{"Strength.json", R"({"class": "Attribute", "statsIncreaseEachLevel": {"hp": 10}, "maxAmount": 10})"},
	{"Age.json", R"({"class": "Attribute"})"},
	{"Wit.json", R"({"class": "Attribute"})"},
	{"Fire.json", R"({"class": "DamageElement"})"},
	{"Knight.json", R"({"class": "PlayerCharacter", "attributes": [{"attribute": "Age", "amount": 20}]})"},
};

}

TEST(GameDataHelpers, SumsByElementAndAttribute)
{
	using namespace GameDataHelpers;
	TestGame game(someData);
	DamageElement *standard = game.Game().DefaultDamageElement();
	auto *fire = &game.Data<DamageElement>("Fire");
	auto *strength = &game.Data<Attribute>("Strength");
	auto *wit = &game.Data<Attribute>("Wit");

	DamageAmounts damages;
	CombineDamages(damages, DamagePair{nullptr, {5, 10}});
	CombineDamages(damages, DamagePair{fire, {1, 1}});
	CombineDamages(damages, DamagePair{standard, {5, 10}});
	EXPECT_EQ(damages.Count(), 2u);
	EXPECT_EQ(damages.Get(standard), (MinMaxFloat{10, 20}));
	EXPECT_EQ(GetSumDamages(damages), (MinMaxFloat{11, 21}));
	EXPECT_EQ(MakeDamage(DamageIncremental{fire, {{10, 20}, {2, 2}}}, 3, 0.5f, 4.0f), (DamagePair{fire, {11, 16}}));

	// Armor and resistance entries without an element use the default element; pairs without one are skipped.
	ElementAmounts armors;
	CombineArmors(armors, {ArmorAmount{nullptr, 5}}, 2.0f);
	CombineArmors(armors, ElementPair{nullptr, 7});
	EXPECT_EQ(armors.Get(standard), 10);

	AttributeAmounts attributes;
	CombineAttributes(attributes, {AttributeAmount{strength, 10}, {nullptr, 3}, {wit, 4}}, 1.0f);
	EXPECT_EQ(GetStatsFromAttributes(attributes).hp, 100);
	AttributeAmounts rates;
	CombineAttributes(rates, AttributePair{strength, 1.5f});
	MultiplyAttributes(attributes, rates);
	EXPECT_EQ(attributes,
			  [&]
			  {
				  AttributeAmounts wanted;
				  wanted[strength] = 15;
				  return wanted;
			  }());
	MultiplyAttributes(attributes, AttributeAmounts());
	EXPECT_TRUE(attributes.IsEmpty());
}

TEST(GameDataMigration, MigratesLegacyArmor)
{
	TestGame game;
	EquipmentSet &set = game.App().content.Create<EquipmentSet>("Set");
	set.effects.resize(2);
	set.effects[1].stats.armor = 12.5f;
	set.effects[1].armors = {{nullptr, 1}, {nullptr, 2}};
	EXPECT_TRUE(set.Validate());
	EXPECT_FALSE(set.Validate());
	EXPECT_EQ(set.effects[1].stats.armor, 0);
	ASSERT_EQ(set.effects[1].armors.size(), 3u);
	EXPECT_EQ(set.effects[1].armors[2].amount, 12.5f);

	Buff buff;
	buff.increaseStats.statsIncreaseEachLevel.armor = 2;
	EXPECT_TRUE(GameDataMigration::MigrateBuffArmor(buff));
	EXPECT_EQ(BuffExtension::GetIncreaseArmors(buff, 4).Get(game.Game().DefaultDamageElement()), 6);
}

TEST(Buff, ScalesWithLevel)
{
	TestGame game(someData);
	auto *strength = &game.Data<Attribute>("Strength");
	Buff buff;
	buff.duration = {5, -3};
	buff.recoveryHp = {10, 1.5f};
	buff.increaseStats.baseStats.hp = 5;
	buff.increaseStats.statsIncreaseEachLevel.hp = 2;
	buff.increaseAttributes = {{strength, {1, 1}}, {nullptr, {9, 9}}, {strength, {2, 0}}};
	buff.damageOverTimes = {{nullptr, {{1, 2}, {1, 1}}}};
	EXPECT_EQ(BuffExtension::GetDuration(buff, 3), -1);
	EXPECT_EQ(BuffExtension::GetRecoveryHp(buff, 4), 14);
	EXPECT_EQ(BuffExtension::GetIncreaseStats(buff, 3).hp, 9);
	EXPECT_EQ(BuffExtension::GetIncreaseAttributes(buff, 3).Get(strength), 5);
	EXPECT_EQ(BuffExtension::GetDamageOverTimes(buff, 2).Get(game.Game().DefaultDamageElement()), (MinMaxFloat{2, 3}));
}

TEST(Attribute, AgeCountsTowardsStatPoints)
{
	TestGame game(someData);
	Attribute &strength = game.Data<Attribute>("Strength");
	TestPlayer &player = game.TestPeer::Make<TestPlayer>();
	player.SetDataId(BaseGameData::MakeDataId("Knight"));
	const struct
	{
		int amount;
		short statPoint;
		bool checkStatPoint;
		GameMessage message;
	} cases[] = {
		{8, 85, true, GameMessage::None},
		{8, 80, true, GameMessage::NotEnoughStatPoint},
		{8, 80, false, GameMessage::None},
		{9, 85, true, GameMessage::AttributeReachedMaxAmount},
	};
	for (const auto &c : cases)
	{
		player.SetStatPoint(c.statPoint);
		GameMessage message = GameMessage::ServiceNotAvailable;
		EXPECT_EQ(strength.CanIncreaseAmount(&player, c.amount, message, c.checkStatPoint),
				  c.message == GameMessage::None);
		EXPECT_EQ(message, c.message);
	}
	// A character without the Age attribute has no points to spend.
	player.SetDataId(0);
	player.SetStatPoint(100);
	GameMessage message;
	EXPECT_FALSE(strength.CanIncreaseAmount(&player, 0, message));
	EXPECT_FALSE(strength.CanIncreaseAmount(nullptr, 0, message));
}

TEST(Attribute, StatPointsCountAsTheyAreWithoutAge)
{
	TestGame game({someData[0]});
	TestPlayer &player = game.TestPeer::Make<TestPlayer>();
	GameMessage message;
	for (const short points : {0, 1})
	{
		player.SetStatPoint(points);
		EXPECT_EQ(game.Data<Attribute>("Strength").CanIncreaseAmount(&player, 0, message), points > 0);
	}
}

TEST(Quest, CachesOnlyKillTaskMonsters)
{
	TestGame game({
		{"Rat.json", R"({"class": "MonsterCharacter"})"},
		{"Bat.json", R"({"class": "MonsterCharacter"})"},
		{"Cat.json", R"({"class": "MonsterCharacter"})"},
		{"Hunt.json", R"({"class": "Quest", "tasks": [
			{"monsterCharacterAmount": {"monster": "Rat", "amount": 2}},
			{"monsterCharacterAmount": {"monster": "Bat"}},
			{"taskType": "CollectItem", "monsterCharacterAmount": {"monster": "Cat", "amount": 1}}]})"},
	});
	EXPECT_EQ(game.Data<Quest>("Hunt").CacheKillMonsterIds(), std::set<int>{BaseGameData::MakeDataId("Rat")});
	EXPECT_TRUE(GameInstance::MonsterCharacters().Contains(BaseGameData::MakeDataId("Cat")));
}

TEST(Harvestable, YieldDependsOnWeaponType)
{
	TestGame game({
		{"Axes.json", R"({"class": "WeaponType"})"},
		{"Spoons.json", R"({"class": "WeaponType"})"},
		{"Wood.json", R"({"class": "JunkItem"})"},
		{"Tree.json", R"({"class": "Harvestable", "maxDropItems": 2, "harvestEffectivenesses": [
			{"weaponType": "Axes", "damageEffectiveness": 1},
			{"weaponType": "Spoons"},
			{"weaponType": "Axes", "damageEffectiveness": 2, "items": [
				{"item": "Wood", "amountPerDamage": 1},
				{"item": "Wood", "amountPerDamage": 0.5, "randomWeight": 1}]}],
			"randomItems": [{"item": "Wood", "amount": 3, "dropRate": 0.5}, {"amount": 1, "dropRate": 1},
				{"item": "Wood", "amount": 1, "dropRate": 1}]})"},
	});
	Harvestable &tree = game.Data<Harvestable>("Tree");
	auto *axes = &game.Data<WeaponType>("Axes");
	EXPECT_EQ(tree.CacheHarvestEffectivenesses().Count(), 1u);
	EXPECT_EQ(tree.CacheHarvestEffectivenesses().Get(axes)->damageEffectiveness, 2);
	EXPECT_EQ(tree.CacheHarvestItems().Get(axes).TakeOne().amountPerDamage, 0.5f);

	// Two rolls, each of which picks an entry and then tests its drop rate.
	game.App().random.QueueValues({0.0f, 0.5f, 0.0f, 0.51f});
	ASSERT_EQ(tree.GetRandomItems().size(), 1u);
}

TEST(GameplayUtils, Directions)
{
	const struct
	{
		Vector2 direction;
		DirectionType2D type;
	} cases[] = {
		{{1, 1}, DirectionType2D::Right}, {{-1, 1}, DirectionType2D::Left}, {{0.5f, 1}, DirectionType2D::Up},
		{{0, -1}, DirectionType2D::Down}, {{0, 0}, DirectionType2D::Down},
	};
	for (const auto &c : cases)
		EXPECT_EQ(GameplayUtils::GetDirectionTypeByVector2(c.direction), c.type) << c.direction.x << c.direction.y;
	EXPECT_EQ(GameplayUtils::ClampPosition({1, 0, 0}, {11, 0, 0}, 4), Vector3(5, 0, 0));
	EXPECT_EQ(GameplayUtils::ClampPosition({1, 0, 0}, {2, 0, 0}, 4), Vector3(2, 0, 0));
}
