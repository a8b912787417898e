/*
 * Tests the day clock and what hangs on it: the light, the players' ages, the waves of monsters at
 * night, tiredness and the read-outs. Many tests build a CombatWorld over SunnyArena, add heroes
 * of a chosen age, let simulated time run and then compare the state. The host's first hero sets
 * the clock and later ones are fitted to it, so the order of adding them matters. An age counts
 * 100 to a day, the first 50 by daylight and the rest by night, so 250 is dusk on day 2.
 */
#include <gmock/gmock.h>

#include <fmt/core.h>

#include "engine/ui/text/Text.h"
#include "engine/visual/scene/Sky.h"
#include "tests/support/CombatWorld.h"
#include "world/survival/PlayerSurvival.h"
#include "world/survival/Sun.h"
#include "world/survival/SunEntity.h"

namespace Talvaro
{

namespace
{

// The arena under a sun. Wave n has n + 1 monsters.
TestPeer::Files SunnyArena(float dayTime, float nightSpeed, const std::string &moreChildren = {})
{
	// Text that goes through fmt::format doubles its literal braces; the plain JSON below does
	// not. moreChildren lands between two entries, so it must be empty or end with a comma.
	TestPeer::Files files = {
		{"scenes/Arena.json",
		 fmt::format(R"({{"children": {{"Ground": {{"BoxCollider": {{"center": [0, -1, 0], "size": [200, 2, 200]}}}},
			"Sun": {{"Light": {{}}, "SunEntity": {{"DayTimeSec": {}, "nightTimeSpeed": {}}}}}, "Sky": {{"Sky": {{}}}}, {}
			"Waves": {{"WaveSpawnArea": {{"spawnMonsterTables": ["Wave0", "Wave1", "Wave2"]}}}}}}}})",
					 dayTime, nightSpeed, moreChildren)},
		{"Age.json", R"({"class": "Attribute"})"},
		{"Shade.json", R"({"class": "MonsterCharacter", "iswaveMonster": true, "defaultLevel": 4,
			"stats": {"baseStats": {"hp": 10}}, "randomItems": [{"item": "Fang", "amount": 1, "dropRate": 1}]})"},
		{"ShadeEntity.json",
		 R"({"from": "DummyEntity", "MonsterCharacterEntity": {"monsterCharacter": "Shade", "destroyDelay": 1}})"}};
	// The index of a table is the day whose dusk calls it: a hero who reaches 150 gets Wave1 with
	// two monsters, and one who reaches 350 finds no table.
	for (int i = 0; i < 3; ++i)
		files.emplace_back(
			fmt::format("Wave{}.json", i),
			fmt::format(
				R"({{"class": "MonsterWaveTable", "waveMonsters": [{{"monster": "ShadeEntity", "amount": {}}}]}})",
				i + 1));
	return files;
}

// The age is stored in 16 bits, so it must not exceed 32767. Callers still have to run the world
// before the sun and the waves take it into account.
BasePlayerCharacterEntity &AddAgedHero(CombatWorld &world, TestWorld::Peer &owner, int age)
{
	auto &hero = world.AddHero(owner);
	hero.Attributes().Add(CharacterAttribute::Create(IdOf("Age"), static_cast<std::int16_t>(age)));
	return hero;
}

}

