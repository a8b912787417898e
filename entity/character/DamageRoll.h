#pragma once

#include "core/rules/AmountMap.h"
#include "core/rules/CombatAmountType.h"

namespace Talvaro
{

class BaseGameplayRule;
class ICharacterEntity;
class Random;

// The outcome of one attack on a character.
struct DamageRoll
{
	CombatAmountType type = CombatAmountType::Miss;
	int damage = 0;
};

// Draws critical, hit and block, in this order, then each element's amount, and applies resistance and armor. A
// critical hit never misses. Damage without an attacking character is never critical, missed or blocked.
DamageRoll RollDamage(BaseGameplayRule &rule, Random &random, ICharacterEntity *attacker, ICharacterEntity &receiver,
					  const DamageAmounts &damageAmounts);

}
