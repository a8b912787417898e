#include "core/game/GameDataMigration.h"

#include <utility>

#include "character/stats/CharacterStats.h"
#include "core/skills/Buff.h"

namespace Talvaro::GameDataMigration
{

bool MigrateArmor(CharacterStats &stats, std::vector<ArmorAmount> &armors)
{
	if (stats.armor == 0.0f)
		return false;
	armors.push_back({nullptr, std::exchange(stats.armor, 0.0f)});
	return true;
}

bool MigrateArmor(CharacterStatsIncremental &increaseStats, std::vector<ArmorIncremental> &increaseArmors)
{
	float &base = increaseStats.baseStats.armor;
	float &eachLevel = increaseStats.statsIncreaseEachLevel.armor;
	if (base == 0.0f && eachLevel == 0.0f)
		return false;
	increaseArmors.push_back({nullptr, {std::exchange(base, 0.0f), std::exchange(eachLevel, 0.0f)}});
	return true;
}

bool MigrateBuffArmor(Buff &buff)
{
	return MigrateArmor(buff.increaseStats, buff.increaseArmors);
}

}
