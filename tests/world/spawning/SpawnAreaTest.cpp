#include <gmock/gmock.h>

#include <map>
#include <set>

#include "apps/all_classes/AllClasses.h"
#include "core/util/DevExtUtils.h"
#include "engine/core/async/RoutineScheduler.h"
#include "engine/core/text/Log.h"
#include "entity/character/CharacterLootComponent.h"
#include "entity/combat/CharacterAttackComponent.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "tests/support/CombatWorld.h"
#include "tests/support/RunLength.h"
#include "world/harvesting/HarvestableEntity.h"
#include "world/spawning/CheckScenes.h"
#include "world/spawning/HarvestableSpawnArea.h"
#include "world/spawning/MonsterSpawnArea.h"
#include "world/survival/SunEntity.h"

namespace Talvaro
{

namespace
{

// The arena with a lake east of x = 40, under the trigger of a zone, and more things to spawn.
TestPeer::Files WildArena(const std::string &children)
{
	return {
		{"scenes/Arena.json", R"({"children": {"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [200, 2, 200]}},
			"Lake": {"tag": "Water", "layer": 4, "BoxCollider": {"center": [70, 1, 0], "size": [60, 2, 200], "isTrigger": true}},
			"Zone": {"layer": 2, "BoxCollider": {"center": [40, 3, 0], "size": [30, 2, 30], "isTrigger": true}},
			)" + children + "}}"},
		{"Carp.json", R"({"class": "MonsterCharacter", "isfish": true, "stats": {"baseStats": {"hp": 5}}})"},
		{"CarpEntity.json", R"({"from": "DummyEntity", "MonsterCharacterEntity.monsterCharacter": "Carp"})"},
		{"Hatchet.json", R"({"class": "WeaponItem", "weaponType": "Blades",
			"harvestDamageAmount": {"baseAmount": {"min": 19.8, "max": 19.8}},
			"damageAmount": {"amount": {"baseAmount": {"min": 25, "max": 25}}}})"},
		{"Pine.json", R"({"class": "Harvestable", "maxHp": 15, "expPerDamage": 7,
			"harvestEffectivenesses": [{"weaponType": "Blades", "damageEffectiveness": 0.5}],
			"randomItems": [{"item": "Fang", "amount": 3, "dropRate": 1}]})"},
		{"PineEntity.json", R"({"CapsuleCollider": {"center": [0, 1, 0], "radius": 0.3, "height": 2},
			"HarvestableEntity": {"harvestable": "Pine", "destroyDelay": 6, "destroyRespawnDelay": 1}})"}};
}

template <class T> std::vector<T *> AllOnHost(CombatWorld &world)
{
	return world.Host().App().scenes.All<T>();
}

}

TEST(MonsterSpawnArea, PutsFishInWaterAndTheRestOnLand)
{
	CombatWorld world({.files = WildArena(R"("Shore": {"position": [40, 0, 0], "MonsterSpawnArea": {"randomRadius": 6,
		"monsterCharacterEntities": ["DummyEntity", null], "amountSingle": 19.1,
		"spawnMonsters": [{"monster": "CarpEntity", "amount": 20}]}},
		"Drowned": {"position": [80, 0, 0], "MonsterSpawnArea": {"spawnMonsters": [{"monster": "WolfEntity", "amount": 3}]}})")});
	int warnings = 0;
	const LogListener listener([&](LogLevel level, const std::string &) { warnings += level == LogLevel::Warning; });
	ASSERT_TRUE(world.RunUntil([&] { return AllOnHost<BaseMonsterCharacterEntity>(world).size() == 43; }));
	for (const BaseMonsterCharacterEntity *monster : AllOnHost<BaseMonsterCharacterEntity>(world))
	{
		EXPECT_EQ(monster->SpawnPosition().x > 40.0f, monster->DataId() != IdOf("Dummy"));
		EXPECT_LT(monster->SpawnPosition().y, 0.5f); // not on another one's head
	}
	EXPECT_EQ(warnings, 1);
}

