/*
 * Measures how much the character code costs beyond the bare work it has to do: reading a cached
 * stat, rebuilding the stat cache and adding an item to a nearly full bag. Each measurement is
 * compared with a plain loop over the same or similar data, and the ratio has a limit of 3. The
 * game data is built in memory, and one hero made from it passes through all three comparisons, so
 * their order matters. The report collects the results and supplies the exit status.
 */
#include <array>
#include <bit>
#include <memory>
#include <vector>

#include "benches/BenchReport.h"
#include "character/inventory/Inventory.h"
#include "character/records/PlayerCharacterData.h"
#include "character/stats/CharacterDataCache.h"
#include "character/stats/StatValues.h"
#include "core/RegisterCore.h"
#include "core/game/GameInstance.h"
#include "core/util/GenericUtils.h"
#include "engine/core/text/Log.h"
#include "tests/support/SmallGame.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

// A small game as JSON files. The name before ".json" is the id by which the other files and IdOf
// refer to an entry, so renaming one means changing its references too.
TestPeer::Files GameData()
{
	TestPeer::Files files = {
		{"GameInstance.json", R"({"GameInstance": {"inventorySystem": "LimitSlots"}})"},
		{"Strength.json", R"({"class": "Attribute", "statsIncreaseEachLevel": {"hp": 10}})"},
		{"Wits.json", R"({"class": "Attribute", "statsIncreaseEachLevel": {"mp": 5}})"},
		{"Fire.json", R"({"class": "DamageElement"})"},
		{"Stone.json", R"({"class": "JunkItem", "maxStack": 20, "weight": 1})"},
		{"Head.json", R"({"class": "ArmorType"})"},
		{"Piece.json", R"({"class": "ArmorItem", "armorType": "Head", "equipPosition": "Head", "maxSocket": 2,
			"increaseStats": {"baseStats": {"hp": 5, "evasion": 1}},
			"increaseAttributes": [{"attribute": "Strength", "amount": 2}],
			"increaseResistances": [{"damageElement": "Fire", "amount": 0.01}],
			"armorAmount": {"damageElement": "Fire", "amount": 4}})"},
		{"Ruby.json", R"({"class": "SocketEnhancerItem", "socketEnhanceEffect": {"stats": {"mp": 4}}})"},
		{"Potion.json", R"({"class": "PotionItem", "buff": {"duration": 5,
			"increaseStats": {"baseStats": {"hp": 7}}, "increaseDamages": [{"damageElement": "Fire",
			"amount": {"baseAmount": {"min": 1, "max": 2}}}]}})"},
	};
	// Becomes the inside of Hero's skill list: "Skill0", "Skill1" and so on, with a comma before
	// each name but the first.
	std::string skills;
	for (int i = 0; i < 20; ++i)
	{
		const std::string name = "Skill" + std::to_string(i);
		files.emplace_back(name + ".json", R"({"class": "Skill", "skillType": "Passive", "maxLevel": 9,
			"buff": {"increaseStats": {"baseStats": {"accuracy": 1}},
				"increaseAttributes": [{"attribute": "Wits", "amount": 1}]}})");
		skills += (i ? ", \"" : "\"") + name + "\"";
	}
	files.emplace_back("Hero.json", R"({"class": "PlayerCharacter", "skills": [)" + skills + R"(],
		"attributes": [{"attribute": "Strength", "amount": 5}, {"attribute": "Wits", "amount": 5}],
		"stats": {"baseStats": {"hp": 100, "mp": 50, "weightLimit": 1000, "slotLimit": 200}}})");
	return files;
}

// Gives the hero 12 armor pieces, 20 passive skills and 10 potion buffs. The pieces go straight
// into the list, so a dozen can share one equip position.
void MakeHero(PlayerCharacterData &hero)
{
	hero.SetDataId(IdOf("Hero"));
	hero.SetLevel(10);
	for (int i = 0; i < 12; ++i)
	{
		hero.equipItems.Add(CharacterItem::Create(IdOf("Piece")));
		// Two rubies fill both sockets that Piece allows.
		hero.equipItems[i]->sockets = {IdOf("Ruby"), IdOf("Ruby")};
	}
	for (int i = 0; i < 20; ++i)
		hero.skills.Add(CharacterSkill::Create(IdOf("Skill" + std::to_string(i)), 5));
	for (int i = 0; i < 10; ++i)
		hero.buffs.Add(CharacterBuff::Create(BuffType::PotionBuff, IdOf("Potion"), 1));
}

void ReadTotals(BenchReport &report, ICharacterData &hero)
{
	struct Plain
	{
		int maxHp;
	};
	// The plain value lives on the heap, so that reading it is a real memory access. Fetching it
	// also builds the cache before the timing starts.
	const auto plain = std::make_unique<Plain>(Plain{CharacterDataCacheManager::GetCaches(hero).MaxHp});
	const auto read = [](auto &&value)
	{
		// A single read is too short to time, and DoNotOptimize keeps the compiler from dropping
		// the repeated ones.
		for (int i = 0; i < 1000000; ++i)
			DoNotOptimize(value());
	};
	report.Compare(
		"cached stat read / plain field read", 3.0,
		[&] { read([&] { return CharacterDataCacheManager::GetCaches(hero).MaxHp; }); },
		[&] { read([&] { return plain->maxHp; }); });
}

