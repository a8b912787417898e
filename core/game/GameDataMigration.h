#pragma once

#include <vector>

#include "core/rules/Amounts.h"

// Legacy assets store a single armor value in their stats; armor is now per damage element. These functions move the
// legacy value to an entry for the default element and return whether there was one.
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