TEST(MonsterSpawnArea, RunsOnWithAMonsterWithoutData)
{
	TestPeer::Files files =
		WildArena(R"("Den": {"MonsterSpawnArea": {"spawnMonsters": [{"monster": "Blank", "amount": 2}]}})");
	files.emplace_back("Blank.json", R"({"from": "WolfEntity", "MonsterCharacterEntity.monsterCharacter": null})");
	CombatWorld world({.files = files});
	auto &guest = world.Join();
	auto &hero = world.AddHero(guest);
	world.Run(1.0f, 0.1f);
	for (BaseMonsterCharacterEntity *monster : AllOnHost<BaseMonsterCharacterEntity>(world))
	{
		world.Hit(*monster, &hero, 10);
		EXPECT_TRUE(world.On(guest, *monster)->IsDead());
	}
	world.Run(10.0f, 0.1f);
	EXPECT_EQ(AllOnHost<BaseMonsterCharacterEntity>(world).size(), 2u);
	EXPECT_EQ(hero.Exp(), 0);
}

TEST(HarvestableSpawnArea, WaitsForAnOccupiedPlace)
{
	CombatWorld world(
		{.files = WildArena(
			 R"("Spot": {"HarvestableSpawnArea": {"randomRadius": 0.1, "harvestableEntities": ["PineEntity"]}})")});
	auto &hero = world.AddHero(world.Host(), {1, 0, 0});
	const auto &area = *world.Host().Test().Find<HarvestableSpawnArea>();
	world.Run(3.0f, 0.1f);
	EXPECT_EQ(area.Pending(), 1);
	EXPECT_THAT(AllOnHost<HarvestableEntity>(world), testing::IsEmpty());
	hero.Teleport({5, 0, 0});
	world.Run(1.2f, 0.1f);
	EXPECT_EQ(area.Pending(), 0);
	EXPECT_EQ(AllOnHost<HarvestableEntity>(world).size(), 1u);
}

TEST(HarvestableEntity, BreaksUnderTheRightWeaponPaysTheLastHitAndGrowsAgain)
{
	CombatWorld world({.files = WildArena(R"("Tree": {"from": "PineEntity", "position": [0, 0, 1.2]})")});
	auto &guest = world.Join();
	auto &hero = world.AddHero(guest), &helper = world.AddHero(world.Host(), {5, 0, 0});
	auto &tree = *world.Host().Test().Find<HarvestableEntity>();
	world.Wield(hero, "Hatchet");
	world.Run(0.5f);
	int announcements = 0;
	world.On(guest, tree)->onHarvestableDestroy.Add(&hero, [&] { ++announcements; });

	tree.ReceiveDamage(&helper, nullptr, {}, nullptr, 0);
	tree.ReceiveDamage(&helper, Item("Rifle").get(), {}, nullptr, 0);
	EXPECT_EQ(tree.CurrentHp(), 15);
	tree.ReceiveDamage(&helper, Item("Hatchet").get(), {}, nullptr, 0);
	EXPECT_EQ(tree.CurrentHp(), 6);
	EXPECT_EQ(helper.CurrentPirodo(), 2);
	EXPECT_EQ(helper.CurrentMp(), 48);

	world.On(guest, hero)->AttackComponent().RequestAttack(false);
	world.Run(1.0f);
	EXPECT_EQ(hero.Exp(), 7);
	EXPECT_EQ(helper.Exp(), 0);
	ASSERT_EQ(world.On(guest, tree)->LootBag().Count(), 1);
	world.On(guest, hero)->Loot().RequestPickupAllLootBagItems(tree.GetObjectId());
	world.Run(3.3f, 0.1f);
	EXPECT_FALSE(world.On(guest, tree));
	EXPECT_EQ(announcements, 1);

	world.Run(8.0f, 0.1f);
	ASSERT_TRUE(world.On(guest, tree));
	EXPECT_EQ(world.On(guest, tree)->CurrentHp(), 15);
}

TEST(CheckScenes, NamesFileAndLine)
{
	RegisterAllClasses();
	TestPeer peer(
		TestPeer::Files{{"Ox.json", R"({"class": "MonsterCharacter"})"},
						{"OxEntity.json", R"({"MonsterCharacterEntity": {"monsterCharacter": "Ox"}})"},
						{"Nobody.json", "{\n\"MonsterCharacterEntity\": {}}"},
						{"Herd.json", "{\n\n\"MonsterSpawnArea\": {\"monsterCharacterEntities\": [\"OxEntity\"]}}"},
						{"scenes/Sea.json", R"({"children": {"Herd": "Herd",
			"Sea": {"tag": "Water", "BoxCollider": {"size": [99, 1, 99]}},
			"Sun": {"SunEntity": {"DayTimeSec": 10,
				"nightTimeSpeed": 0}}}})"}});
	peer->content.LoadAll();
	CheckScenes(*peer);
	std::set<std::string> places;
	for (const ContentProblem &problem : peer->content.Problems())
		places.insert(problem.file + ":" + std::to_string(problem.line));
	EXPECT_THAT(places, testing::ElementsAre("Herd.json:3", "Nobody.json:2", "scenes/Sea.json:4"));

	peer->scenes.LoadNow("Sea");
	EXPECT_EQ(SunEntity::Find(*peer)->AdaySec(), 15.0f);
}

