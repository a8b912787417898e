#include <gtest/gtest.h>

#include "entity/combat/AreaDamageEntity.h"
#include "model/animation/AnimActionType.h"
#include "tests/entity/combat/ShootingRange.h"
#include "world/harvesting/Fishing_Main.h"

namespace Talvaro
{

TEST(CharacterSkill, AUseReplacesItsExpiredCooldown)
{
	ShootingRange world;
	auto &hero = world.AddHero(world.Host());
	world.Teach(hero, "Poison");
	hero.SkillUsages().Add(CharacterSkillUsage::Create(SkillUsageType::Skill, IdOf("Poison"))); // awaits the tick

	EXPECT_TRUE(hero.SkillComponent().RequestUseSkill(IdOf("Poison"), false));

	ASSERT_EQ(hero.SkillUsages().Count(), 1);
	EXPECT_EQ(hero.SkillUsages()[0]->coolDownRemainsDuration, 2.0f);
	EXPECT_EQ(hero.CurrentMp(), 995);
	world.Run(1.1f);
	EXPECT_FALSE(hero.SkillComponent().RequestUseSkill(IdOf("Poison"), false));
	world.Run(0.1f);
	EXPECT_EQ(world.TakeMessages(world.Host()), std::vector{GameMessage::SkillIsCoolingDown});
}

TEST(CharacterSkill, AWeaponWearsOnlyWithTheUsesThatStart)
{
	ShootingRange world(
		{.files = {
			 {"Sword.json", R"({"class": "WeaponItem", "weaponType": "Blades", "maxDurability": 100})"},
			 {"Cut.json", R"({"class": "Skill", "skillAttackType": "BasedOnWeapon", "availableWeapons": ["Blades"],
						"coolDownDuration": 3})"}}});
	float x = 0.0f;
	for (auto *owner : {&world.Host(), &world.Join()})
	{
		auto &hero = world.AddHero(*owner, {x += 10.0f, 0, 0});
		world.Wield(hero, "Sword");
		world.Teach(hero, "Cut");
		world.Run(0.2f);
		int uses = 0;
		hero.SkillComponent().onUseSkillRoutine.Add(nullptr, [&](auto &&...) { ++uses; });
		for (int i = 0; i < 80; ++i)
		{
			world.On(*owner, hero)->SkillComponent().RequestUseSkill(IdOf("Cut"), false);
			world.Run(0.1f);
		}
		EXPECT_GE(uses, 2);
		EXPECT_EQ(world.On(*owner, hero)->GetEquipWeapons()->rightHand->durability, static_cast<float>(100 - uses));
	}
}

TEST(CharacterSkill, EachUseOfACircleBuffsAtOnce)
{
	ShootingRange world;
	auto &hero = world.AddHero(world.Host());
	world.Teach(hero, "Circle");
	for (int use = 0; use < 2; ++use) // of one pooled instance
	{
		SCOPED_TRACE(use);
		hero.SkillComponent().RequestUseSkill(IdOf("Circle"), false, Zero);
		world.Run(1.45f); // placed at 1.3 s
		EXPECT_EQ(hero.Buffs().Count(), 1);
		hero.Buffs().Clear();
		world.Run(0.8f);
		EXPECT_EQ(hero.Buffs().Count(), 0);
		world.Run(4.0f);
		EXPECT_EQ(hero.Buffs().Count(), 1);
		hero.Buffs().Clear();
	}
}

TEST(CharacterSkill, ACostThatTakesTheLastHpIsADeath)
{
	ShootingRange world;
	auto &hero = world.AddHero(world.Host());
	auto &dummy = world.AddMonster("DummyEntity", {0, 0, 3});
	world.Teach(hero, "Bolt");
	hero.SetCurrentPirodo(hero.MaxPirodo());
	hero.SetCurrentHp(4);
	int deaths = 0;
	hero.onDead.Add(&hero, [&] { ++deaths; });

	EXPECT_TRUE(hero.SkillComponent().RequestUseSkill(IdOf("Bolt"), false));
	world.Run(2.5f);

	EXPECT_EQ(deaths, 1);
	EXPECT_EQ(hero.CurrentHp(), 0);
	EXPECT_EQ(world.Lost(dummy), 0);
}

TEST(CharacterSkill, AnInterruptedCasterStaysBusyAndLaterActionsAreUnaffected)
{
	ShootingRange world;
	auto &hero = world.AddHero(world.Host());
	CharacterSkillComponent &skills = hero.SkillComponent();
	world.Teach(hero, "Bolt");

	skills.RequestUseSkill(IdOf("Bolt"), false);
	world.Run(0.25f);
	EXPECT_NEAR(skills.CastingSkillCountDown(), 0.75f, 0.02f);
	world.Hit(hero, nullptr, 1);
	EXPECT_EQ(skills.CastingSkillCountDown(), 0.0f);
	world.Run(0.7f);
	EXPECT_FALSE(hero.CanDoActions());
	world.Run(0.1f);
	EXPECT_EQ(hero.CurrentMp(), 990) << "the cost stays spent";

	ASSERT_TRUE(skills.RequestUseSkill(IdOf("Bolt"), false));
	world.Run(2.1f);
	ASSERT_TRUE(hero.AttackComponent().RequestAttack(false));
	world.Hit(hero, nullptr, 1);
	EXPECT_TRUE(hero.action.isAttackingOrUsingSkill);
}

TEST(CharacterSkill, ASkillHasTheSameTriggersInEitherHand)
{
	ShootingRange world({.files = {ShootingRange::ModelWithTriggers("0.2, 0.5")}});
	auto &hero = world.AddHero(world.Host());
	auto &dummy = world.AddMonster("DummyEntity", {0, 0, 1});
	world.Wield(hero, "Dagger");
	world.Wield(hero, "Dagger", true);
	world.Teach(hero, "Volley");
	for (const bool isLeftHand : {false, true})
	{
		dummy.SetCurrentHp(dummy.MaxHp());
		ASSERT_TRUE(hero.SkillComponent().RequestUseSkill(IdOf("Volley"), isLeftHand));
		EXPECT_EQ(hero.action.animActionType == AnimActionType::AttackLeftHand, isLeftHand);
		world.Run(1.1f);
		EXPECT_EQ(world.Lost(dummy), 20);
	}
}

TEST(CharacterSkill, MissilesAndAreasSpareTheFriendsOfAnAttackerWhoHasLeft)
{
	for (const char *skill : {"Bolt", "Blast", "Rain"})
	{
		SCOPED_TRACE(skill);
		ShootingRange world;
		auto &hero = world.AddHero(world.Host()), &ally = world.AddHero(world.Host(), {0, 0, 6});
		auto &dummy = world.AddMonster("DummyEntity", {0, 0, 7.5f});
		hero.SetPartyId(1);
		ally.SetPartyId(1);
		world.Teach(hero, skill);
		hero.SkillComponent().RequestUseSkill(IdOf(skill), false, {0, 0, 7});
		world.Run(1.4f);
		hero.NetworkDestroy();
		world.Run(1.5f);
		EXPECT_EQ(world.Lost(ally), 0);
		EXPECT_EQ(world.Lost(dummy), 10);
	}
}

TEST(CharacterSkill, AnAreaCountsEachEntityOnceUntilItsLastColliderLeaves)
{
	ShootingRange world;
	auto &hero = world.AddHero(world.Host());
	auto &stays = world.AddMonster("DummyEntity", {0, 0, 3}), &leaves = world.AddMonster("DummyEntity", {1, 0, 3});
	auto &boxed = world.AddMonster("BoxedEntity", {-1, 0, 3});
	SceneObject &head = *boxed.Self().Child("Head");
	head.SetActive(false);
	world.Teach(hero, "Rain");

	hero.SkillComponent().RequestUseSkill(IdOf("Rain"), false, {0, 0, 2});
	world.Run(1.8f); // placed at 1.3 s
	head.SetActive(true);
	world.Run(1.0f);
	leaves.Teleport({20, 0, 0});
	boxed.Self().Child("Body")->SetActive(false);
	world.Run(2.5f);

	EXPECT_EQ(world.Lost(hero), 0);
	EXPECT_EQ(world.Lost(stays), 30);
	EXPECT_EQ(world.Lost(leaves), 10);
	EXPECT_EQ(world.Lost(boxed), 30 + 20 + 20);
	EXPECT_EQ(world.CountActive<AreaDamageEntity>(world.Host()), 0);

	// The same instance, clamped to the cast distance.
	leaves.Teleport({0, 0, -10});
	hero.SkillComponent().RequestUseSkill(IdOf("Rain"), false, {0, 0, -50});
	world.Run(2.5f);
	EXPECT_EQ(world.Lost(stays), 30);
	EXPECT_EQ(world.Lost(leaves), 20);
}

TEST(CharacterSkill, AnAreaHasTheSamePulsesAtAnyFrameRate)
{
	for (const float step : {1.0f / 60.0f, 0.15f, 0.3f})
	{
		SCOPED_TRACE(step);
		ShootingRange world;
		auto &hero = world.AddHero(world.Host());
		auto &dummy = world.AddMonster("DummyEntity", {0, 0, 3});
		world.Teach(hero, "Rain");
		hero.SkillComponent().RequestUseSkill(IdOf("Rain"), false, {0, 0, 2});
		world.Run(6.0f, step);
		EXPECT_EQ(world.Lost(dummy), 30);
	}
}

TEST(CharacterSkill, AnAreaLiesOnTheGroundUnderCharactersAndRoofs)
{
	ShootingRange world;
	auto &hero = world.AddHero(world.Host());
	world.AddMonster("DummyEntity", {0, 0, 3});
	world.Place("Wall", {3, 8, 0});
	world.Teach(hero, "Rain");
	for (const Vector3 aim : {Vector3(0, 2, 3), Vector3(3, 0, 0)})
	{
		hero.SkillComponent().RequestUseSkill(IdOf("Rain"), false, aim);
		world.Run(1.5f);
		const auto *area = world.Host().App().scenes.First<AreaDamageEntity>();
		ASSERT_TRUE(area);
		EXPECT_LT(Distance(area->Position(), {aim.x, 0, aim.z}), 0.001f);
		world.Run(3.5f);
	}
}

TEST(CharacterSkill, FishingAndResurrectionChangeStateOnTheServerOnly)
{
	ShootingRange world({.link = {.delay = 0.1}});
	auto &guest = world.Join();
	auto &hero = world.AddHero(guest, Zero, "FisherEntity"), &fallen = world.AddHero(world.Host(), {2, 0, 0});
	world.Wield(hero, "Bow"); // its arrows serve as bait
	world.Give(hero, "Arrow", 1);
	world.Give(hero, "Fang", 1);
	world.Teach(hero, "Fishing");
	world.Teach(hero, "Revive");
	world.Hit(fallen, nullptr, 1000);
	hero.SetTargetEntity(&fallen);
	world.Run(0.5f);

	EXPECT_TRUE(world.On(guest, hero)->SkillComponent().RequestUseSkill(IdOf("Fishing"), false, {1, 0, 9}));
	world.Run(1.5f);
	EXPECT_EQ(hero.Get<Fishing_Main>()->position, Zero);
	{
		const auto replica = world.On(guest, hero);
		EXPECT_EQ(replica->Get<Fishing_Main>()->position, Vector3(1, 0, 9));
		EXPECT_EQ(CountNonEquipItems(*replica, IdOf("Arrow")), 0);
		EXPECT_EQ(CountNonEquipItems(*replica, IdOf("Fang")), 1);
		EXPECT_TRUE(replica->SkillComponent().RequestUseSkill(IdOf("Revive"), false));
	}
	world.Run(2.0f);
	EXPECT_EQ(fallen.CurrentHp(), 50);
	EXPECT_EQ(world.On(guest, fallen)->CurrentHp(), 50);
}

}
