#include <unordered_map>

#include <fmt/core.h>

#include "benches/Figures.h"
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

constexpr int Kinds = 3, Each = 5000 / Kinds + 1;

// Items, skills and monsters of the usual size, which refer to each other.
TestPeer::Files MakeAssets()
{
	TestPeer::Files files;
	for (int i = 0; i < Each; ++i)
	{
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

// As the game does it: through the peer that is being advanced. In an order that no cache can guess.
template <class Value> void CompareLookUps(Figures &figures, const char *name, Registry<int, Value *> &(*registry)())
{
	std::vector<int> ids;
	std::unordered_map<int, Value *> bare;
	for (const auto &[id, value] : registry())
	{
		ids.push_back(id);
		bare.emplace(id, value);
	}
	std::sort(ids.begin(), ids.end());
	figures.Compare(
		name, 2.0,
		[&]
		{
			for (int round = 0; round < 20; ++round)
				for (const int id : ids)
					Use(registry().Find(id));
		},
		[&]
		{
			for (int round = 0; round < 20; ++round)
				for (const int id : ids)
					Use(bare.find(id)->second);
		});
}

}

int main()
{
	RegisterCore();
	SetLogLevel(LogLevel::Warning);
	Figures figures;
	TestPeer::Files files = MakeAssets();

	figures.Compare(
		"loading 5,000 assets to parsing their files", 3.0,
		[&]
		{
			TestPeer peer(files);
			Use(peer->content.All<Asset>().size());
		},
		[&]
		{
			for (const auto &[name, text] : files)
				Use(Json::Parse(text)->Members().size());
		},
		7);

	files.emplace_back("scenes/Start.json", R"({"children": {"Game": {"GameInstance": {}}}})");
	TestPeer peer(files);
	peer->scenes.LoadNow("Start");
	peer.Frame();
	CompareLookUps(figures, "finding an item by its id to a bare hash look-up", GameInstance::Items);
	CompareLookUps(figures, "finding a skill", GameInstance::Skills);
	CompareLookUps(figures, "finding a monster", GameInstance::MonsterCharacters);
	return figures.Status();
}