TEST(CheckScenes, NamesWhoeverHasNoGroundUnderTheirFeet)
{
	RegisterAllClasses();
	TestPeer peer(TestPeer::Files{
		{"Game.json",
		 R"({"GameInstance": {"characterLayer": 8, "itemDropLayer": 9, "buildingLayer": 10, "harvestableLayer": 11}})"},
		{"Isle.json", R"({"class": "MapInfo", "scene": "Isle", "startPosition": [0, 9, 0], "deadY": -9})"},
		{"Pit.json", R"({"class": "MapInfo", "scene": "Isle", "startPosition": [0, -9, 0], "deadY": -9})"},
		{"Rift.json", R"({"class": "MapInfo", "scene": "Isle", "startPosition": [0, 9, 0], "deadY": 1})"},
		{"Void.json", R"({"class": "MapInfo", "scene": "Isle", "startPosition": [99, 9, 0], "deadY": -9})"},
		{"Guide.json", R"({"CapsuleCollider": {}, "NpcEntity": {}})"},
		{"Sign.json", R"({"NpcEntity": {}})"},
		{"People.json", R"({"class": "NpcDatabase", "maps": [{"mapInfo": "Isle", "npcs": [
			{"entityPrefab": "Guide", "title": "Ada", "position": [0, 0.2, 0]},
			{"entityPrefab": "Guide", "title": "Bo", "position": [0, 2, 0]},
			{"entityPrefab": "Guide", "title": "Cy", "position": [0, -4, 0]},
			{"entityPrefab": "Guide", "title": "Di", "position": [99, 0, 0]},
			{"entityPrefab": "Guide", "title": "Ed", "position": [20, -1, 0]},
			{"entityPrefab": "Sign", "position": [0, 2, 0]}]}]})"},
		{"Ox.json", R"({"class": "MonsterCharacter"})"},
		{"OxEntity.json", R"({"CapsuleCollider": {}, "MonsterCharacterEntity": {"monsterCharacter": "Ox"}})"},
		{"Carp.json", R"({"class": "MonsterCharacter", "isfish": true})"},
		{"CarpEntity.json", R"({"from": "OxEntity", "MonsterCharacterEntity.monsterCharacter": "Carp"})"},
		{"Herd.json", R"({"children": {"Calf": {"from": "OxEntity", "position": [0, 1, 0]}}})"},
		{"scenes/Isle.json", R"({"children": {"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [20, 2, 20]}},
			"Bed": {"BoxCollider": {"center": [20, -2, 0], "size": [20, 2, 20]}},
			"Sea": {"layer": 4, "BoxCollider": {"center": [20, -1, 0], "size": [20, 2, 20], "isTrigger": true}},
			"Bull": {"from": "OxEntity", "position": [0, 3, 0]}, "Carp": {"from": "CarpEntity", "position": [20, -1, 0]},
			"Herd": "Herd"}})"}});
	CheckScenes(*peer);
	std::vector<std::string> problems;
	for (const ContentProblem &problem : peer->content.Problems())
		problems.push_back(fmt::format("{}:{} {}", problem.file, problem.line, problem.message));
	using testing::StartsWith;
	EXPECT_THAT(problems, testing::UnorderedElementsAre(
							  StartsWith("Pit.json:1 new characters die below deadY"),
							  StartsWith("Rift.json:1 new characters die below deadY: the ground here is at y = 0.00"),
							  StartsWith("Void.json:1 new characters arrive off the land"),
							  StartsWith("People.json:3 Bo hangs in the air: the ground here is at y = 0.00"),
							  StartsWith("People.json:4 Cy is buried"), StartsWith("People.json:5 Di is off the land"),
							  StartsWith("People.json:6 Ed stands in deep water"),
							  StartsWith("scenes/Isle.json:4 Bull hangs in the air"),
							  StartsWith("scenes/Isle.json:5 Calf hangs in the air")));
}

