#include "entity/character/DamageRoll.h"

#include <algorithm>

#include "core/rules/BaseGameplayRule.h"
#include "core/util/MinMaxFloat.h"
#include "engine/core/math/Random.h"

namespace Talvaro
{

DamageRoll RollDamage(BaseGameplayRule &rule, Random &random, ICharacterEntity *attacker, ICharacterEntity &receiver,
					  const DamageAmounts &damageAmounts)
{
	bool isCritical = false, isBlocked = false;
	if (attacker)
	{
		isCritical = random.Value() <= rule.GetCriticalChance(*attacker, receiver);
		if (!isCritical && random.Value() > rule.GetHitChance(*attacker, receiver))
			return {};
		isBlocked = random.Value() <= rule.GetBlockChance(*attacker, receiver);
	}

	float total = 0.0f;
	for (const auto &[element, range] : damageAmounts)
		total += std::max(rule.GetDamageReducedByResistance(receiver, range.Random(), element), 0.0f);
	if (isCritical)
		total = rule.GetCriticalDamage(*attacker, receiver, total);
	if (isBlocked)
		total = rule.GetBlockDamage(*attacker, receiver, total);

	constexpr float MaxDamage = 2e9f; // fits an int
	const CombatAmountType type = isBlocked    ? CombatAmountType::BlockedDamage
								  : isCritical ? CombatAmountType::CriticalDamage
											   : CombatAmountType::NormalDamage;
	return {type, static_cast<int>(std::clamp(total, 0.0f, MaxDamage))};
}

}