void Rebuild(BenchReport &report, PlayerCharacterData &hero)
{
	// Pointers into the hero's equipment, skills and buffs, which must not change while they are
	// in use. There are 12 × 2 + 20 + 10 = 54 of them.
	std::vector<const StatValues *> sources;
	for (const auto &item : hero.equipItems)
	{
		sources.push_back(&item->GetEquipmentValues()->fromItem);
		sources.push_back(&item->GetEquipmentValues()->fromSockets);
	}
	for (const auto &skill : hero.skills)
		sources.push_back(&skill->GetPassiveBuff());
	for (const auto &buff : hero.buffs)
		sources.push_back(&buff->GetValues());

	// The same numbers in plain arrays: stats, their rates, and a slot for every attribute, element and skill.
	constexpr std::size_t statCount = sizeof(CharacterStats) / sizeof(float);
	using Stats = std::array<float, statCount>;
	struct PlainSource
	{
		Stats flat, rate;
		std::vector<std::pair<std::size_t, float>> amounts, attributes;
	};
	std::vector<PlainSource> plainSources;
	std::vector<const void *> keys;
	std::vector<Stats> statsByKey;
	for (const StatValues *values : sources)
	{
		PlainSource &source = plainSources.emplace_back(PlainSource{
			std::bit_cast<Stats>(values->increaseStats), std::bit_cast<Stats>(values->increaseStatsRate), {}, {}});
		// Gives each attribute, element or skill the next free slot when first seen and the same
		// slot after that. All three kinds share one numbering. The search is linear but runs
		// before the timing.
		const auto slotOf = [&](const void *key)
		{
			if (std::ranges::find(keys, key) == keys.end())
				keys.push_back(key);
			return static_cast<std::size_t>(std::ranges::find(keys, key) - keys.begin());
		};
		for (const auto &[attribute, amount] : values->increaseAttributes)
			source.attributes.emplace_back(slotOf(attribute), amount);
		for (const ElementAmounts *amounts : {&values->increaseResistances, &values->increaseArmors})
			for (const auto &[element, amount] : *amounts)
				source.amounts.emplace_back(slotOf(element), amount);
		// Both ends of the damage range go to the same slot. The sum means nothing, but it costs
		// the same two additions.
		for (const auto &[element, amount] : values->increaseDamages)
			source.amounts.insert(source.amounts.end(), {{slotOf(element), amount.min}, {slotOf(element), amount.max}});
		for (const auto &[skill, level] : values->increaseSkills)
			source.amounts.emplace_back(slotOf(skill), level);
	}
	statsByKey.assign(keys.size(), Stats{10.0f, 5.0f});

	report.Compare(
		"stat cache rebuild / plain sums", 3.0,
		[&]
		{
			for (int i = 0; i < 1000; ++i)
			{
				// Without the mark, GetCaches would return the totals it already has, and no
				// rebuild would be timed.
				CharacterDataCacheManager::MarkToMakeCaches(hero);
				DoNotOptimize(CharacterDataCacheManager::GetCaches(hero).MaxHp);
			}
		},
		[&]
		{
			for (int i = 0; i < 1000; ++i)
			{
				Stats total{};
				// Slots from slotOf index this array, so the sources may have at most 32 distinct
				// keys.
				std::array<float, 32> amounts{};
				for (const PlainSource &source : plainSources)
				{
					for (const auto &[slot, amount] : source.attributes)
					{
						amounts[slot] += amount;
						for (std::size_t k = 0; k < statCount; ++k)
							total[k] += statsByKey[slot][k] * amount;
					}
					// The rate applies to the total so far, without this source's flat part: a
					// total of 100 with flat 5 and rate 0.1 becomes 115. The order of the sources
					// therefore affects the result.
					for (std::size_t k = 0; k < statCount; ++k)
						total[k] += source.flat[k] + total[k] * source.rate[k];
					// Kept apart from the stats, since these amounts add up by slot and no rate
					// applies to them.
					for (const auto &[slot, amount] : source.amounts)
						amounts[slot] += amount;
				}
				DoNotOptimize(amounts);
				DoNotOptimize(total);
			}
		});
}

void AddItems(BenchReport &report, PlayerCharacterData &hero)
{
	// The list needs an entry for each of the hero's 200 slots before they can be set by index.
	FillEmptySlots(hero, true);
	// Slots 0 to 198 are taken by pieces that a stone can't stack with, which leaves the last slot
	// as the one place for it.
	for (int i = 0; i < 199; ++i)
		hero.nonEquipItems.Set(i, CharacterItem::Create(IdOf("Piece")));
	const auto stone = CharacterItem::Create(IdOf("Stone"));
	report.Compare(
		"item insertion into 200 slots / linear scan", 3.0,
		[&]
		{
			for (int i = 0; i < 1000; ++i)
			{
				IncreaseItems(hero, stone);
				// Empties the last slot so that each round starts alike. Otherwise the stones
				// would stack up to their limit of 20 and then find no room.
				hero.nonEquipItems.Set(199, CharacterItem::Empty());
			}
		},
		[&]
		{
			for (int i = 0; i < 1000; ++i)
			{
				// The least an insertion could do: look at each slot once.
				int amount = 0;
				for (const auto &item : hero.nonEquipItems)
					amount += item->amount;
				DoNotOptimize(amount);
			}
		});
}

}

int main()
{
	SetLogLevel(LogLevel::Warning);
	RegisterCore();
	TestPeer peer(GameData());
	peer.Make<GameInstance>("GameInstance").SetOnGameDataLoadedCallback([] {});
	// The frame lets the game instance load its data, which the hero's ids refer to.
	peer.Frame();
	PlayerCharacterData hero;
	MakeHero(hero);

	BenchReport report;
	ReadTotals(report, hero);
	Rebuild(report, hero);
	// Last, because it fills the bag of the hero that the other two measure.
	AddItems(report, hero);
	return report.Status();
}
