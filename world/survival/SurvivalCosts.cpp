#include "world/survival/SurvivalCosts.h"

#include <algorithm>

#include "core/util/Saturate.h"
#include "entity/character/BaseCharacterEntity.h"

namespace Talvaro
{

namespace
{

int Drained(int value, int amount)
{
	return std::max(SaturatingAdd(value, -std::int64_t{amount}), 0);
}

}

void AddFatigue(BaseCharacterEntity &character, int amount)
{
	character.SetCurrentPirodo(
		std::max(std::min(SaturatingAdd(character.CurrentPirodo(), amount), character.MaxPirodo()), 0));
}

void PayFightingCost(BaseCharacterEntity &attacker, int damage)
{
	const int effort = static_cast<int>(damage * 0.05);
	attacker.SetCurrentMp(Drained(attacker.CurrentMp(), effort));
	attacker.SetCurrentFood(Drained(attacker.CurrentFood(), effort));
	attacker.SetCurrentWater(Drained(attacker.CurrentWater(), static_cast<int>(damage * 0.01)));
	AddFatigue(attacker, effort);
}

void PayHarvestingCost(BaseCharacterEntity &harvester, int damage)
{
	const int effort = static_cast<int>(damage * 0.25);
	harvester.SetCurrentMp(Drained(harvester.CurrentMp(), effort));
	AddFatigue(harvester, effort);
}

}
