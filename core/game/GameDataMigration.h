#pragma once

#include <vector>

#include "core/rules/Amounts.h"

// Older assets kept one armor value among their stats; today armor is an amount for each damage element. These move
// such a value to an entry without element and tell whether there was one.
namespace Talvaro
{

struct Buff;
struct CharacterStats;
struct CharacterStatsIncremental;

namespace GameDataMigration
{

bool MigrateArmor(CharacterStats &stats, std::vector<ArmorAmount> &armors);
bool MigrateArmor(CharacterStatsIncremental &increaseStats, std::vector<ArmorIncremental> &increaseArmors);
bool MigrateBuffArmor(Buff &buff);

}

}
