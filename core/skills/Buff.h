#pragma once

#include <vector>

#include "character/stats/CharacterStats.h"
#include "core/rules/AmountMap.h"
#include "core/rules/Amounts.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

template <class T> class ClassInfo;
class PoolDescriptor;

// A timed effect of a skill, potion or guild skill. Characters store only a buff's source and level; its values are
// read from here on demand.
struct Buff
{
	IncrementalFloat duration; // seconds
	// Restored over the whole duration.
	IncrementalInt recoveryHp;
	IncrementalInt recoveryMp;
	IncrementalInt recoveryPirodo;
	IncrementalInt recoveryFood;
	IncrementalInt recoveryWater;
	CharacterStatsIncremental increaseStats;
	CharacterStatsIncremental increaseStatsRate;
	std::vector<AttributeIncremental> increaseAttributes;
	std::vector<AttributeIncremental> increaseAttributesRate;
	std::vector<ResistanceIncremental> increaseResistances;
	std::vector<ArmorIncremental> increaseArmors;
	std::vector<DamageIncremental> increaseDamages;
	std::vector<DamageIncremental> damageOverTimes; // dealt over the whole duration
	bool disallowMove = false;
	bool disallowAttack = false;
	bool disallowUseSkill = false;
	bool disallowUseItem = false;
	bool isHide = false;
	bool muteFootstepSound = false;
	std::vector<Ref<PoolDescriptor>> effects; // templates, shown while the buff lasts

	static void Describe(ClassInfo<Buff> &c);
};

// The values of a buff at a level.
namespace BuffExtension
{
float GetDuration(const Buff &buff, short level);
int GetRecoveryHp(const Buff &buff, short level);
int GetRecoveryMp(const Buff &buff, short level);
int GetRecoveryPirodo(const Buff &buff, short level);
int GetRecoveryFood(const Buff &buff, short level);
int GetRecoveryWater(const Buff &buff, short level);
CharacterStats GetIncreaseStats(const Buff &buff, short level);
CharacterStats GetIncreaseStatsRate(const Buff &buff, short level);
AttributeAmounts GetIncreaseAttributes(const Buff &buff, short level);
AttributeAmounts GetIncreaseAttributesRate(const Buff &buff, short level);
ElementAmounts GetIncreaseResistances(const Buff &buff, short level);
ElementAmounts GetIncreaseArmors(const Buff &buff, short level);
DamageAmounts GetIncreaseDamages(const Buff &buff, short level);
DamageAmounts GetDamageOverTimes(const Buff &buff, short level);
}

}
