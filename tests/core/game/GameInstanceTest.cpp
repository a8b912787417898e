/*
 * Starts test games from small JSON contents held in memory and checks what GameInstance makes of
 * them. Each test hands its files to TestGame or TestPeer, lets the startup run, then reads the
 * instance, the static registries such as Items and Skills, the active scene or the log. TestGame
 * finishes loading while it is constructed, so anything that watches that loading must exist
 * before it. Tests that step in midway load a scene by hand on a TestPeer and run the frames
 * themselves.
 */
#include "core/game/GameInstance.h"

#include <gtest/gtest.h>

#include "core/contracts/UiServices.h"
#include "core/game/GameDataConst.h"
#include "core/game/SocialSystemSetting.h"
#include "core/items/ArmorType.h"
#include "core/items/BaseItem.h"
#include "core/items/WeaponType.h"
#include "core/maps/BaseMapInfo.h"
#include "core/maps/WarpPortalDatabase.h"
#include "core/rules/DamageElement.h"
#include "engine/core/text/Log.h"
#include "engine/platform/GameServices.h"
#include "tests/support/TestGame.h"

using namespace Talvaro;

TEST(GameInstance, StartsWithDefaultsAndOpensTheHomeScene)
{
	std::vector<std::string> lines;
	// The listener must be created before the game, because the lines counted at the end are
	// logged while TestGame is constructed.
	LogListener listener([&](LogLevel, const std::string &line) { lines.push_back(line); });
	TestGame game;
	EXPECT_EQ(game->scenes.ActiveName(), "Home");
	EXPECT_EQ(game->targetFrameRate, 30);

	GameInstance &instance = game.Game();
	EXPECT_EQ(instance.DefaultDamageElement()->DataId(), BaseGameData::MakeDataId(GameDataConst::DEFAULT_DAMAGE_ID));
	EXPECT_EQ(instance.DefaultDamageElement()->Title(), "Physical");
	EXPECT_EQ(instance.DefaultArmorType()->Title(), "Unknow Armor");
	EXPECT_EQ(instance.DefaultWeaponItem()->GetWeaponType(), instance.DefaultWeaponType());
	// The default weapon is registered like an ordinary item, which agrees with the one item
	// counted in the log line below.
	EXPECT_EQ(GameInstance::Items().Find(BaseGameData::MakeDataId("<DEFAULT_WEAPON>")), instance.defaultWeaponItem);
	EXPECT_TRUE(instance.GameplayRule() && instance.GetSocialSystemSetting() && instance.GetNetworkSetting());
	const std::vector<int> &expTree = instance.ExpTree();
	EXPECT_EQ(expTree, std::vector<int>{0});
	// Comparing addresses shows that repeated calls return the same vector, so callers may keep
	// the reference.
	EXPECT_EQ(&expTree, &instance.ExpTree());

	const auto countLogged = [&](std::string_view text)
	{ return std::ranges::count_if(lines, [&](const std::string &line) { return line.find(text) != line.npos; }); };
	EXPECT_EQ(countLogged("[DevExt] GameInstance - Awake"), 1);
	EXPECT_EQ(countLogged("[DevExt] GameInstance - LoadedGameData"), 1);
	EXPECT_EQ(countLogged("Game data: 0 attributes, 1 items"), 1);
}

TEST(GameInstanceTools, CurvesReplaceTheExperienceTablesOnRequest)
{
	for (const std::string calculates : {"true", "false"})
	{
		const std::string curve = R"({"minValue": 100, "maxValue": 1000, "growth": 2})";
		TestGame game({{"GameInstance.json", R"({"GameInstanceTools": {"maxLevel": 5, "expCalculator": )" + curve +
												 R"(, "calculateExp": )" + calculates + R"(},
				"GameInstance": {"homeScene": "Home", "expTree": [7], "socialSystemSetting": "Groups"}})"},
					   {"Groups.json", R"({"class": "SocialSystemSetting", "guildExpTree": [7], "guildMaxLevel": 5,
				"guildExpCalculator": )" + curve +
										   R"(, "guildCalculateExp": )" + calculates + "}"}});
		// With maxLevel 5 the curve yields four entries, one for each step from level 1 to 5. They
		// follow 100 + 900 * (i / 3)^2 for i = 0 to 3: 100, 200, 500 and 1000. Without the
		// calculate flag the listed table {7} stays.
		const auto expected = calculates == "true" ? std::vector{100, 200, 500, 1000} : std::vector{7};
		EXPECT_EQ(game.Game().ExpTree(), expected);
		EXPECT_EQ(game.Game().GetSocialSystemSetting()->guildExpTree, expected);
	}
}