TEST(SunEntity, RisesAndSetsOnceADayOnEveryPeer)
{
	// A night lasts dayTime / speed, so at speed 2 a whole day takes 3 + 1.5 = 4.5 s.
	constexpr float dayTime = 3.0f, step = 0.05f;
	for (const float speed : {0.5f, 1.0f, 1.5f, 2.0f, 3.0f})
	{
		SCOPED_TRACE(speed);
		CombatWorld world({.files = SunnyArena(dayTime, speed), .link = {.delay = 0.15, .loss = 0.05}});
		auto &guest = world.Join();
		SunEntity &sun = *SunEntity::Find(world.Host().App());
		const SunEntity &seen = *SunEntity::Find(guest.App());
		sun.RestoreClock(0.0f);
		world.Run(1.0f, step);

		std::vector<float> changes[2]; // when a half of the day ended, on the server and on the guest
		// The clock starts at dawn, and one second has already run. The extra second at the end
		// lets the guest, who lags behind, see the tenth change too.
		for (float now = 1.0f + step; now < 5.0f * sun.AdaySec() + 1.0f; now += step)
		{
			const bool wasDay[] = {sun.isDay, seen.isDay};
			world.Run(step, step);
			if (sun.isDay != wasDay[0])
				changes[0].push_back(now);
			if (seen.isDay != wasDay[1])
				changes[1].push_back(now);
			// The light may not be negative by day or positive by night. Multiplying by the sign
			// checks both at once, with a little room for rounding at the horizon.
			ASSERT_GE(seen.sun->intensity * (seen.isDay ? 1.0f : -1.0f), -1e-4f);
		}
		ASSERT_EQ(changes[0].size(), 10u);
		ASSERT_THAT(changes[1], testing::SizeIs(10));
		for (int i = 0; i < 10; ++i)
		{
			// Even entries are sunsets and odd ones sunrises. At speed 1, with a day of 6 s, i = 0
			// gives 3, i = 1 gives 6 and i = 2 gives 9.
			const int days = (i + 1) / 2;
			const float expected = static_cast<float>(days) * sun.AdaySec() + (i % 2 ? 0.0f : dayTime);
			EXPECT_NEAR(changes[0][i], expected, step * 1.5f);
			// The guest may be from 0.05 s early to 0.75 s late, which leaves room for the delay
			// and the lost packets.
			EXPECT_NEAR(changes[1][i], expected + 0.35f, 0.4f);
		}
	}
}

TEST(SunEntity, TheHostSetsTheClockAndGuestsSeeItsLight)
{
	CombatWorld world({.files = SunnyArena(600, 2)});
	auto &guest = world.Join();
	AddAgedHero(world, guest, 110); // after a change of map, anybody may arrive first
	world.Run(0.1f);
	AddAgedHero(world, world.Host(), 375);
	world.Run(0.3f);
	for (const auto &peer : world.Peers())
	{
		const SunEntity &sun = *SunEntity::Find(peer->App());
		// Age 375 is halfway through the night: 600 s of day plus half of the 300 s night make
		// 750. The guest's 110 alone would have given about 120.
		EXPECT_NEAR(sun.tempDeltaTime, 750.0f, 3.0f);
		EXPECT_TRUE(sun.isNight);
		EXPECT_NEAR(sun.sun->intensity, -1.0f, 0.01f);
		// At midnight the light points straight up, away from the ground.
		EXPECT_NEAR(sun.Self().Forward().y, 1.0f, 0.01f);
		EXPECT_NEAR(Sky::Current(peer->App())->blend, 1.0f, 0.01f);
		EXPECT_EQ(Sky::Current(peer->App())->ambient.g, 0.5f);
	}
}

// A map is in view for a second before its first player sets the clock.
TEST(SunEntity, StartsAtTheTimeOfTheLastMap)
{
	CombatWorld world({.files = SunnyArena(600, 2)});
	Application &host = world.Host().App();
	SunEntity::Find(host)->RestoreClock(480.0f);
	world.Run(0.1f);
	// A second SunEntity in the same application stands in for the one on the next map. It must
	// take over the running clock instead of starting at zero.
	const SunEntity &next = SceneObject::Make(host, "Next").GetOrAdd<SunEntity>();
	EXPECT_NEAR(next.tempDeltaTime, 480.0f, 0.2f);
}

TEST(Sun, StartsAtSunsetIfPlacedBelowTheHorizon)
{
	RegisterClasses<Sun, Light>();
	TestPeer peer(
		TestPeer::Files{{"Dark.json", R"({"rotation": [-30, 0, 0], "Light": {}, "Sun": {"DayTimeSec": 2}})"}});
	const Sun &sun = peer.Make<Sun>("Dark");
	peer.Run(0.9);
	EXPECT_TRUE(sun.isNight);
	// The night takes 1 s and noon comes 1 s into the 2 s day, so 0.9 + 1.1 s after sunset the
	// sine is at its peak.
	peer.Run(1.1);
	EXPECT_NEAR(sun.sunSin, 1.0f, 0.01f);
}

