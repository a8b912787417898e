/*
 * Tests what a skill permits and what it does: the conditions for levelling it up and using it,
 * the damage it adds up, and the buffs, summons and attacks it applies. The fixture loads a small
 * set of rules and makes a level 5 Mage with 1 skill point and 100 MP. A test then changes the
 * player step by step and compares the reported GameMessage, or what the test characters recorded.
 * Where several conditions fail at once, the expected message also settles which check comes
 * first.
 */
#include "core/skills/Skill.h"

#include <gtest/gtest.h>

#include "character/records/CharacterBuff.h"
#include "character/records/CharacterSkill.h"
#include "character/records/CharacterSkillUsage.h"
#include "core/items/WeaponItem.h"
#include "core/items/WeaponType.h"
#include "core/maps/MapInfo.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "core/skills/SimpleResurrectionSkill.h"
#include "tests/support/TestGame.h"

using namespace Talvaro;

class SkillTest : public testing::Test
{
protected:
	SkillTest() : player(game.TestPeer::Make<TestPlayer>())
	{
		player.SetDataId(BaseGameData::MakeDataId("Mage"));
		player.SetLevel(5);
		player.SetSkillPoint(1);
		player.SetCurrentMp(100);
	}
	// Adds the skill directly, without checking its requirements or spending a skill point.
	void Learn(const char *name, short level) { player.Skills().Add(CharacterSkill::Create(Get(name), level)); }
	Skill &Get(const char *name) { return game.Data<Skill>(name); }

	// The null entries in the weapon and building lists have to be tolerated. Brew's list holds
	// nothing but null and still demands a building.
	TestGame game{{
		{"Wit.json", R"({"class": "Attribute"})"},
		{"Clubs.json", R"({"class": "WeaponType"})"},
		{"Club.json",
		 R"({"class": "WeaponItem", "weaponType": "Clubs", "damageAmount": {"amount": {"baseAmount": {"min": 10, "max": 20}}}})"},
		{"Fire.json", R"({"class": "DamageElement"})"},
		{"Spark.json", R"({"class": "Skill", "maxLevel": 3})"},
		{"Bolt.json",
		 R"({"class": "Skill", "maxLevel": 3, "consumeMp": 10, "availableWeapons": ["Clubs", null],
			"skillAttackType": "Normal",
			"damageAmount": {"damageElement": "Fire", "amount": {"baseAmount": {"min": 1, "max": 2}}},
			"weaponDamageInflictions": [{"damageElement": "Fire", "rate": 0.5}],
			"requirement": {"characterLevel": {"baseAmount": 5, "amountIncreaseEachLevel": 2},
				"attributeAmounts": [{"attribute": "Wit", "amount": 4}], "skillLevels": [{"skill": "Spark", "level": 2}]}})"},
		{"Cheer.json", R"({"class": "Skill", "skillBuffType": "BuffToNearbyAllies", "buffDistance": 5})"},
		{"Stance.json", R"({"class": "Skill", "skillBuffType": "Toggle"})"},
		{"Bless.json", R"({"class": "Skill", "skillBuffType": "BuffToTarget", "buffDistance": 5})"},
		{"Call.json", R"({"class": "Skill", "summon": {"amountEachTime": 2, "maxStack": 3}})"},
		{"Tough.json", R"({"class": "Skill", "skillType": "Passive", "buff": {"duration": 1}})"},
		{"Brew.json", R"({"class": "Skill", "skillType": "CraftItem", "availableBuildings": [null]})"},
		{"Other.json", R"({"class": "Skill"})"},
		{"Mage.json", R"({"class": "PlayerCharacter", "attributes": [{"attribute": "Wit", "amount": 4}],
			"stats": {"baseStats": {"hp": 251}},
			"skills": ["Bolt", "Spark", "Cheer", "Stance", "Bless", "Call", "Tough"]})"},
	}};
	// Refers to an object inside game, which must therefore be declared, and so initialised,
	// before it.
	TestPlayer &player;
};

