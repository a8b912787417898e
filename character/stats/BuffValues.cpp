/*
 * Evaluates a Buff at a given level and stores the results, so that code summing a character's
 * buffs can read ready values.
 */
#include "character/stats/BuffValues.h"

#include "core/skills/Buff.h"

namespace Talvaro
{

using namespace BuffExtension;

const BuffValues BuffValues::Empty;

BuffValues::BuffValues(const Buff &buff, short level)
	: duration(GetDuration(buff, level)), recoveryHp(GetRecoveryHp(buff, level)),
	  recoveryMp(GetRecoveryMp(buff, level)), recoveryPirodo(GetRecoveryPirodo(buff, level)),
	  recoveryFood(GetRecoveryFood(buff, level)), recoveryWater(GetRecoveryWater(buff, level)),
	  damageOverTimes(GetDamageOverTimes(buff, level))
{
	increaseStats = GetIncreaseStats(buff, level);
	increaseStatsRate = GetIncreaseStatsRate(buff, level);
	increaseAttributes = GetIncreaseAttributes(buff, level);
	increaseAttributesRate = GetIncreaseAttributesRate(buff, level);
	increaseResistances = GetIncreaseResistances(buff, level);
	increaseArmors = GetIncreaseArmors(buff, level);
	increaseDamages = GetIncreaseDamages(buff, level);
	// Must stay last, because it runs on the increase members assigned above. Those belong to the
	// base struct, so the initialiser list cannot set them.
	UpdateDerivedValues();
}

}
