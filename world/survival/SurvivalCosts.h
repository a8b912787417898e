#pragma once

// Server: what effort costs a character. Fractions are dropped, and every value stays within its limits.
namespace Talvaro
{

class BaseCharacterEntity;

void AddFatigue(BaseCharacterEntity &character, int amount);
// Mp, food and fatigue of 5% of the damage, and water of 1%.
void PayFightingCost(BaseCharacterEntity &attacker, int damage);
// Mp and fatigue of 25% of the damage.
void PayHarvestingCost(BaseCharacterEntity &harvester, int damage);

}
