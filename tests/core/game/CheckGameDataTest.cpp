#include "core/game/CheckGameData.h"

#include <gtest/gtest.h>

#include "core/RegisterCore.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

TEST(CheckGameData, ReportsEachErrorOnce)
{
	RegisterCore();
	TestPeer peer({
		{"Game.json", R"({"GameInstance": {"gameplayRule": "Rule", "expTree": [5], "homeScene": "Home"}})"},
		{"Rule.json", R"({"class": "DefaultGameplayRule"})"},
		{"a/Sword.json", R"({"class": "WeaponItem", "maxStack": 20, "itemRefine": "Common"})"},
		{"b/Sword.json", R"({"class": "JunkItem", "maxStack": 20})"},
		{"Sword.json", R"({"class": "WeaponType"})"},
		{"Moon.json", R"({"class": "MapInfo", "scene": "Moon"})"},
		{"Common.json", R"({"class": "ItemRefine", "levels": [{"requireItems": [{"item": "a/Sword", "amount": 1}]}]})"},
	});
	peer->content.LoadAll();
	ASSERT_TRUE(peer->content.Problems().empty());
	CheckGameData(*peer);
	std::string text;
	for (const ContentProblem &problem : peer->content.Problems())
		text += problem.ToString() + "\n";
	EXPECT_EQ(peer->content.Problems().size(), 5u) << text;
	for (const char *part : {"a/Sword.json", "maxStack: 20 is invalid", "corrected to 1", "b/Sword.json", "of a/Sword",
							 "GameInstance.defaultDamageElement: not set", "no scene \"Moon\"",
							 "itemRefine: Common requires the item itself"})
		EXPECT_NE(text.find(part), text.npos) << part << " is not in\n" << text;
}