TEST_F(SkillTest, CanLevelUpReportsTheReason)
{
	// RefineSuccess merely stands for true here. It isn't among the reasons expected below, so one
	// comparison covers both the outcome and the message.
	const auto result = [&](const char *name, short level)
	{
		GameMessage message;
		return Get(name).CanLevelUp(&player, level, message) ? GameMessage::RefineSuccess : message;
	};
	EXPECT_EQ(result("Other", 0), GameMessage::None); // not a skill of the class
	EXPECT_EQ(result("Bolt", 0), GameMessage::NotEnoughSkillLevels);
	Learn("Spark", 2);
	EXPECT_EQ(result("Bolt", 0), GameMessage::RefineSuccess);
	EXPECT_EQ(result("Bolt", 1), GameMessage::NotEnoughLevel); // needs level 7
	player.SetLevel(7);
	EXPECT_EQ(result("Bolt", 1), GameMessage::RefineSuccess);
	// The required level starts at 5 and grows by 2 per skill level, so the step from 2 needs 9
	// and 11 is enough. At 3 the skill's maxLevel ends it.
	player.SetLevel(11);
	EXPECT_EQ(result("Bolt", 2), GameMessage::RefineSuccess) << "the level that the class gives doesn't count";
	EXPECT_EQ(result("Bolt", 3), GameMessage::SkillReachedMaxLevel);
	player.SetSkillPoint(0);
	EXPECT_EQ(result("Bolt", 0), GameMessage::NotEnoughSkillPoint);
	// Without a valid data id the player has no class that could offer the skill. This is noticed
	// before the lack of skill points, which still holds.
	player.SetDataId(0);
	EXPECT_EQ(result("Bolt", 0), GameMessage::None);
}

TEST_F(SkillTest, CanUseReportsTheReason)
{
	const auto result = [&](const char *name, short level = 1, bool isItem = false)
	{
		GameMessage message;
		return Get(name).CanUse(&player, level, false, message, isItem) ? GameMessage::RefineSuccess : message;
	};
	// Bolt isn't learned yet either, so the level of zero is reported first.
	EXPECT_EQ(result("Bolt", 0), GameMessage::SkillLevelIsZero);
	EXPECT_EQ(result("Other"), GameMessage::SkillIsNotLearned);
	// A skill used through an item needn't be learned.
	EXPECT_EQ(result("Other", 1, true), GameMessage::RefineSuccess);
	for (const char *name : {"Bolt", "Bless"})
		Learn(name, 1);
	EXPECT_EQ(result("Bolt"), GameMessage::CannotUseSkillByCurrentWeapon);
	player.GetEquipWeapons()->rightHand = CharacterItem::Create(game.Data<WeaponItem>("Club"), 1, 1);
	EXPECT_EQ(result("Bolt"), GameMessage::RefineSuccess);
	// From here on the obstacles pile up: ammo stays missing while the cooldown is added, and both
	// remain when MP falls to 9, below the 10 that Bolt consumes. The newest one has to be
	// reported each time, so MP is checked before the cooldown and the cooldown before ammo.
	player.hasAmmo = false;
	EXPECT_EQ(result("Bolt"), GameMessage::NoAmmo);
	const auto usage = CharacterSkillUsage::Create(SkillUsageType::Skill, Get("Bolt").DataId());
	usage->coolDownRemainsDuration = 1.0f;
	player.SkillUsages().Add(usage);
	EXPECT_EQ(result("Bolt"), GameMessage::SkillIsCoolingDown);
	player.SetCurrentMp(9);
	EXPECT_EQ(result("Bolt"), GameMessage::NotEnoughMp);

	// Bless has no MP cost and no cooldown of its own, so what blocks Bolt doesn't affect it.
	EXPECT_EQ(result("Bless"), GameMessage::NoSkillTarget);
	TestPlayer &friendly = game.TestPeer::Make<TestPlayer>();
	player.target = &friendly.Self();
	EXPECT_EQ(result("Bless"), GameMessage::RefineSuccess);
	// The distance of 6 exceeds the buffDistance of 5.
	friendly.SetPosition({6, 0, 0});
	EXPECT_EQ(result("Bless"), GameMessage::CharacterIsTooFar);

	// Wading substitutes for the building, if the character reports its submersion.
	EXPECT_EQ(result("Brew", 1, true), GameMessage::NoAvailableBuilding);
	player.submersion = {.current = 0.5f, .underWater = 0.8f};
	EXPECT_EQ(result("Brew", 1, true), GameMessage::InvalidItemData); // the recipe has no result
	// The record is still the one in the player's list, so its remaining second now blocks Brew
	// instead of Bolt.
	usage->dataId = Get("Brew").DataId();
	EXPECT_EQ(result("Brew", 1, true), GameMessage::SkillIsCoolingDown);
	// At 0.9 the character is past the underWater mark of 0.8 and no longer wading. The lack of a
	// building is reported again, ahead of the cooldown that still runs.
	player.submersion->current = 0.9f;
	EXPECT_EQ(result("Brew", 1, true), GameMessage::NoAvailableBuilding);
}

