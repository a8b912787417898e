/*
 * Checks how a map decides who is an ally or an enemy and where a player respawns. The first test
 * builds a small cast of players, wild monsters, pets and a tower, then asks one map about pairs
 * of them under changing PvP modes. The second reads a map with respawn points tied to a faction
 * and steers the random choice between them.
 */
#include "core/maps/MapInfo.h"

#include <gtest/gtest.h>

#include "core/actors/Faction.h"
#include "tests/support/TestGame.h"

using namespace Talvaro;

TEST(MapInfo, ClassifiesAlliesAndEnemies)
{
	TestGame game({{"Wolf.json", R"({"class": "MonsterCharacter", "allyId": 3})"},
				   {"Bear.json", R"({"class": "MonsterCharacter", "allyId": 3})"},
				   {"Fox.json", R"({"class": "MonsterCharacter", "allyId": 4})"}});
	MapInfo &map = game.App().content.Create<MapInfo>("Map");
	const auto makePlayer = [&](int party, int faction, int guild)
	{
		auto &player = game.TestPeer::Make<TestPlayer>();
		player.SetPartyId(party);
		player.SetFactionId(faction);
		player.SetGuildId(guild);
		return &player;
	};
	// Without a summoner the monster is wild; with one it becomes that player's pet, and its
	// relations then follow the summoner.
	const auto makeMonster = [&](const char *kind, ICharacterEntity *summoner = nullptr)
	{
		auto &monster = game.TestPeer::Make<TestMonster>();
		monster.monsterCharacter = &game.Data<MonsterCharacter>(kind);
		if (summoner)
			monster.Summon(*summoner, SummonType::Skill, 1);
		return &monster;
	};
	// Player and friendly share party 7 but not a faction, so the party and faction modes can be
	// told apart. Zero means no party or guild, so two players who both have 0 are not allied by
	// it.
	TestPlayer *player = makePlayer(7, 0, 0), *friendly = makePlayer(7, 2, 0), *stranger = makePlayer(0, 0, 0);
	// Wolf and bear share ally id 3 and form one pack; the fox has 4. Wild monsters of different
	// packs are neutral to each other, not enemies.
	TestMonster *wolf = makeMonster("Wolf"), *bear = makeMonster("Bear"), *fox = makeMonster("Fox");
	TestMonster *pet = makeMonster("Fox", player), *otherPet = makeMonster("Fox", friendly);
	TestMonster *penned = makeMonster("Wolf"), *tower = makeMonster("Fox");
	penned->isInWoori = true;
	tower->isTower = true;

	// The order of a and b matters: a pet sees a wild monster as an enemy, but not the other way
	// round. The two answers are also independent, so a pair can be neither, and a friend's pet in
	// Pvp mode is both. A caller must not take one as the negation of the other.
	const struct
	{
		const char *what;
		PvpMode mode;
		ICharacterEntity *a, *b;
		bool ally, enemy;
	} cases[] = {
		{"oneself", PvpMode::None, player, player, true, false},
		{"players at peace", PvpMode::None, player, friendly, false, false},
		{"one party", PvpMode::Pvp, player, friendly, true, false},
		{"no party", PvpMode::Pvp, stranger, makePlayer(0, 0, 0), false, false},
		{"one party, but factions count", PvpMode::FactionPvp, player, friendly, false, false},
		{"no guild", PvpMode::GuildPvp, player, stranger, false, false},
		{"player and wild monster", PvpMode::None, player, wolf, false, true},
		{"wild monster and player", PvpMode::None, wolf, player, false, true},
		{"player and own pet", PvpMode::None, player, pet, true, false},
		{"pet and its player", PvpMode::None, pet, player, true, false},
		{"player and another's pet", PvpMode::None, player, otherPet, false, true},
		{"player and a friend's pet", PvpMode::Pvp, player, otherPet, true, true},
		{"pet and wild monster", PvpMode::None, pet, wolf, false, true},
		{"wild monster and pet", PvpMode::None, wolf, pet, false, false},
		{"one pack", PvpMode::None, wolf, bear, true, false},
		{"other packs", PvpMode::None, wolf, fox, false, false},
		{"player and penned monster", PvpMode::None, player, penned, false, false},
		{"penned monster and player", PvpMode::None, penned, player, false, false},
		{"tower and wild monster", PvpMode::None, tower, wolf, false, true},
		{"tower and player", PvpMode::None, tower, player, false, false},
		{"tower and pet", PvpMode::None, tower, pet, false, false},
		{"nobody", PvpMode::None, nullptr, player, false, false},
		{"player and nobody", PvpMode::Pvp, player, nullptr, false, false},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		// All cases share one map, so the mode must be set before each pair is asked.
		map.pvpMode = c.mode;
		EXPECT_EQ(map.IsAlly(c.a, c.b), c.ally);
		EXPECT_EQ(map.IsEnemy(c.a, c.b), c.enemy);
	}
}

TEST(MapInfo, OverridesRespawnPointByFaction)
{
	TestGame game(
		{{"Rivermen.json", R"({"class": "Faction"})"},
		 {"Town.json", R"({"class": "MapInfo", "scene": "Home"})"},
		 {"Field.json", R"({"class": "MapInfo", "overrideRespawnPointMode": "Override", "overrideRespawnPoints": [
						{"forFaction": "Rivermen", "respawnMapInfo": "Field", "respawnPosition": [1, 0, 0]},
						{"forFaction": "Rivermen", "respawnMapInfo": "Town", "respawnPosition": [2, 0, 0]}]})"}});
	MapInfo &field = game.Data<MapInfo>("Field");
	TestPlayer &player = game.TestPeer::Make<TestPlayer>();
	player.SetRespawnMapName("Cave");
	std::string map;
	Vector3 position;
	field.GetRespawnPoint(player, map, position);
	// The player has no matching faction yet, so the player's own respawn map is kept despite the
	// override mode.
	EXPECT_EQ(map, "Cave");

	player.SetFactionId(BaseGameData::MakeDataId("Rivermen"));
	// Both points fit the faction, so one is drawn at random. The queued 0.9 falls in the upper
	// half and picks the second, Town.
	game.App().random.QueueValues({0.9f});
	field.GetRespawnPoint(player, map, position);
	EXPECT_EQ(map, "Town");
	EXPECT_EQ(position, Vector3(2, 0, 0));
	// A map without a scene gives an empty name.
	EXPECT_EQ(MapInfoExtension::GetSceneName(&field), "");
	EXPECT_EQ(MapInfoExtension::GetSceneName(&game.Data<MapInfo>("Town")), "Home");
}
