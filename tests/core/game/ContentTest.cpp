#include <gmock/gmock.h>

#include "apps/all_classes/AllClasses.h"
#include "core/actors/PlayerCharacter.h"
#include "core/game/CheckGameData.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemTables.h"
#include "core/maps/BaseMapInfo.h"
#include "core/rules/Attribute.h"
#include "core/rules/DamageElement.h"
#include "tests/support/TestPeer.h"
#include "world/npcs/CheckNpcs.h"

using namespace Talvaro;

// Boots the shipped content headless, from the first scene to the home scene.
TEST(Content, StartsTheGame)
{
	RegisterAllClasses();
	TestPeer peer(TestPeer::GameContent());
	ASSERT_TRUE(peer->scenes.LoadNow("Start"));
	peer.Run(1.0);
	EXPECT_EQ(peer->scenes.ActiveName(), GameInstance::Singleton()->HomeSceneName());
	EXPECT_TRUE(peer->content.Problems().empty());

	for (const BaseItem *item : peer->content.All<BaseItem>())
		EXPECT_EQ(GameInstance::Items().Find(item->DataId()), item) << item->Name();
	// An attribute reset skips the first attribute.
	EXPECT_EQ(GameInstance::Attributes().begin()->second->Id(), "Age");
	// Without these a character would lose health constantly, or be unable to spend points or carry items.
	for (const auto &[id, player] : GameInstance::PlayerCharacters())
	{
		SCOPED_TRACE(player->Name());
		const CharacterStats stats = player->GetCharacterStats(1);
		for (const float stat : {stats.pirodo, stats.food, stats.water, stats.weightLimit, stats.hp})
			EXPECT_GE(stat, 100);
		EXPECT_GE(player->GetCharacterAttributes(1).Get(GameInstance::Attributes().begin()->second), 100);
		EXPECT_NE(player->StartMap(), nullptr);
	}
}

// One mistake in each file, and next to it what the check says.
TEST(Content, NamesEachMistake)
{
	RegisterAllClasses();
	const std::string item = R"({"class": "BuildingItem", "title": "Kit", "icon": "Dot", "buildingEntity": )";
	const std::pair<std::string, std::string> good[] = {
		{"Dot.json", R"({"class": "Picture"})"},
		{"Nail.json", R"({"class": "JunkItem", "title": "Nail", "icon": "Dot"})"},
		{"Boar.json", R"({"class": "MonsterCharacter", "stats": {"baseStats": {"hp": 9}}})"},
		{"Chest.json", R"({"BuildingEntity": {"dataId": 7}})"},
		{"ChestKit.json", item + "\"Chest\"}"},
		{"SpareKit.json", item + "\"Chest\"}"},
		{"Stool.json", R"({"BuildingEntity": {"dataId": 8}})"},
		{"Errand.json", R"({"class": "Quest", "rewardItems": [{"item": "Nail", "amount": 1}], "tasks": [
			{"monsterCharacterAmount": {"monster": "Boar", "amount": 1}},
			{"taskType": "CollectItem", "itemAmount": {"item": "Nail", "amount": 1}}]})"},
	};
	const struct
	{
		std::string file, text, problem;
	} bad[] = {
		{"Shape.json", R"({"class": "Picture", "shape": "Naill"})", "shape: no Shape \"Naill\""},
		{"File.json", R"({"class": "Picture", "file": "Nail.png"})", "file: no such file"},
		{"Icon.json", R"({"class": "JunkItem", "title": "Peg"})", "icon: not set"},
		{"Title.json", R"({"class": "JunkItem", "icon": "Dot"})", "title: no English title"},
		{"Hp.json", R"({"class": "MonsterCharacter", "stats": {"baseStats": {"accuracy": 9}}})", "stats: no \"hp\""},
		{"Kind.json", R"({"class": "Quest", "tasks": [{"itemAmount": {"item": "Nail", "amount": 1}}]})",
		 "tasks[0]: a KillMonster task, the default taskType, needs"},
		{"Amount.json", R"({"class": "Quest", "tasks": [{"taskType": "CollectItem", "itemAmount": {"item": "Nail"}}]})",
		 "tasks[0]: a CollectItem task needs"},
		{"Reward.json", R"({"class": "Quest", "rewardItems": [{"item": "Nail"}]})",
		 "rewardItems[0]: no item or no amount"},
		{"Bench.json", R"({"WorkbenchEntity": {"dataId": 8, "itemCrafts": [
			{"craftingItem": "Nail", "craftRequirements": [{"item": "Nail", "amount": 1}]}]}})",
		 "Nail is an ingredient of its own recipe"},
		{"BenchKit.json", item + "\"Bench\"}", "Bench's dataId, 8, is also that of the building of StoolKit"},
		{"StoolKit.json", item + "\"Stool\"}", "Stool's dataId, 8, is also that of the building of BenchKit"},
	};
	TestPeer::Files files(std::begin(good), std::end(good));
	for (const auto &c : bad)
		files.emplace_back(c.file, c.text);
	TestPeer peer(files);
	peer->content.LoadAll();
	CheckGameData(*peer);
	CheckNpcs(*peer);
	std::map<std::string, std::vector<std::string>> problems;
	for (const ContentProblem &problem : peer->content.Problems())
		problems[problem.file].push_back(problem.ToString());
	for (const auto &c : bad)
		EXPECT_THAT(problems[c.file], testing::ElementsAre(testing::HasSubstr(c.problem))) << c.file;
	EXPECT_EQ(problems.size(), std::size(bad));
}