TEST(PlayerSurvival, AgesWithTheSunAndCallsItsWavesByNight)
{
	std::string safeAreas; // everywhere but at the player
	// Each box reaches 100 to either side of its center, so its inner edge lies at 1.2 and a
	// square of 2.4 by 2.4 around the player stays open. The center doubles as the object's name,
	// which keeps the four names distinct.
	for (const char *center : {"-101.2, 0, 0", "101.2, 0, 0", "0, 0, -101.2", "0, 0, 101.2"})
		safeAreas += fmt::format(R"("{0}": {{"layer": 2, "SafeArea": {{}},
			"BoxCollider": {{"center": [{0}], "size": [200, 9, 200], "isTrigger": true}}}},)",
								 center);
	const struct
	{
		const char *what;
		int firstAge, age; // of the player who sets the clock, and of the one under test
		float seconds;
		int ageAfter;
		std::size_t monsters;
		std::string things = {};
	} cases[] = {
		{"no wave by day", 0, 140, 9.5f, 149, 0},
		{"dusk calls wave 1, one monster every 10 s", 0, 148, 11.2f, 168, 1},
		{"a wave comes once", 0, 149, 23.2f, 194, 2},
		{"returning by night calls that night's wave", 0, 250, 21.2f, 292, 3},
		{"daybreak ends the wave, and what is left of it stays away", 0, 290, 20.5f, 315, 0},
		{"beyond the last table", 0, 350, 1.2f, 352, 0},
		{"a guest's dusk falls in the world's day", 440, 149, 5.5f, 154, 0},
		{"their wave waits for the night", 440, 149, 12.2f, 163, 1},
		{"nothing comes into a safe area", 0, 148, 11.2f, 168, 0, safeAreas},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		CombatWorld world({.files = SunnyArena(50, 2, c.things)});
		if (c.firstAge)
			AddAgedHero(world, world.Host(), c.firstAge);
		auto &hero = AddAgedHero(world, world.Host(), c.age);
		world.Run(c.seconds, 0.1f);
		EXPECT_EQ(hero.Survival().Age(), static_cast<float>(c.ageAfter));
		// Each unit of age gained costs one stat point, so a hero who starts with none goes below
		// zero: 140 - 149 = -9.
		EXPECT_EQ(hero.StatPoint(), c.age - c.ageAfter);
		const auto monsters = world.Host().App().scenes.All<BaseMonsterCharacterEntity>();
		EXPECT_EQ(monsters.size(), c.monsters);
		for (const BaseMonsterCharacterEntity *monster : monsters)
			EXPECT_TRUE(monster->Level() == 1 && !monster->useLootBag && !monster->IsDead());
	}
}

TEST(PlayerSurvival, LeavingAndComingBackCallsNoSecondWave)
{
	CombatWorld world({.files = SunnyArena(50, 2)});
	const auto enter = [&](const char *id, int age)
	{
		auto &hero = AddAgedHero(world, world.Host(), age);
		// Set before time runs, since waves are remembered by user and not by entity. The three
		// heroes called Bo below get one wave between them.
		hero.userId = id;
		world.Run(1.0f, 0.1f);
		return &hero;
	};
	const auto count = [&] { return world.Host().App().scenes.All<BaseMonsterCharacterEntity>().size(); };
	enter("Ada", 150);
	EXPECT_EQ(count(), 1u);
	for (int i = 0; i < 3; ++i)
		enter("Bo", 155)->NetworkDestroy();
	EXPECT_EQ(count(), 2u);
	// The clock stands at 158 after 4 s of night. The rest of the night takes 21 s and the day 50
	// s, so this ends 1 s into the next night.
	world.Run(72.0f, 0.1f);
	EXPECT_EQ(count(), 1u) << "the next night begins with Ada's";
	enter("Bo", 255);
	EXPECT_EQ(count(), 2u);
}

