#include <map>
#include <tuple>

#include <gtest/gtest.h>

#include "entity/character/CharacterEquipmentComponent.h"
#include "entity/character/CharacterLootComponent.h"
#include "entity/combat/AreaDamageEntity.h"
#include "entity/combat/MissileDamageEntity.h"
#include "model/effects/GameEffect.h"
#include "tests/entity/combat/ShootingRange.h"

namespace Talvaro
{

namespace
{

// What every observer must agree on.
std::string PublicState(BaseCharacterEntity &character)
{
	std::string state = "hp " + std::to_string(character.CurrentHp());
	for (const auto &buff : character.Buffs())
		state += ", buff " + std::to_string(buff->dataId);
	const auto addItem = [&](const char *where, const CharacterItem &item)
	{
		state +=
			where + std::to_string(item.dataId) + " x" + std::to_string(item.amount) + "/" + std::to_string(item.ammo);
	};
	for (const auto &set : character.SelectableWeaponSets())
		addItem(", hand ", *set->rightHand);
	for (const auto &item : character.EquipItems())
		addItem(", worn ", *item);
	for (const auto &item : character.LootBag())
		addItem(", loot ", *item);
	return state;
}

}

TEST(NetworkedCombat, AHuntOverABadLinkEndsTheSameOnAllPeers)
{
	ShootingRange world({.link = {.delay = 0.15, .loss = 0.05}});
	TestWorld::Peer *const peers[] = {&world.Host(), &world.Join(), &world.Join()};
	std::vector<std::tuple<ObjectId, CombatAmountType, int>> numbers[3];
	BasePlayerCharacterEntity *heroes[3];
	auto &dummy = world.AddMonster("DummyEntity", {0, 0, 1.5f});
	const Vector3 positions[] = {Zero, {-4, 0, -3}, {4, 0, -3}};
	const char *const weapons[] = {"Sword", "Bow", "Rifle"};
	for (int i = 0; i < 3; ++i)
	{
		peers[i]->App().Get<CombatEvents>().onCombatAmount.Add(
			nullptr, [&seen = numbers[i]](DamageableEntity *entity, CombatAmountType type, int amount)
			{ seen.emplace_back(entity->GetObjectId(), type, amount); });
		auto &hero = *(heroes[i] = &world.AddHero(*peers[i], positions[i]));
		hero.SetPartyId(1);
		hero.SetTargetEntity(&dummy);
		for (const char *item : {weapons[i], "Helmet", "Arrow", "Bullet"})
			world.Give(hero, item, IdOf(item) == IdOf("Arrow") || IdOf(item) == IdOf("Bullet") ? 20 : 1);
		for (const char *skill : {"Poison", "Bolt", "Blast", "Rain", "Circle"})
			world.Teach(hero, skill);
	}
	// Each player acts on their own machine.
	const auto everyone = [&](float seconds, const std::function<void(BasePlayerCharacterEntity &, int)> &act)
	{
		for (int i = 0; i < 3; ++i)
			act(*world.On(*peers[i], *heroes[i]), i);
		world.Run(seconds);
	};
	const auto attack = [](BasePlayerCharacterEntity &hero, int)
	{ EXPECT_TRUE(hero.AttackComponent().RequestAttack(false)); };
	const auto cast = [&](std::array<const char *, 3> skills, float seconds)
	{
		everyone(seconds,
				 [&](BasePlayerCharacterEntity &hero, int i)
				 {
					 EXPECT_TRUE(hero.SkillComponent().RequestUseSkill(IdOf(skills[static_cast<std::size_t>(i)]), false,
																	   {0, 0, 0.5f}));
				 });
	};
	world.Run(1.5f);

	for (int item = 0; item < 2; ++item)
		everyone(1.5f, [](BasePlayerCharacterEntity &hero, int) { hero.Equipment().RequestEquipItem(0); });
	everyone(2.5f, [](BasePlayerCharacterEntity &hero, int) { hero.AttackComponent().RequestReload(false); });
	everyone(2.5f, attack);
	EXPECT_EQ(world.Lost(dummy), 10 + 13 + 10);
	cast({"Circle", "Bolt", "Blast"}, 3.5f);
	EXPECT_EQ(world.Lost(dummy), 33 + 10 + 10);
	cast({"Poison", "Rain", "Circle"}, 7.0f);
	EXPECT_GE(world.Lost(dummy), 53 + 5 + 30 + 19); // the poison's last fraction may be left over
	EXPECT_EQ(heroes[0]->Buffs().Count(), 1);
	EXPECT_TRUE(dummy.Buffs().IsEmpty());

	dummy.Teleport({0, 0, 30});
	auto &wolf = world.AddMonster("WolfEntity", {0, 0, 1.5f});
	for (BasePlayerCharacterEntity *hero : heroes)
		hero->SetTargetEntity(&wolf);
	world.Run(1.0f);
	for (int round = 0; round < 5 && !wolf.IsDead(); ++round)
		everyone(2.5f, attack);
	ASSERT_TRUE(wolf.IsDead());
	ASSERT_EQ(wolf.LootBag().Count(), 1);
	const auto expectAgreement = [&]
	{
		for (BaseCharacterEntity *character :
			 std::initializer_list<BaseCharacterEntity *>{heroes[0], heroes[1], heroes[2], &dummy, &wolf})
			for (const int i : {1, 2})
			{
				const std::string expected = PublicState(*character);
				EXPECT_EQ(PublicState(*world.On(*peers[i], *character)), expected);
			}
	};
	world.Run(1.0f);
	expectAgreement();
	for (const int i : {1, 2})
		world.On(*peers[i], *heroes[i])->Loot().RequestPickupAllLootBagItems(wolf.GetObjectId());
	world.Run(1.5f);
	expectAgreement();

	EXPECT_EQ(CountNonEquipItems(*heroes[1], IdOf("Fang")) + CountNonEquipItems(*heroes[2], IdOf("Fang")), 2);
	EXPECT_GT(numbers[0].size(), 20u);
	EXPECT_EQ(numbers[1], numbers[0]);
	EXPECT_EQ(numbers[2], numbers[0]);
}

TEST(NetworkedCombat, AClientThatAsksAllTheTimeStrikesNoFaster)
{
	ShootingRange world;
	auto &guest = world.Join();
	auto &hero = world.AddHero(guest);
	auto &dummy = world.AddMonster("DummyEntity", {0, 0, 1});
	world.Wield(hero, "Sword");
	world.Run(0.2f);
	for (int i = 0; i < 206; ++i)
	{
		const auto cheat = world.On(guest, hero);
		cheat->GetNetworkIdentity().Call(cheat->AttackComponent(), &CharacterAttackComponent::NetFuncAttack, false);
		world.Run(0.05f, 0.05f);
	}
	EXPECT_EQ(world.Lost(dummy), 100) << "a blow a second";
}

TEST(NetworkedCombat, EveryConfirmedHitSparksOnceOnAGuest)
{
	auto model = ShootingRange::ModelWithTriggers("0.4");
	model.second.insert(model.second.find("\"defaultAnimations"),
						R"("effectContainers": [{"effectSocket": "Body", "transform": "this"}], )");
	ShootingRange world(
		{.files = {model,
				   {"Spark.json", R"({"GameEffect": {"poolSize": 1, "effectSocket": "Body", "lifeTime": 100}})"},
				   {"Blunt.json", R"({"class": "DamageElement", "damageHitEffects": ["Spark"]})"}},
		 .link = {.delay = 0.1, .jitter = 0.08}});
	auto &guest = world.Join();
	auto &hero = world.AddHero(world.Host());
	auto &dummy = world.AddMonster("DummyEntity", {0, 0, 1});
	world.Wield(hero, "Sword");
	dummy.SetCurrentHp(80);
	world.Run(0.5f);

	// With jitter the server's result arrives sometimes before and sometimes after the guest's own blow.
	for (int blow = 1; blow <= 8; ++blow)
	{
		hero.AttackComponent().RequestAttack(false);
		world.Run(1.1f);
		EXPECT_EQ(world.CountActive<GameEffect>(guest), blow);
		EXPECT_EQ(world.CountActive<GameEffect>(world.Host()), blow);
	}
	EXPECT_TRUE(dummy.IsDead());
}

TEST(NetworkedCombat, AResentInterruptionRemovesWhatAGuestHasLaunched)
{
	ShootingRange world({.files = {ShootingRange::ModelWithTriggers("0.01")}, .link = {.delay = 0.15, .loss = 0.25}});
	auto &guest = world.Join();
	auto &hero = world.AddHero(world.Host());
	const char *const skills[] = {"Bolt", "Rain", "Circle"};
	for (const char *skill : skills)
		world.Teach(hero, skill);
	ASSERT_TRUE(world.RunUntil([&] { return bool(world.On(guest, hero)); }));
	int ghosts = 0, numbers = 0;
	guest.App().Get<CombatEvents>().onCombatAmount.Add(nullptr, [&](DamageableEntity *, CombatAmountType, int amount)
													   { numbers += amount == 2; });
	world.On(guest, hero)->SkillComponent().onUseSkillRoutine.Add(nullptr, [&](auto &&...) { ++ghosts; });

	for (int round = 0; round < 30; ++round)
	{
		ASSERT_TRUE(hero.SkillComponent().RequestUseSkill(IdOf(skills[round % 3]), false, {0, 0, 8}));
		world.Run(0.95f);
		world.Hit(hero, nullptr, 1);
		// Reliable calls arrive in order, so the number of this second hit follows the interruption.
		world.Hit(hero, nullptr, 2);
		ASSERT_TRUE(world.RunUntil([&] { return numbers == round + 1; }));
		EXPECT_EQ(world.CountActive<BasePooledEntity>(guest), 0);
		world.Run(0.1f);
	}
	EXPECT_GT(ghosts, 0) << "no interruption came late";
}

enum class Mishap
{
	Hit,
	Killed,
	KilledAndRevived,
	Disconnected,
	TargetGone,
};

class InterruptionTest : public testing::TestWithParam<Mishap>
{
};

TEST_P(InterruptionTest, WhatWasInterruptedHappensOnNoPeer)
{
	const Mishap mishap = GetParam();
	const struct
	{
		const char *what, *skill; // without a skill: a bow shot
		float at;                 // seconds after the server started the action
		int triggersBefore, lostPerTrigger;
		bool isCasting = false;
	} phases[] = {
		// Each action triggers twice, 0.2 s and 0.7 s after its cast. A missile flies for 0.4 s or more.
		{"casting", "Bolt", 0.5f, 0, 10, true},
		{"in the last frame of the cast", "Rain", 0.97f, 0, 30, true},
		{"missile in flight, between two hits", "Bolt", 1.45f, 1, 10},
		{"arrow in flight, between two hits", nullptr, 0.45f, 1, 13},
		{"area burning", "Rain", 2.5f, 2, 30},
	};
	for (const auto &phase : phases)
	{
		SCOPED_TRACE(phase.what);
		ShootingRange world(
			{.files = {ShootingRange::ModelWithTriggers("0.2, 0.5")}, .link = {.delay = 0.15, .jitter = 0.05}});
		TestWorld::Peer &owner = world.Join(), &observer = world.Join();
		const Ref<BasePlayerCharacterEntity> hero = &world.AddHero(owner);
		const Ref<BaseMonsterCharacterEntity> dummy = &world.AddMonster("DummyEntity", {0, 0, 8});
		world.Wield(*hero, "Bow");
		world.Give(*hero, "Arrow", 10);
		world.Teach(*hero, "Bolt");
		world.Teach(*hero, "Rain");
		hero->SetTargetEntity(dummy);
		world.Run(0.5f);
		std::map<TestWorld::Peer *, int> triggers;
		for (const auto &peer : world.Peers())
		{
			const auto replica = world.On(*peer, *hero);
			const auto count = [&n = triggers[peer.get()]](auto &&...) { ++n; };
			replica->SkillComponent().onUseSkillRoutine.Add(nullptr, count);
			replica->AttackComponent().onAttackRoutine.Add(nullptr, count);
		}

		if (const auto replica = world.On(owner, *hero); phase.skill)
			replica->SkillComponent().RequestUseSkill(IdOf(phase.skill), false, {0, 0, 8});
		else
			replica->AttackComponent().RequestAttack(false);
		ASSERT_TRUE(world.RunUntil([&] { return !hero->CanDoActions(); }));
		world.Run(phase.at);
		if (mishap == Mishap::TargetGone)
			dummy->NetworkDestroy();
		else if (mishap == Mishap::Disconnected)
		{
			triggers.erase(&owner);
			world.Host().Manager().Server()->Disconnect(owner.Connection());
		}
		else
			world.Hit(*hero, nullptr, mishap == Mishap::Hit ? 1.0f : 1000.0f);
		if (mishap == Mishap::KilledAndRevived)
			hero->Respawn();
		world.Run(6.0f, 1.0f / 30.0f);

		const bool isCutShort = mishap == Mishap::Disconnected || (phase.isCasting && mishap != Mishap::TargetGone);
		const int expected = isCutShort ? phase.triggersBefore : 2;
		for (const auto &[peer, count] : triggers)
		{
			EXPECT_EQ(count, expected);
			EXPECT_EQ(world.CountActive<MissileDamageEntity>(*peer) + world.CountActive<AreaDamageEntity>(*peer), 0);
			if (hero)
				EXPECT_EQ(world.On(*peer, *hero)->CanDoActions(), mishap != Mishap::Killed);
		}
		EXPECT_EQ(hero == nullptr, mishap == Mishap::Disconnected);
		if (mishap == Mishap::TargetGone)
			continue;
		EXPECT_EQ(world.Lost(*dummy), expected * phase.lostPerTrigger);
		const int hp = dummy->CurrentHp();
		EXPECT_EQ(world.On(observer, *dummy)->CurrentHp(), hp);
	}
}

INSTANTIATE_TEST_SUITE_P(NetworkedCombat, InterruptionTest,
						 testing::Values(Mishap::Hit, Mishap::Killed, Mishap::KilledAndRevived, Mishap::Disconnected,
										 Mishap::TargetGone));

}