// Bots hunt, harvest, die, leave and return for some short days.
TEST(SpawnAreas, ReplaceEveryDeathOnceAndLeaveNothingBehind)
{
	const int days = RunLength(2, 30), botCount = RunLength(6, 50);
	constexpr float step = 0.1f;
	TestPeer::Files files = WildArena(R"("Sun": {"SunEntity": {"DayTimeSec": 10, "nightTimeSpeed": 1}},
		"Waves": {"WaveSpawnArea": {"type": "Square", "squareSizeX": 9, "squareSizeZ": 9, "spawnMonsterTables": ["Wave", "Wave"]}},
		"Den": {"MonsterSpawnArea": {"randomRadius": 12, "spawnMonsters": [{"monster": "PackWolf", "amount": 6}]}},
		"Wood": {"HarvestableSpawnArea": {"randomRadius": 12, "harvestableEntities": ["PineEntity"], "amount": 6}})");
	files.insert(
		files.end(),
		{{"Age.json", R"({"class": "Attribute"})"},
		 {"PackWolf.json",
		  R"({"from": "WolfEntity", "MonsterCharacterEntity": {"destroyDelay": 5, "destroyRespawnDelay": 0.1}})"},
		 {"Ghost.json", R"({"class": "MonsterCharacter", "iswaveMonster": true, "stats": {"baseStats": {"hp": 50}}})"},
		 {"GhostEntity.json", R"({"from": "WolfEntity", "MonsterCharacterEntity.monsterCharacter": "Ghost"})"},
		 {"Wave.json", R"({"class": "MonsterWaveTable", "waveMonsters": [{"monster": "GhostEntity", "amount": 1}]})"}});
	CombatWorld world({.files = files, .link = {.delay = 0.15, .loss = 0.05}});
	GameInstance::Singleton()->SetExpTree({1'000'000}); // at the highest level, a tree would pay nothing
	Random random(3);
	world.Run(1.0f, step);
	const RoutineScheduler &routines = world.Host().App().GetRoutineScheduler();
	const std::size_t waitsAtRest = routines.WaitCount();

	struct Bot
	{
		TestWorld::Peer *peer = nullptr;
		Ref<BasePlayerCharacterEntity> hero;
	};
	std::vector<Bot> bots(botCount);
	struct Life
	{
		bool hasDied = false;
		int announcements = 0;
		std::vector<ObjectId> hitters; // one entry for each hit
	};
	std::map<ObjectId, Life> lives;
	// Two hits kill a wolf, and each earns half of its 10 cash. A tree pays 7 experience for the last hit.
	std::map<ObjectId, int> cashDue, treesDue, treesPaid;
	const auto recordHit = [&](DamageableEntity &entity, IGameEntity &attacker)
	{
		std::vector<ObjectId> &hitters = lives[entity.GetObjectId()].hitters;
		hitters.push_back(attacker.Entity()->GetObjectId());
		if (entity.IsDead() && entity.Get<HarvestableEntity>())
			++treesDue[hitters.back()];
		else if (entity.IsDead())
			for (const ObjectId hitter : hitters)
				cashDue[hitter] += 5;
	};
	// From an entity's creation on: it may be hit in the frame of its spawn, before any scan has found it.
	const auto subscribe = std::make_shared<std::function<void(DamageableEntity &)>>(
		[&](DamageableEntity &entity)
		{
			auto *monster = entity.Get<BaseMonsterCharacterEntity>();
			auto *tree = entity.Get<HarvestableEntity>();
			if (!tree && (!monster || monster->IsWaveMonster()))
				return;
			entity.onReceivedDamage.Add(&entity, [&](IGameEntity *attacker, CombatAmountType, int)
										{ recordHit(entity, *attacker); });
			(tree ? tree->onHarvestableDestroy : monster->onMonsterDestroy)
				.Add(&entity, [&] { lives[entity.GetObjectId()].announcements += entity.IsServer(); });
		});
	std::ranges::for_each(AllOnHost<DamageableEntity>(world), [&](DamageableEntity *entity) { (*subscribe)(*entity); });
	BaseGameEntity::awakeHook.AddFor<DamageableEntity>(
		[weak = std::weak_ptr(subscribe)](DamageableEntity &entity)
		{
			if (const auto function = weak.lock()) // the hook outlives the test
				(*function)(entity);
		});
	const auto watch = [&]
	{
		std::vector<DamageableEntity *> entities;
		for (DamageableEntity *entity : AllOnHost<DamageableEntity>(world))
		{
			const auto *monster = entity->Get<BaseMonsterCharacterEntity>();
			if (monster ? monster->IsWaveMonster() : !entity->Get<HarvestableEntity>())
				continue;
			lives[entity->GetObjectId()].hasDied |= entity->IsDead();
			entities.push_back(entity);
		}
		return entities;
	};
	// In every frame, also in those that a join or a leave runs: only a corpse with an empty bag is announced.
	const auto emptyBags = [&]
	{
		for (DamageableEntity *entity : watch())
			if (entity->IsDead())
				entity->ClearLootBag();
	};
	SunEntity &sun = *SunEntity::Find(world.Host().App());
	sun.onLateUpdate.Add(&sun, emptyBags);

	for (int frame = 0; frame < days * 200; ++frame)
	{
		const std::vector<DamageableEntity *> entities = watch();
		for (Bot &bot : bots)
		{
			if (!bot.peer)
			{
				bot.peer = &world.Join();
				bot.hero = &world.AddHero(*bot.peer, {random.Range(-15.0f, 15.0f), 0, random.Range(-15.0f, 15.0f)});
				world.Wield(*bot.hero, "Hatchet");
				static_cast<BaseGameNetworkManager &>(bot.peer->Manager())
					.onNotifyRewardExp.Add(nullptr, [&paid = treesPaid[bot.hero->GetObjectId()]](std::int32_t exp)
										   { paid += exp == 7; });
				break; // the join has run the world on
			}
			ASSERT_EQ(bot.hero->UserCash(), cashDue[bot.hero->GetObjectId()]);
			if (random.Value() < 0.002f)
				world.Leave(*std::exchange(bot.peer, nullptr));
			else if (bot.hero->IsDead())
				bot.hero->Respawn();
			else if (random.Value() < 0.002f)
				world.Hit(*bot.hero, nullptr, 1000);
			else if (!entities.empty() && bot.hero->CanDoActions())
			{
				DamageableEntity &target = *entities[random.Range(0, static_cast<int>(entities.size()))];
				bot.hero->Teleport(target.Position() - Forward * 1.2f);
				bot.hero->AttackComponent().RequestAttack(false);
			}
		}
		world.Run(step, step);
	}

	// Nobody is stuck: out of the wolves' reach, each can start an attack from their own client.
	std::erase_if(bots, [](const Bot &bot) { return !bot.peer; });
	float row = -75.0f;
	for (Bot &bot : bots)
	{
		bot.hero->Respawn();
		bot.hero->Teleport({-90, 0, row += 3.0f});
	}
	world.Run(3.0f, step);
	for (Bot &bot : bots)
	{
		EXPECT_TRUE(bot.hero->CanDoActions());
		EXPECT_LT(world.On(*bot.peer, *bot.hero)->Position().x, -85.0f);
		EXPECT_TRUE(world.On(*bot.peer, *bot.hero)->AttackComponent().RequestAttack(false));
		EXPECT_EQ(treesPaid[bot.hero->GetObjectId()], treesDue[bot.hero->GetObjectId()]);
	}
	for (Bot &bot : bots)
		world.Leave(*bot.peer);
	world.Run(30.0f, step);

	EXPECT_EQ(AllOnHost<HarvestableEntity>(world).size(), 6u);
	EXPECT_EQ(AllOnHost<BaseMonsterCharacterEntity>(world).size(), 6u);
	for (const BaseMonsterCharacterEntity *monster : AllOnHost<BaseMonsterCharacterEntity>(world))
		EXPECT_TRUE(!monster->IsDead() && !monster->GetTargetEntity());
	std::size_t deaths = 0;
	for (const auto &[id, life] : lives)
	{
		deaths += life.hasDied;
		EXPECT_EQ(life.announcements, life.hasDied ? 1 : 0);
	}
	EXPECT_GT(deaths, 12u);
	EXPECT_TRUE(std::ranges::any_of(cashDue, [](const auto &entry) { return entry.second > 0; }));
	EXPECT_EQ(routines.WaitCount(), waitsAtRest);
	EXPECT_EQ(lives.size(), 12 + deaths);
}

}