TEST(PlayerSurvival, WhoeverIsSafeGetsTheirWaveOnSteppingOut)
{
	CombatWorld world({.files = SunnyArena(50, 2, R"("Village": {
		"layer": 2, "BoxCollider": {"size": [20, 9, 20], "isTrigger": true}, "SafeArea": {}},)")});
	auto &hero = AddAgedHero(world, world.Host(), 250); // enters by night
	const auto count = [&] { return world.Host().App().scenes.All<BaseMonsterCharacterEntity>().size(); };
	world.Run(5.0f, 0.1f);
	EXPECT_EQ(count(), 0u);
	// The village reaches 10 to each side of the origin, so x = 20 is outside.
	hero.Teleport({20, 0, 0});
	world.Run(1.0f, 0.1f);
	EXPECT_EQ(count(), 1u);
	hero.Teleport(Zero);
	world.Run(1.0f, 0.1f);
	hero.Teleport({20, 0, 0});
	world.Run(1.0f, 0.1f);
	// The second monster is due only 10 s after the first, so a higher count here would mean that
	// the wave had started over.
	EXPECT_EQ(count(), 1u) << "only once";
}

// 68 hours of play fill the age.
TEST(PlayerSurvival, DaysAndWavesGoOnAtTheEndOfTheAge)
{
	std::string tables = "\"Wave0\"";
	// Days 327 and 328 need a table at their own index, and 331 tables reach index 330. Each holds
	// one monster, so two heroes make two.
	for (int i = 0; i < 330; ++i)
		tables += ", \"Wave0\"";
	CombatWorld world({.files = SunnyArena(50, 2,
										   R"("UITextsurvivalDay": {"Text": {}},
		"MoreWaves": {"WaveSpawnArea": {"spawnMonsterTables": [)" +
											   tables + "]}},")});
	auto &guest = world.Join();
	BasePlayerCharacterEntity *heroes[] = {&AddAgedHero(world, world.Host(), 32760), &AddAgedHero(world, guest, 32760)};
	// The heroes need different ids, or they would share one wave.
	heroes[1]->userId = "Bo";
	const struct
	{
		float seconds; // of which a night has 25 and a day 50
		const char *day;
		std::size_t monsters;
	} cases[] = {{3.2f, "Day 327.6", 2}, {3.0f, "Day 327.7", 2}, {20.0f, "Day 328.0", 0}, {45.0f, "Day 328.5", 2}};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.day);
		world.Run(c.seconds, 0.1f);
		for (const auto &peer : world.Peers())
			EXPECT_EQ(peer->App().scenes.Find("UITextsurvivalDay")->Get<Text>()->GetText(), c.day);
		EXPECT_EQ(world.Host().App().scenes.All<BaseMonsterCharacterEntity>().size(), c.monsters);
		for (const auto *hero : heroes)
			EXPECT_EQ(hero->Survival().Age() + static_cast<float>(hero->StatPoint()), 32760.0f);
	}
}

TEST(PlayerSurvival, AGuestCountsTheirOwnDaysByTheWorldsSun)
{
	const struct
	{
		int hostAge, guestAge;
		const char *hostDay, *guestDay;
	} cases[] = {{355, 125, "Day 3.5", "Day 1.5"},
				 {385, 105, "Day 3.8", "Day 0.8"},
				 {315, 195, "Day 3.1", "Day 2.1"},
				 {355, 115, "Day 3.5", "Day 1.5"},
				 {385, 5, "Day 3.8", "Day 0.8"}};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.guestDay);
		CombatWorld world({.files = SunnyArena(600, 2, R"("UITextsurvivalDay": {"Text": {}},)")});
		AddAgedHero(world, world.Host(), c.hostAge);
		world.Run(0.2f);
		auto &guest = world.Join();
		auto &copy = AddAgedHero(world, guest, c.guestAge);
		world.Run(0.5f);
		const auto dayOf = [](TestWorld::Peer &peer)
		{ return peer.App().scenes.Find("UITextsurvivalDay")->Get<Text>()->GetText(); };
		EXPECT_EQ(dayOf(world.Host()), c.hostDay);
		EXPECT_EQ(dayOf(guest), c.guestDay);
		EXPECT_EQ(copy.Survival().Age(), static_cast<float>(c.guestAge)) << "travelling makes nobody older";
	}
}

TEST(PlayerSurvival, TheDeadCatchUpWithTheSunOnGettingUp)
{
	const struct
	{
		float seconds; // dead
		int ageAfter;
		std::size_t monsters;
		bool arrivesDead = false;
	} cases[] = {{10.0f, 140, 0}, {24.0f, 158, 1}, {85.0f, 140, 0}, {24.0f, 157, 1, true}};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.seconds);
		CombatWorld world({.files = SunnyArena(50, 2)});
		auto &hero = AddAgedHero(world, world.Host(), 130);
		if (!c.arrivesDead)
			world.Run(0.2f, 0.1f);
		CombatWorld::Hit(hero, nullptr, 1000.0f);
		world.Run(c.seconds, 0.1f);
		// Age stands still while the hero is dead; Respawn makes up for it at once, before the
		// world runs again.
		EXPECT_EQ(hero.Survival().Age(), 130.0f);
		hero.Respawn();
		EXPECT_EQ(hero.Survival().Age(), static_cast<float>(c.ageAfter));
		world.Run(0.3f, 0.1f);
		EXPECT_EQ(world.Host().App().scenes.All<BaseMonsterCharacterEntity>().size(), c.monsters);
	}
}

