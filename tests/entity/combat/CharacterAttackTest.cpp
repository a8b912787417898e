#include <gtest/gtest.h>

#include "tests/entity/combat/ShootingRange.h"

namespace Talvaro
{

TEST(CharacterAttack, BlowsLandWithinOneFrameOfTheirTriggers)
{
	const struct
	{
		float attackSpeed;
		const char *rates;
		std::vector<double> hits;
		double end;
	} cases[] = {
		{0.01f, "0.25, 0.375", {2.5, 6.25}, 10.0}, // counts as 0.1
		{1.0f, "0.11, 0.11, 0.11, 0.11", {0.11, 0.22, 0.33, 0.44}, 1.0},
		{5.0f, "0.25, 0.375", {0.05, 0.125}, 0.2},
		{2.0f, "0.3, 0.8, 0.1", {0.15, 0.55}, 0.55}, // no trigger after the one that ends the period
		{1.0f, "", {0.0}, 1.0},                      // no timing
	};
	constexpr float frame = 1.0f / 30.0f;
	for (const auto &c : cases)
	{
		SCOPED_TRACE(testing::Message() << "speed " << c.attackSpeed << ", rates " << c.rates);
		ShootingRange world(
			{.files = {ShootingRange::ModelWithTriggers(c.rates)}, .link = {.delay = 0.15, .loss = 0.05}},
			c.attackSpeed);
		auto &hero = world.AddHero(world.Host());
		auto &dummy = world.AddMonster("DummyEntity", {0, 0, 1});
		world.Wield(hero, "Sword");
		world.Run(0.2f);
		const Clock &clock = world.Host().App().clock;
		const double start = clock.UnscaledTime();
		std::vector<double> hits;
		dummy.onReceivedDamage.Add(&dummy, [&](IGameEntity *, CombatAmountType, int)
								   { hits.push_back(clock.UnscaledTime() - start); });

		ASSERT_TRUE(hero.AttackComponent().RequestAttack(false));
		while (!hero.CanDoActions() && clock.UnscaledTime() - start < 20.0)
			world.Run(frame, frame);

		EXPECT_NEAR(clock.UnscaledTime() - start, c.end + frame / 2, frame / 2 + 0.002);
		ASSERT_EQ(hits.size(), c.hits.size());
		for (std::size_t i = 0; i < hits.size(); ++i)
			EXPECT_NEAR(hits[i], c.hits[i] + frame / 2, frame / 2 + 0.002);
	}
}

TEST(CharacterAttack, EachShotTakesOneRoundAndOnlyItsOwnBonus)
{
	const struct
	{
		const char *weapon, *ammo, *skill;
		int lost;
	} cases[] = {
		{"Bow", "Arrow", nullptr, 26},
		{"Bow", "Arrow", "Volley", 26},
		{"Shotgun", "Bullet", nullptr, 100}, // five pellets a shot
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.skill ? c.skill : c.weapon);
		ShootingRange world({.files = {ShootingRange::ModelWithTriggers("0.2, 0.1")}});
		auto &hero = world.AddHero(world.Host());
		auto &dummy = world.AddMonster("DummyEntity", {0, 0, 8});
		world.Wield(hero, c.weapon);
		world.Give(hero, c.ammo, 4);
		world.Teach(hero, "Volley");
		world.Run(0.2f);
		const auto shoot = [&]
		{
			return c.skill ? hero.SkillComponent().RequestUseSkill(IdOf(c.skill), false)
						   : hero.AttackComponent().RequestAttack(false);
		};

		hero.enteredSafeAreas = 1;
		EXPECT_TRUE(shoot());
		world.Run(1.2f);
		EXPECT_EQ(world.Lost(dummy), 0);
		EXPECT_EQ(CountNonEquipItems(hero, IdOf(c.ammo)), 2) << "a shot that hurts nobody takes them, too";

		hero.enteredSafeAreas = 0;
		EXPECT_TRUE(shoot());
		world.Run(1.2f);
		EXPECT_EQ(world.Lost(dummy), c.lost);
		EXPECT_EQ(CountNonEquipItems(hero, IdOf(c.ammo)), 0);

		for (int i = 0; i < 4; ++i)
		{
			EXPECT_FALSE(shoot());
			world.Run(0.2f);
		}
		EXPECT_EQ(world.TakeMessages(world.Host()), std::vector{GameMessage::NoAmmo});
	}
}

