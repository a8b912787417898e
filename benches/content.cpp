/*
 * Measures how long a peer takes to load thousands of linked assets compared with parsing their
 * JSON alone, and how fast the game's registries find an asset compared with a plain hash map. The
 * generated files serve both parts. After the load comparison a start scene is added to them, and
 * a second peer loads it to bring up the GameInstance behind the registries. That peer has to stay
 * alive during the lookups, which go through the current peer and use pointers to its assets.
 */
#include <unordered_map>

#include <fmt/core.h>

#include "benches/BenchReport.h"
#include "core/RegisterCore.h"
#include "core/actors/MonsterCharacter.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/content/Json.h"
#include "engine/core/text/Log.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

// The division rounds down, so one is added: 1,667 of each type make 5,001 assets.
constexpr int assetTypes = 3, assetsPerType = 5000 / assetTypes + 1;

// Typical items, skills and monsters that reference each other.
TestPeer::Files MakeAssets()
{
	TestPeer::Files files;
	for (int i = 0; i < assetsPerType; ++i)
	{
		// Doubled braces are literal ones to fmt, and {0} is the index. Sword 7 refers to Cut 7,
		// and Wolf 7 to both, so loading has references to resolve between all three types.
		files.emplace_back(
			fmt::format("items/Sword{}.json", i),
			fmt::format(R"({{"class": "WeaponItem", "title": "Sword {0}", "description": "The blade of rank {0}.",
	"sellPrice": {0}, "weight": 2, "maxDurability": 100, "maxSocket": 2, "requirement": {{"level": 3}},
	"damageAmount": {{"amount": {{"baseAmount": {{"min": 8, "max": 12}}, "amountIncreaseEachLevel": {{"min": 2, "max": 2}}}}}},
	"increaseSkillLevels": [{{"skill": "Cut{0}", "level": 1}}]}})",
						i));
		files.emplace_back(fmt::format("skills/Cut{}.json", i),
						   fmt::format(R"({{"class": "Skill", "title": "Cut {0}", "maxLevel": 10, "coolDownDuration": 3,
	"consumeMp": {{"baseAmount": 6, "amountIncreaseEachLevel": 1}}, "skillAttackType": "BasedOnWeapon",
	"isDebuff": true, "debuff": {{"duration": 4, "disallowMove": true}}}})",
									   i));
		files.emplace_back(fmt::format("monsters/Wolf{}.json", i),
						   fmt::format(R"({{"class": "MonsterCharacter", "title": "Wolf {0}", "defaultLevel": 3,
	"stats": {{"baseStats": {{"hp": 110, "mp": 50, "accuracy": 22, "evasion": 18, "moveSpeed": 5.5, "atkSpeed": 1}}}},
	"monsterSkills": [{{"skill": "Cut{0}", "level": 1, "useRate": 0.3}}],
	"randomItems": [{{"item": "Sword{0}", "amount": 1, "dropRate": 0.5}}]}})",
									   i));
	}
	return files;
}

// Looks up through the current peer, as the game does. Sorting the hashed ids makes the access order random.
template <class Value> void CompareLookups(BenchReport &report, const char *name, Registry<int, Value *> &(*registry)())
{
	std::vector<int> ids;
	std::unordered_map<int, Value *> bare;
	for (const auto &[id, value] : registry())
	{
		ids.push_back(id);
		bare.emplace(id, value);
	}
	std::sort(ids.begin(), ids.end());
	report.Compare(
		name, 2.0,
		[&]
		{
			for (int round = 0; round < 20; ++round)
				for (const int id : ids)
					DoNotOptimize(registry().Find(id));
		},
		[&]
		{
			for (int round = 0; round < 20; ++round)
				for (const int id : ids)
					DoNotOptimize(bare.find(id)->second);
		});
}

}

int main()
{
	RegisterCore();
	SetLogLevel(LogLevel::Warning);
	BenchReport report;
	TestPeer::Files files = MakeAssets();

	report.Compare(
		"load 5,000 assets vs. parse their JSON", 3.0,
		[&]
		{
			// The peer is created and destroyed inside the measured work, so each run loads from
			// scratch.
			TestPeer peer(files);
			DoNotOptimize(peer->content.All<Asset>().size());
		},
		[&]
		{
			for (const auto &[name, text] : files)
				DoNotOptimize(Json::Parse(text)->Members().size());
		},
		7);

	// Added only now, so that the scene is not part of the load comparison.
	files.emplace_back("scenes/Start.json", R"({"children": {"Game": {"GameInstance": {}}}})");
	TestPeer peer(files);
	peer->scenes.LoadNow("Start");
	peer.Frame();
	CompareLookups(report, "item lookup by data id vs. unordered_map", GameInstance::Items);
	CompareLookups(report, "skill lookup vs. unordered_map", GameInstance::Skills);
	CompareLookups(report, "monster lookup vs. unordered_map", GameInstance::MonsterCharacters);
	return report.Status();
}