TEST(PlayerSurvival, ExhaustionHalvesWhateverTheSpeedIs)
{
	CombatWorld world(
		{.files = {
			 {"Rush.json",
			  R"({"class": "PotionItem", "buff": {"duration": 99, "increaseStats": {"baseStats": {"moveSpeed": 3}}}})"}}});
	auto &hero = world.AddHero(world.Host());
	// Tiredness counts from 90 on, so 89 must leave the speed alone.
	hero.SetCurrentPirodo(89);
	EXPECT_EQ(hero.GetMoveSpeed(), 5.0f);
	hero.SetCurrentPirodo(90);
	hero.ApplyBuff(IdOf("Rush"), BuffType::PotionBuff, 1, nullptr);
	// The buff is added before halving: (5 + 3) / 2 = 4.
	EXPECT_EQ(hero.GetMoveSpeed(), 4.0f);
	hero.Buffs().Clear();
	hero.SetCurrentPirodo(0);
	EXPECT_EQ(hero.GetMoveSpeed(), 5.0f);
	hero.SetCurrentMp(0);
	EXPECT_EQ(hero.GetMoveSpeed(), 2.5f);
}

TEST(PlayerSurvival, OnlyTheLocalPlayerDrivesTheReadOutsAndMapWidgets)
{
	TestPeer::Files files = SunnyArena(600, 2, R"("Minimap": {}, "MinimapPositionText": {"Text": {}}, "BigMapMask": {},
		"ButtonBackHome": {}, "BigMap": {}, "UITextsurvivalDay": {"Text": {}},)");
	files.emplace_back("Scout.json",
					   R"({"from": "HeroEntity", "ItemChecker_UI": {"items": ["Ring", "Sword", "Fang", "Helmet"]}})");
	CombatWorld world({.files = files});
	auto &hero = world.AddHero(world.Host(), {10, 0, 30}, "Scout");
	hero.Attributes().Add(CharacterAttribute::Create(IdOf("Age"), 239));
	for (const char *item : {"Ring", "Sword", "Fang"})
		world.Give(hero, item);
	// This second hero belongs to another peer, stands elsewhere and is given none of the items,
	// so the host's read-outs would differ if it drove them.
	world.AddHero(world.Join(), Zero, "Scout");
	world.Run(1.5f, 0.1f);

	const Scenes &scenes = world.Host().App().scenes;
	EXPECT_TRUE(scenes.Find("Minimap"));
	for (const char *hidden : {"BigMapMask", "ButtonBackHome", "BigMap"})
		EXPECT_FALSE(scenes.Find(hidden)) << hidden;
	EXPECT_EQ(scenes.Find("MinimapPositionText")->Get<Text>()->GetText(), "X -14 Y 28");
	EXPECT_EQ(scenes.Find("UITextsurvivalDay")->Get<Text>()->GetText(), "Day 2.3");
}

TEST(AreaDamage, TiresEachPlayerInsideByTheirOwnTimer)
{
	CombatWorld world(
		{.files = SunnyArena(5, 1, R"("Marsh": {"layer": 2, "SphereCollider": {"radius": 5, "isTrigger": true},
		"AreaDamage": {"dayDamageAmount": 3, "nightDamageAmount": 10, "damageInterval": 2}},)")});
	auto &first = world.AddHero(world.Host()), &second = world.AddHero(world.Host(), {2, 0, 0});
	const auto &outside = world.AddHero(world.Host(), {9, 0, 0});
	// A monster in the marsh must not disturb the players' timers.
	world.AddMonster("DummyEntity", {0, 0, 2});
	world.Run(4.6f, 0.05f);
	EXPECT_EQ(first.CurrentPirodo(), 6);
	second.Teleport({20, 0, 0});
	world.Run(2.0f, 0.05f);
	// Ticks at 2 and 4 s fall by day and add 3 each. The one at 6 s falls in the night, which
	// began at 5 s, and adds 10.
	EXPECT_EQ(first.CurrentPirodo(), 16);
	EXPECT_EQ(second.CurrentPirodo(), 6);
	EXPECT_EQ(outside.CurrentPirodo(), 0);
}

}
