#include "core/skills/Buff.h"

#include "core/rules/GameDataHelpers.h"
#include "core/scene/PoolDescriptor.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Buff::Describe(ClassInfo<Buff> &c)
{
	c.Field("duration", &Buff::duration);
	c.Field("recoveryHp", &Buff::recoveryHp);
	c.Field("recoveryMp", &Buff::recoveryMp);
	c.Field("recoveryPirodo", &Buff::recoveryPirodo);
	c.Field("recoveryFood", &Buff::recoveryFood);
	c.Field("recoveryWater", &Buff::recoveryWater);
	c.Field("increaseStats", &Buff::increaseStats);
	c.Field("increaseStatsRate", &Buff::increaseStatsRate);
	c.Field("increaseAttributes", &Buff::increaseAttributes);
	c.Field("increaseAttributesRate", &Buff::increaseAttributesRate);
	c.Field("increaseResistances", &Buff::increaseResistances);
	c.Field("increaseArmors", &Buff::increaseArmors);
	c.Field("increaseDamages", &Buff::increaseDamages);
	c.Field("damageOverTimes", &Buff::damageOverTimes);
	c.Field("disallowMove", &Buff::disallowMove);
	c.Field("disallowAttack", &Buff::disallowAttack);
	c.Field("disallowUseSkill", &Buff::disallowUseSkill);
	c.Field("disallowUseItem", &Buff::disallowUseItem);
	c.Field("isHide", &Buff::isHide);
	c.Field("muteFootstepSound", &Buff::muteFootstepSound);
	c.Field("effects", &Buff::effects);
}

namespace BuffExtension
{

float GetDuration(const Buff &buff, short level)
{
	return buff.duration.GetAmount(level);
}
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
	GameDataHelpers::CombineAttributes(result, buff.increaseAttributes, level, 1.0f);
	return result;
}

AttributeAmounts GetIncreaseAttributesRate(const Buff &buff, short level)
{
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
	GameDataHelpers::CombineDamages(result, buff.damageOverTimes, level, 1.0f);
	return result;
}

}

}