TEST(CharacterAttack, AnEmptyMagazineIsReportedOnceNothingCanBeLoaded)
{
	ShootingRange world;
	auto &hero = world.AddHero(world.Host());
	world.Wield(hero, "Rifle");
	world.Give(hero, "Bullet", 1);
	for (const bool hasBullet : {true, false})
	{
		if (!hasBullet)
			hero.NonEquipItems().Clear();
		world.Run(0.2f);
		EXPECT_FALSE(hero.AttackComponent().RequestAttack(false));
		EXPECT_EQ(world.TakeMessages(world.Host()).empty(), hasBullet);
	}
}

TEST(CharacterAttack, ReloadsAtMostWhatIsMissing)
{
	const struct
	{
		std::int16_t loaded;
		int carried, loadedAfter, carriedAfter;
		bool reloads;
	} cases[] = {{1, 20, 5, 16, true}, {1, 3, 4, 0, true}, {5, 9, 5, 9, false}, {2, 0, 2, 0, false}};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(testing::Message() << c.loaded << " loaded, " << c.carried << " carried");
		// The content check reports a reload with two triggers, but the game must cope with it.
		ShootingRange world({.files = {{"TimedModel.json", R"({"AnimatorCharacterModel": {"defaultAnimations": {
			"rightHandReloadAnimation": {"durationType": "ByFixValue", "fixDurationValue": 0.4,
				"multiHitTriggerDurationRates": [0.5, 1.5]}}}})"}}});
		auto &hero = world.AddHero(world.Host());
		world.Wield(hero, "Rifle");
		hero.GetEquipWeapons()->rightHand->ammo = c.loaded;
		if (c.carried > 0)
			world.Give(hero, "Bullet", c.carried);

		hero.AttackComponent().RequestReload(false);
		EXPECT_EQ(hero.CanDoActions(), !c.reloads);
		world.Run(1.1f);

		EXPECT_TRUE(hero.CanDoActions());
		EXPECT_EQ(hero.GetEquipWeapons()->rightHand->ammo, c.loadedAfter);
		EXPECT_EQ(CountNonEquipItems(hero, IdOf("Bullet")), c.carriedAfter);
	}
}

TEST(CharacterAttack, AnActionThatOutlastsDeathLeavesTheNewWeaponAndActionAlone)
{
	for (const bool isReload : {false, true})
	{
		SCOPED_TRACE(isReload ? "reload" : "shot");
		ShootingRange world;
		auto &hero = world.AddHero(world.Host());
		auto &dummy = world.AddMonster("DummyEntity", {0, 0, 8});
		world.Wield(hero, "Rifle");
		const Shared<CharacterItem> oldRifle = hero.GetEquipWeapons()->rightHand;
		oldRifle->ammo = 2;
		world.Give(hero, "Bullet", 10);
		world.Run(0.2f);
		EXPECT_TRUE(isReload ? hero.AttackComponent().RequestReload(false)
							 : hero.AttackComponent().RequestAttack(false));

		world.Hit(hero, nullptr, 1000);
		world.Run(0.1f);
		hero.Respawn();
		world.Wield(hero, "Rifle");
		const Shared<CharacterItem> newRifle = hero.GetEquipWeapons()->rightHand;
		newRifle->ammo = 3;
		world.Run(0.7f);

		EXPECT_EQ(world.Lost(dummy), isReload ? 0 : 10) << "a blow begun before death still lands";
		EXPECT_EQ(hero.GetEquipWeapons()->rightHand, newRifle);
		EXPECT_EQ(newRifle->ammo, 3);
		EXPECT_EQ(oldRifle->ammo, 2);
		EXPECT_EQ(CountNonEquipItems(hero, IdOf("Bullet")), 10);

		EXPECT_TRUE(hero.AttackComponent().RequestAttack(false));
		world.Run(0.5f); // the old routine ends
		EXPECT_FALSE(hero.CanDoActions());
	}
}

}
