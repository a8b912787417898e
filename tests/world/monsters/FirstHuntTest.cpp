#include <gmock/gmock.h>

#include "character/inventory/Inventory.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "entity/character/CharacterLootComponent.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "tests/support/CombatWorld.h"
#include "tests/support/TestSession.h"
#include "world/player/PlayerItems.h"
#include "world/spawning/HarvestableSpawnArea.h"

namespace Talvaro
{

// The fight loop with the game's own map, creatures, items and skills, played by a guest.
TEST(FirstHunt, AGuestFightsLootsCastsRidesDiesAndComesBack)
{
	constexpr float step = 1.0f / 30.0f;
	TestSession session({.map = "Bellbrook", .link = {.delay = 0.05}});
	auto &host = session.Host(), &guest = session.Join();
	const PeerScope onHost(host.App());
	BasePlayerCharacterEntity &hero = *host.Copy(guest), &own = *guest.Player();
	const auto waitUntilIdle = [&] { session.RunUntil([&] { return hero.CanDoActions() && own.CanDoActions(); }); };
	const auto equip = [&](const char *item)
	{
		const std::int16_t index = CombatWorld::Give(hero, item);
		session.Run(0.3f, step);
		waitUntilIdle();
		guest.Do([&] { own.Equipment().RequestEquipItem(index); });
		session.Run(0.3f, step);
	};
	// Faces the target and repeats the request until the condition holds.
	const auto repeat = [&](BaseCharacterEntity &target, auto request, auto isDone)
	{
		return session.RunUntil(
			[&]
			{
				const PeerScope onGuest(guest.App());
				auto *seen = guest.Manager().Find<BaseCharacterEntity>(target.GetObjectId());
				own.SetTargetEntity(seen);
				if (seen)
					own.SetLookRotation(FromEuler({0, ToEuler(LookRotation(seen->Position() - own.Position())).y, 0}));
				const PeerScope backOnHost(host.App());
				if (isDone())
					return true;
				guest.Do(request);
				return false;
			},
			30.0f);
	};
	const auto attack = [&]
	{
		if (!own.AttackComponent().RequestAttack(false) && own.CanDoActions())
			own.AttackComponent().RequestReload(false);
	};
	const auto cast = [&](const char *skill)
	{ return [&own, skill] { own.SkillComponent().RequestUseSkill(IdOf(skill), false, own.Position()); }; };

	// A wolf attacks on sight, and falls to the sword.
	const auto findAlive = [&](const char *kind) -> BaseMonsterCharacterEntity &
	{
		for (BaseMonsterCharacterEntity *monster : host->scenes.All<BaseMonsterCharacterEntity>())
			if (monster->DataId() == IdOf(kind) && !monster->IsDead())
				return *monster;
		throw std::runtime_error(std::string("no ") + kind);
	};
	auto &wolf = findAlive("Wolf");
	for (BaseMonsterCharacterEntity *other : host->scenes.All<BaseMonsterCharacterEntity>())
		if (other != &wolf && other->DataId() == wolf.DataId())
			other->NetworkDestroy();
	equip("Helmet");
	hero.SetExp(99);
	hero.Teleport(wolf.SpawnPosition() + Vector3(5, 0, 0));
	ASSERT_TRUE(session.RunUntil([&] { return own.CurrentHp() < hero.MaxHp(); }));
	ASSERT_TRUE(repeat(wolf, attack, [&] { return wolf.IsDead(); }));
	EXPECT_EQ(hero.Level(), 2);
	wolf.LootBag().Add(Item("Ruby")); // its own drops are a matter of chance
	guest.Do([&] { own.Loot().RequestPickupAllLootBagItems(wolf.GetObjectId()); });
	session.Run(0.3f, step);
	EXPECT_EQ(CountNonEquipItems(hero, IdOf("Ruby")), 1);

	// Each ranged attack hurts a boar, which then comes for the shooter.
	hero.SetLevel(10);
	CombatWorld::Give(hero, "Arrow", 20);
	CombatWorld::Give(hero, "Bullet", 20);
	for (const char *skill : {"FireBolt", "HealingCircle", "SummonWolf"})
		CombatWorld::Teach(hero, skill);
	const auto hunt = [&](auto request)
	{
		auto &boar = findAlive("Boar");
		hero.SetCurrentHp(hero.MaxHp());
		for (BaseMonsterCharacterEntity *other : host->scenes.All<BaseMonsterCharacterEntity>())
			if (other->SpawnArea() == boar.SpawnArea())
				other->Teleport({-34, 2, other == &boar ? -45.0f : -60.0f});
		hero.Teleport({-34, 2, -40});
		session.Run(0.5f, step);
		EXPECT_TRUE(repeat(boar, request, [&] { return boar.CurrentHp() < boar.MaxHp(); }));
		EXPECT_EQ(boar.TryGetTargetEntity(), &hero);
		CombatWorld::Hit(boar, nullptr, 1000);
	};
	equip("Bow");
	hunt(attack);
	equip("Rifle");
	hunt(attack);
	hunt(cast("FireBolt"));

	hero.SetCurrentMp(hero.MaxMp());
	EXPECT_TRUE(repeat(hero, cast("HealingCircle"), [&] { return !hero.Buffs().IsEmpty(); }));
	EXPECT_TRUE(repeat(hero, cast("SummonWolf"), [&] { return own.Summons().Count() == 2; }));
	const std::int16_t reins = CombatWorld::Give(hero, "HorseReins");
	EXPECT_TRUE(repeat(
		hero, [&] { own.Items().RequestUseItem(reins); }, [&] { return own.GetPassengingVehicle().objectId != 0; }));

	CombatWorld::Hit(hero, nullptr, 1e5f);
	ASSERT_TRUE(session.RunUntil([&] { return own.IsDead() && !own.GetPassengingVehicle().objectId; }));
	guest.Do([&] { own.RequestRespawn(); });
	session.Run(1.5f, step);
	EXPECT_EQ(own.CurrentHp(), hero.MaxHp());
	EXPECT_LT(Distance(own.Position(), {0, 1, -6}), 1.5f) << "beside the host, who stands there";
}

TEST(FirstHunt, TheValleysCreaturesBehaveAsTheirKindAndTheNightFindsThePlayer)
{
	constexpr float step = 0.05f;
	TestSession session({.map = "Bellbrook", .startsHost = false});
	auto &host = session.Add("Host");
	const PeerScope onHost(host.App());
	host.Character().attributes.Set(0, CharacterAttribute::Create(IdOf("Age"), 48)); // 24 s before dusk
	BasePlayerCharacterEntity &hero = *session.Enter(host, GameStartType::Host).Player();
	const auto allOf = [&](const char *kind)
	{
		auto monsters = host->scenes.All<BaseMonsterCharacterEntity>();
		std::erase_if(monsters, [&](const auto *monster) { return monster->DataId() != IdOf(kind); });
		return monsters;
	};
	const auto provoke = [&](BaseMonsterCharacterEntity &monster, float seconds)
	{
		hero.Teleport(monster.Position() + Vector3(2.0f, 0.5f, 0.0f));
		session.Run(0.5f, step);
		CombatWorld::Hit(monster, &hero, 1);
		session.Run(seconds, step);
		hero.SetCurrentHp(hero.MaxHp());
	};

	provoke(*allOf("Deer").at(0), 2.5f);
	EXPECT_GT(Distance(allOf("Deer")[0]->Position(), hero.Position()), 10.0f);
	provoke(*allOf("LakeFish").at(0), 5.0f);
	for (const BaseMonsterCharacterEntity *fish : allOf("LakeFish"))
		EXPECT_LT(fish->Position().y, -3.7f);
	const auto boars = allOf("Boar");
	boars.at(1)->Teleport(Lerp(boars[0]->Position(), {-34, 2, -50}, 0.5f));
	provoke(*boars[0], 0.1f);
	EXPECT_EQ(boars[1]->TryGetTargetEntity(), &hero);

	hero.Teleport({10, 1.5f, -50});
	EXPECT_TRUE(session.RunUntil(
		[&]
		{
			return std::ranges::any_of(allOf("NightWolf"), [&](const auto *wolf)
									   { return Distance(wolf->Position(), hero.Position()) < 2.5f; });
		},
		40.0f, 0.1f));
	for (const HarvestableSpawnArea *area : host->scenes.All<HarvestableSpawnArea>())
		EXPECT_EQ(area->Pending(), 0) << area->Self().Name();
}
}
