#pragma once

#include <algorithm>
#include <ctime>
#include <string>
#include <vector>

#include "benches/BenchReport.h"
#include "entity/character/CharacterRecoveryComponent.h"
#include "entity/character/CharacterSkillAndBuffComponent.h"
#include "tests/support/CombatWorld.h"

namespace Talvaro
{

// One second of the recovery tick and the skill-and-buff tick at a server's 30 frames, including the frames in which
// they only count time: characters without buffs and cooldowns against characters with ten of each. A guest owns them
// all, so list changes are encoded for it. The rest of the frame is not timed.
inline void CompareCharacterTicks(BenchReport &report)
{
	constexpr int characters = 200, effects = 10, framesPerSecond = 30, runs = 31;
	TestPeer::Files files{{"Rule.json", R"({"class": "DefaultGameplayRule", "foodDecreasePerSeconds": 0.0005,
		"waterDecreasePerSeconds": 0.001})"}};
	for (int i = 0; i < effects; ++i)
		files.emplace_back("Aura" + std::to_string(i) + ".json", R"({"class": "Skill", "skillBuffType": "BuffToUser",
			"buff": {"duration": 1000, "recoveryHp": 1000, "increaseStats": {"baseStats": {"evasion": 1}}}})");
	CombatWorld world({.files = files, .isServerOnly = true});
	auto &guest = world.Join();

	std::vector<IGameEntityComponent *> idle, loaded;
	for (int i = 0; i < 2 * characters; ++i)
	{
		auto &hero = world.AddHero(guest, {static_cast<float>(i % 20) * 2.0f, 0.0f, static_cast<float>(i / 20) * 2.0f});
		for (int effect = 0; i % 2 && effect < effects; ++effect)
		{
			const std::int32_t skill = IdOf("Aura" + std::to_string(effect));
			hero.ApplyBuff(skill, BuffType::SkillBuff, 1, &hero);
			const auto usage = CharacterSkillUsage::Create(SkillUsageType::Skill, skill);
			usage->coolDownRemainsDuration = 1000.0f;
			hero.SkillUsages().Add(usage);
		}
		auto &group = i % 2 ? loaded : idle;
		group.push_back(hero.Get<CharacterSkillAndBuffComponent>());
		group.push_back(hero.Get<CharacterRecoveryComponent>());
	}

	const auto measureSecond = [&](const std::vector<IGameEntityComponent *> &components)
	{
		world.Run(1.0f / framesPerSecond, 1.0f / framesPerSecond); // sends the changes and sets the frame time
		const std::clock_t start = std::clock();
		for (int frame = 0; frame < framesPerSecond; ++frame)
			for (IGameEntityComponent *component : components)
				component->EntityUpdate();
		return static_cast<double>(std::clock() - start);
	};
	std::vector<double> ratios;
	for (int run = 0; run < runs; ++run)
	{
		const double idleTime = measureSecond(idle);
		ratios.push_back(idleTime / measureSecond(loaded));
	}
	std::ranges::nth_element(ratios, ratios.begin() + runs / 2);
	report.Add("ticks of an idle character to one with 10 buffs, cooldowns", ratios[runs / 2], 0.1);
}

}