TEST(GameInstance, ADuplicateDestroysItselfWithoutLoading)
{
	int loads = 0;
	LogListener listener([&](LogLevel, const std::string &line) { loads += line.find("Game data:") != line.npos; });
	// The home scene holds a second GameInstance with a database of its own, so a duplicate that
	// went on to load would log another "Game data:" line.
	TestGame game({{"scenes/Home.json", R"({"children": {"Game": {"GameInstance": {"gameDatabase": "Data"}}}})"},
				   {"Data.json", R"({"class": "GameDatabase"})"}});
	EXPECT_EQ(game->scenes.ActiveName(), "Home");
	EXPECT_EQ(game.App().scenes.All<GameInstance>(true), std::vector<GameInstance *>{&game.Game()});
	EXPECT_EQ(loads, 1);
}

TEST(GameInstance, CallbackReplacesTheHomeScene)
{
	TestPeer peer({{"scenes/Start.json", R"({"children": {"Game": {"GameInstance": {"homeScene": "Home"}}}})"},
				   {"scenes/Home.json", "{}"}});
	RegisterCore();
	int loads = 0;
	peer->scenes.LoadNow("Start");
	// The singleton exists once the scene is loaded, but the data finishes loading in later
	// frames, so the callback is set between the two. With a callback set, the configured home
	// scene is not opened.
	GameInstance::Singleton()->SetOnGameDataLoadedCallback([&] { ++loads; });
	peer.Frames(3);
	EXPECT_EQ(loads, 1);
	EXPECT_EQ(peer->scenes.ActiveName(), "Start");
}

