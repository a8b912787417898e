#include <gtest/gtest.h>

#include "core/actors/MonsterCharacter.h"
#include "core/actors/PlayerCharacter.h"
#include "core/items/BaseItem.h"
#include "core/maps/BaseMapInfo.h"
#include "core/rules/DamageElement.h"
#include "core/skills/BaseSkill.h"
#include "tests/support/TestGame.h"

using namespace Talvaro;

TEST(PlayerCharacter, RemovesIncompatibleStartingEquipment)
{
	TestGame game({
		{"Blades.json", R"({"class": "WeaponType"})"},
		{"Sword.json", R"({"class": "WeaponItem", "weaponType": "Blades"})"},
		{"Knife.json", R"({"class": "WeaponItem", "weaponType": "Blades", "equipType": "OneHandCanDual"})"},
		{"Greatsword.json", R"({"class": "WeaponItem", "weaponType": "Blades", "equipType": "TwoHand"})"},
		{"Stick.json", R"({"class": "WeaponItem"})"},
		{"Shield.json", R"({"class": "ShieldItem"})"},
		{"Apple.json", R"({"class": "PotionItem"})"},
	});
	const struct
	{
		const char *right, *left;
		bool keepsRight, keepsLeft;
	} cases[] = {
		{"Sword", "Shield", true, true},  {"Greatsword", "Shield", true, false}, {"Knife", "Knife", true, true},
		{"Sword", "Knife", true, false},  {"Knife", "Sword", true, false},       {"", "Knife", true, true},
		{"Apple", "Apple", false, false}, {"Stick", "Shield", false, true},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(std::string(c.right) + " and " + c.left);
		PlayerCharacter &knight = game.App().content.Create<PlayerCharacter>("Knight");
		knight.rightHandEquipItem = game.App().content.Find<BaseItem>(c.right);
		knight.leftHandEquipItem = game.App().content.Find<BaseItem>(c.left);
		EXPECT_EQ(knight.Validate(), !c.keepsRight || !c.keepsLeft);
		if (*c.right)
			EXPECT_EQ(knight.rightHandEquipItem != nullptr, c.keepsRight);
		EXPECT_EQ(knight.leftHandEquipItem != nullptr, c.keepsLeft);
	}
}

TEST(PlayerCharacter, KeepsOneArmorPerEquipPosition)
{
	TestGame game({{"Cap.json", R"({"class": "ArmorItem", "equipPosition": "Head"})"},
				   {"Hat.json", R"({"class": "ArmorItem", "equipPosition": "Head"})"},
				   {"Knight.json", R"({"class": "PlayerCharacter", "armorItems": ["Cap", null, "Hat"]})"},
				   {"Town.json", R"({"class": "MapInfo", "scene": "Home"})"}});
	PlayerCharacter &knight = game.Data<PlayerCharacter>("Knight");
	EXPECT_EQ(knight.armorItems, (std::vector<BaseItem *>{&game.Data<BaseItem>("Cap"), nullptr, nullptr}));
	EXPECT_EQ(knight.StartMap(), &game.Data<BaseMapInfo>("Town"));
}

TEST(MonsterCharacter, HasTheStatedValuesAtItsDefaultLevel)
{
	TestGame game({{"Fire.json", R"({"class": "DamageElement"})"}, {"Troll.json", R"({"class": "MonsterCharacter",
		"defaultLevel": 10, "stats": {"baseStats": {"hp": 500}, "statsIncreaseEachLevel": {"hp": 20}},
		"resistances": [{"damageElement": "Fire", "amount": {"baseAmount": 0.25, "amountIncreaseEachLevel": 0.01}}],
		"damageAmount": {"amount": {"baseAmount": {"min": 20, "max": 30}, "amountIncreaseEachLevel": {"min": 1, "max": 2}}}})"}});
	MonsterCharacter &troll = game.Data<MonsterCharacter>("Troll");
	EXPECT_EQ(troll.Stats().baseStats.hp, 320);
	EXPECT_EQ(troll.GetCharacterStats(10).hp, 500);
	EXPECT_EQ(troll.GetCharacterStats(11).hp, 520);
	EXPECT_EQ(troll.GetDamageAmount().amount.GetAmount(10), (MinMaxFloat{20, 30}));
	EXPECT_FLOAT_EQ(troll.GetCharacterResistances(10).Get(&game.Data<DamageElement>("Fire")), 0.25f);
}

TEST(MonsterCharacter, RollsRewardsAndSkills)
{
	TestGame game({{"Bone.json", R"({"class": "JunkItem"})"},
				   {"Bite.json", R"({"class": "Skill"})"},
				   {"Howl.json", R"({"class": "Skill"})"},
				   {"Shared.json",
					R"({"class": "ItemDropTable", "randomItems": [{"item": "Bone", "amount": 2, "dropRate": 1}]})"},
				   {"Wolf.json", R"({"class": "MonsterCharacter", "randomExpMin": 50, "randomExpMax": 10,
						"randomItems": [{"item": "Bone", "amount": 1, "dropRate": 1}], "itemDropTable": "Shared",
						"monsterSkills": [{"skill": "Howl", "level": 2, "useRate": 0.9, "useWhenHpRate": 0.3},
							{"skill": "Bite", "level": 5, "useRate": 0.6}]})"}});
	MonsterCharacter &wolf = game.Data<MonsterCharacter>("Wolf");
	EXPECT_EQ(wolf.RandomExp(), 10);
	game.App().random.QueueValues({0.9f, 0.5f, 0.9f, 0.5f});
	const std::vector<ItemDrop> drops = wolf.GetRandomItems();
	ASSERT_EQ(drops.size(), 2u);
	EXPECT_EQ(drops[0].amount, 2);

	TestMonster &entity = game.TestPeer::Make<TestMonster>();
	BaseSkill *skill = nullptr;
	std::int16_t level = 0;
	const auto roll = [&](float value)
	{
		game.App().random.QueueValues({value});
		return wolf.RandomSkill(entity, skill, level);
	};
	entity.SetCurrentHp(1);
	EXPECT_FALSE(roll(0.95f));
	EXPECT_EQ(level, 1);
	EXPECT_TRUE(roll(0.5f));
	EXPECT_TRUE(skill);
	entity.canUseSkill = false;
	EXPECT_FALSE(roll(0.0f));
}
