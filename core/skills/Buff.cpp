/*
 * Reads a buff's values at a given level. Buff itself holds only level-dependent settings, and the
 * BuffExtension functions turn them into plain numbers or amount maps, keeping no state between
 * calls. Single values and character stats come straight from the setting's own lookup, while the
 * lists of attributes, resistances, armors and damages are folded into a fresh map by
 * GameDataHelpers. The disallow flags, the hide and footstep flags and the effects don't depend on
 * the level, so they have no function here.
 */
#include "core/skills/Buff.h"

#include "core/rules/GameDataHelpers.h"
#include "core/scene/PoolDescriptor.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Buff::Describe(ClassInfo<Buff> &c)
{
	// The list names members by pointer, so renaming or removing a field of Buff means changing it
	// here too, and a new field stays unknown to the description until it is added.
	c.Fields<&Buff::duration, &Buff::recoveryHp, &Buff::recoveryMp, &Buff::recoveryPirodo, &Buff::recoveryFood,
			 &Buff::recoveryWater, &Buff::increaseStats, &Buff::increaseStatsRate, &Buff::increaseAttributes,
			 &Buff::increaseAttributesRate, &Buff::increaseResistances, &Buff::increaseArmors, &Buff::increaseDamages,
			 &Buff::damageOverTimes, &Buff::disallowMove, &Buff::disallowAttack, &Buff::disallowUseSkill,
			 &Buff::disallowUseItem, &Buff::isHide, &Buff::muteFootstepSound, &Buff::effects>();
}

namespace BuffExtension
{

float GetDuration(const Buff &buff, short level)
{
	return buff.duration.GetAmount(level);
}
// The result is the total for the whole buff, not a rate per second: 50 HP on a buff of 10 seconds
// averages 5 HP per second. The same holds for the other recovery values.
int GetRecoveryHp(const Buff &buff, short level)
{
	return buff.recoveryHp.GetAmount(level);
}
int GetRecoveryMp(const Buff &buff, short level)
{
	return buff.recoveryMp.GetAmount(level);
}
int GetRecoveryPirodo(const Buff &buff, short level)
{
	return buff.recoveryPirodo.GetAmount(level);
}
int GetRecoveryFood(const Buff &buff, short level)
{
	return buff.recoveryFood.GetAmount(level);
}
int GetRecoveryWater(const Buff &buff, short level)
{
	return buff.recoveryWater.GetAmount(level);
}

CharacterStats GetIncreaseStats(const Buff &buff, short level)
{
	return buff.increaseStats.GetCharacterStats(level);
}

CharacterStats GetIncreaseStatsRate(const Buff &buff, short level)
{
	return buff.increaseStatsRate.GetCharacterStats(level);
}

AttributeAmounts GetIncreaseAttributes(const Buff &buff, short level)
{
	AttributeAmounts result;
	// The factor 1.0f leaves the amounts for the level unscaled; the other list lookups below pass
	// the same factor.
	GameDataHelpers::CombineAttributes(result, buff.increaseAttributes, level, 1.0f);
	return result;
}

AttributeAmounts GetIncreaseAttributesRate(const Buff &buff, short level)
{
	// Kept in a map of its own, since rates and flat increases share a type and would be mixed up
	// if they were combined into one result.
	AttributeAmounts result;
	GameDataHelpers::CombineAttributes(result, buff.increaseAttributesRate, level, 1.0f);
	return result;
}

ElementAmounts GetIncreaseResistances(const Buff &buff, short level)
{
	ElementAmounts result;
	GameDataHelpers::CombineResistances(result, buff.increaseResistances, level, 1.0f);
	return result;
}

ElementAmounts GetIncreaseArmors(const Buff &buff, short level)
{
	ElementAmounts result;
	GameDataHelpers::CombineArmors(result, buff.increaseArmors, level, 1.0f);
	return result;
}

DamageAmounts GetIncreaseDamages(const Buff &buff, short level)
{
	DamageAmounts result;
	GameDataHelpers::CombineDamages(result, buff.increaseDamages, level, 1.0f);
	return result;
}

DamageAmounts GetDamageOverTimes(const Buff &buff, short level)
{
	DamageAmounts result;
	// These are totals over the buff's duration as well: 60 damage over 20 seconds averages 3 per
	// second, so a caller that applies it in ticks has to divide it.
	GameDataHelpers::CombineDamages(result, buff.damageOverTimes, level, 1.0f);
	return result;
}

}

}