TEST_F(SkillTest, SumsAttackDamage)
{
	player.GetEquipWeapons()->rightHand = CharacterItem::Create(game.Data<WeaponItem>("Club"), 1, 1);
	// The club's 10 to 20 count as fire at a rate of 0.5, which gives 5 to 10; Bolt's own 1 to 2
	// raise that to 6 to 12. As all of it is fire, there is a single entry.
	const DamageAmounts damages = Get("Bolt").GetAttackDamages(player, 1, false);
	EXPECT_EQ(damages.Count(), 1u);
	EXPECT_EQ(damages.Get(&game.Data<DamageElement>("Fire")), (MinMaxFloat{6, 12}));
	// Cheer is no attack, so even with a weapon in hand it deals no damage.
	EXPECT_TRUE(Get("Cheer").GetAttackDamages(player, 1, false).IsEmpty());
	EXPECT_TRUE(Get("Tough").IsBuff());
	EXPECT_EQ(Get("Tough").GetBuff().duration.baseAmount, 1);
	// A skill without a buff still returns one, with a duration of zero, so callers needn't check
	// first.
	EXPECT_EQ(Get("Bolt").GetBuff().duration.baseAmount, 0);
}

TEST_F(SkillTest, AppliesEffectsToTheRightTargets)
{
	const auto apply = [&](const char *name) { Get(name).ApplySkill(player, 2, false, nullptr, 0, {}, {}); };
	MapInfo &map = game.App().content.Create<MapInfo>("Map");
	map.pvpMode = PvpMode::Pvp;
	TestPlayer &friendly = game.TestPeer::Make<TestPlayer>(), &dead = game.TestPeer::Make<TestPlayer>();
	TestMonster &wolf = game.TestPeer::Make<TestMonster>();
	for (TestPlayer *each : {&player, &friendly, &dead})
	{
		each->map = &map;
		each->SetPartyId(7);
	}
	wolf.map = &map;
	dead.isDead = true;
	// The caster is among the nearby characters as well, but must receive the buff only once.
	player.nearbyCharacters = {&player, &friendly, &dead, &wolf};
	apply("Cheer");
	EXPECT_EQ(player.appliedBuffs.size(), 1u);
	EXPECT_EQ(friendly.appliedBuffs.size(), 1u);
	EXPECT_TRUE(dead.appliedBuffs.empty());
	EXPECT_TRUE(wolf.appliedBuffs.empty());

	apply("Stance");
	EXPECT_EQ(player.appliedBuffs.size(), 2u);
	// The active buff is put in by hand. The second use finds it and removes it instead of
	// applying another, so the number of applied buffs stays at 2.
	player.Buffs().Add(CharacterBuff::Create(BuffType::SkillBuff, Get("Stance").DataId(), 2));
	apply("Stance");
	EXPECT_EQ(player.appliedBuffs.size(), 2u);
	EXPECT_TRUE(player.Buffs().IsEmpty());

	apply("Call");
	EXPECT_EQ(player.Summons().Count(), 2);
	// Two more would make 4, but maxStack limits the summons to 3.
	apply("Call");
	EXPECT_EQ(player.Summons().Count(), 3);

	// Buffs are left to the server, so Cheer adds nothing now.
	player.isServer = false;
	apply("Cheer");
	EXPECT_EQ(player.appliedBuffs.size(), 2u);
	apply("Bolt"); // attacks run on clients too
	EXPECT_EQ(player.launchedDamages.size(), 1u);
}

TEST_F(SkillTest, ResurrectsADeadPlayer)
{
	auto &revive = game.App().content.Create<SimpleResurrectionSkill>("Revive");
	revive.buffDistance.baseAmount = 5;
	TestPlayer &fallen = game.TestPeer::Make<TestPlayer>();
	// The Mage has 251 HP, a tenth of which is 25.1. Rounding down or to the nearest number would
	// give 25, so the 26 expected below proves that it is rounded up.
	fallen.SetDataId(BaseGameData::MakeDataId("Mage"));
	player.target = &fallen.Self();
	GameMessage message;
	// The target is still alive, which is refused without a specific reason.
	EXPECT_FALSE(revive.CanUse(&player, 1, false, message, true));
	EXPECT_EQ(message, GameMessage::None);
	fallen.isDead = true;
	EXPECT_TRUE(revive.CanUse(&player, 1, false, message, true));
	revive.ApplySkill(player, 1, false, nullptr, 0, {}, {});
	EXPECT_FALSE(fallen.isDead);
	EXPECT_EQ(fallen.CurrentHp(), 26); // 10 %, rounded up
	EXPECT_EQ(fallen.appliedBuffs.size(), 1u);
}