TEST(GameInstance, UsesTheMobileHomeSceneOnMobile)
{
	const struct
	{
		bool isMobile;
		const char *mobileScene;
		const char *home;
	} cases[] = {{false, "Small", "Home"}, {true, "Small", "Small"}, {true, "", "Home"}};
	// The mobile scene counts only on mobile and only if it is named; an empty name falls back to
	// homeScene.
	for (const auto &c : cases)
	{
		TestGame game(
			{{"GameInstance.json",
			  std::string(R"({"GameInstance": {"homeScene": "Home", "homeMobileScene": ")") + c.mobileScene + R"("}})"},
			 {"scenes/Small.json", "{}"}},
			{.isMobile = c.isMobile});
		EXPECT_EQ(game->scenes.ActiveName(), c.home) << c.isMobile << c.mobileScene;
	}
}

TEST(GameInstance, ShowsAMessageWhenSignInFails)
{
	RegisterCore();
	TestPeer peer({{"scenes/Start.json", R"({"children": {"Game": {"GameInstance": {}}}})"}});
	std::string shown;
	peer->Get<UiServices>().showMessageDialog = [&](const MessageDialog &dialog)
	{ shown = dialog.title + "|" + dialog.description; };
	// The failure is queued before the scene loads, because the sign-in is requested during the
	// frames that follow.
	peer->Get<GameServices>().SimulateFailure(ServiceRequest::SignIn, ServiceStatus::NoConnection);
	peer->scenes.LoadNow("Start");
	peer.Frames(2);
	EXPECT_EQ(shown, "Login Fail|Exit Game");
}

TEST(GameInstance, BuildsLayerMasks)
{
	TestGame game;
	GameInstance &instance = game.Game();
	// -23 is ~0x16, which leaves out layers 1, 2 and 4. These stay excluded whatever layers are
	// configured.
	EXPECT_EQ(instance.GetTargetLayerMask(), -23);
	instance.nonTargetingLayers = {{8}, {9}};
	EXPECT_EQ(instance.GetTargetLayerMask(), ~(0x16 | 1 << 8 | 1 << 9));
	instance.characterLayer.Set(8);
	instance.itemDropLayer.Set(9);
	instance.buildingLayer.Set(10);
	instance.harvestableLayer.Set(31);
	instance.harvestableLayer.Set(0); // out of range: ignored
	instance.harvestableLayer.Set(32);
	// The rejected values 0 and 32 leave the earlier layer 31 in place. The shift is unsigned
	// because bit 31 is the sign bit of an int.
	EXPECT_EQ(instance.harvestableLayer.Mask(), 1u << 31);
	// Harvestables, buildings and characters can be damaged; the item drop layer 9 is not part of
	// the mask.
	EXPECT_EQ(instance.GetDamageableLayerMask(), static_cast<int>(1u << 31 | 1 << 10 | 1 << 8));
	// The building layer 10 stays in the build mask, while harvestables, drops and characters are
	// left out.
	EXPECT_EQ(instance.GetBuildLayerMask(), static_cast<int>(~(1u << 31 | 1 << 9 | 1 << 8 | 0x16)));
	EXPECT_EQ(instance.GetItemDropGroundDetectionLayerMask(), ~(1 << 9 | 1 << 8 | 0x16));
	// Spawn detection leaves out buildings only, besides the fixed layers, so characters and drops
	// still count as ground here.
	EXPECT_EQ(instance.GetMonsterSpawnGroundDetectionLayerMask(), ~(1 << 10 | 0x16));
}

TEST(GameInstance, RegistersEachAssetAndItsDependenciesOnce)
{
	// The two twins share a data id because the folder is not part of it, and the database lists
	// b/Twin first although a/Twin sorts before it. Clubs and Write are not listed and can be
	// reached only through the items that refer to them.
	TestGame game({
		{"GameInstance.json", R"({"GameInstance": {"gameDatabase": "Data", "homeScene": "Home"}})"},
		{"Data.json",
		 R"({"class": "GameDatabase", "items": ["b/Twin", "a/Twin", "Scroll", "Old"], "mapInfos": ["Here", "Nowhere"]})"},
		{"a/Twin.json", R"({"class": "WeaponItem", "maxStack": 9})"},
		{"b/Twin.json", R"({"class": "WeaponItem", "maxStack": 9, "weaponType": "Clubs"})"},
		{"Clubs.json", R"({"class": "WeaponType"})"},
		// A reference cycle: the scroll casts a skill that crafts the scroll.
		{"Scroll.json", R"({"class": "SkillItem", "usingSkill": "Write"})"},
		{"Write.json", R"({"class": "Skill", "skillType": "CraftItem", "itemCraft": {"craftingItem": "Scroll"}})"},
		{"Old.json",
		 R"({"class": "Item", "itemType": "Shield", "maxStack": 9, "increaseStats": {"baseStats": {"armor": 5}}})"},
		{"Loose.json", R"({"class": "JunkItem"})"},
		{"Here.json", R"({"class": "MapInfo", "scene": "Home"})"},
		{"Nowhere.json", R"({"class": "MapInfo"})"},
	});
	auto &twin = game.Data<BaseItem>("b/Twin");
	// The first twin listed keeps the id. Its stack size is corrected to 1 because weapons don't
	// stack, while the twin that lost the id keeps 9.
	EXPECT_EQ(GameInstance::Items().Find(twin.DataId()), &twin);
	EXPECT_EQ(twin.maxStack, 1);
	EXPECT_EQ(game.Data<BaseItem>("a/Twin").maxStack, 9); // never validated
	EXPECT_EQ(game.Data<BaseItem>("Old").maxStack, 1);    // corrected after the armor migration
	EXPECT_TRUE(GameInstance::WeaponTypes().Contains(BaseGameData::MakeDataId("Clubs")));
	EXPECT_TRUE(GameInstance::Skills().Contains(BaseGameData::MakeDataId("Write")));
	// Once a database is set, content that it neither lists nor refers to stays unregistered.
	EXPECT_FALSE(GameInstance::Items().Contains(BaseGameData::MakeDataId("Loose")));
	// Nowhere has no scene, so its id is not offered as a game map.
	EXPECT_EQ(game.Game().GetGameMapIds(), std::vector<std::string>{"Here"});
}

TEST(GameInstance, RegistersTemplatesAndPortals)
{
	// No game database is named here, yet the characters and entities are registered from the
	// contents alone.
	TestGame game({
		{"GameInstance.json", R"({"GameInstance": {"warpPortalDatabase": "Portals", "homeScene": "Home"}})"},
		{"Here.json", R"({"class": "MapInfo", "scene": "Home"})"},
		{"Portals.json", R"({"class": "WarpPortalDatabase", "maps": [
			{"mapInfo": "Here", "warpPortals": [{"position": [1, 0, 0]}]},
			{"warpPortals": [{"position": [9, 0, 0]}]},
			{"mapInfo": "Here", "warpPortals": [{"position": [2, 0, 0]}]}]})"},
		{"Knight.json", R"({"class": "PlayerCharacter"})"},
		{"Rat.json", R"({"class": "MonsterCharacter"})"},
		{"KnightEntity.json", R"({"TestPlayer": {"playerCharacters": ["Knight"]}})"},
		{"RatEntity.json", R"({"TestMonster": {"monsterCharacter": "Rat"}})"},
	});
	const auto &portals = GameInstance::MapWarpPortals();
	EXPECT_EQ(portals.Count(), 1u);
	// Both entries for Here are merged into one list, and the entry without a map is dropped.
	EXPECT_EQ(portals.Find("Here").size(), 2u);
	EXPECT_EQ(GameInstance::CharacterEntities().Count(), 2u);
	EXPECT_TRUE(GameInstance::PlayerCharacterEntities().Find(Content::TemplateId("KnightEntity")));
	EXPECT_TRUE(GameInstance::MonsterCharacterEntities().Find(Content::TemplateId("RatEntity")));
	EXPECT_TRUE(GameInstance::PlayerCharacters().Contains(BaseGameData::MakeDataId("Knight")));
	EXPECT_FALSE(GameInstance::PlayerCharacters().Contains(BaseGameData::MakeDataId("Rat")));
}
