/*
 * Bundles what a buff gives at one level: zeroes by default, or values taken from a Buff and a
 * level through the second constructor.
 */
#pragma once

#include "character/CharacterStats.h"
#include "core/AmountMap.h"
#include "core/MinMaxFloat.h"

namespace Talvaro
{

struct Buff;

// A buff's values at one level.
struct BuffValues
{
	float duration = 0.0f; // seconds
	int recoveryHp = 0;
	int recoveryMp = 0;
	int recoveryPirodo = 0;
	int recoveryFood = 0;
	int recoveryWater = 0;
	CharacterStats increaseStats;
	// Rates scale the character's own part alone, so they stay apart from the flat amounts.
	CharacterStats increaseStatsRate;
	AttributeAmounts increaseAttributes;
	AttributeAmounts increaseAttributesRate;
	ElementAmounts increaseResistances;
	ElementAmounts increaseArmors;
	DamageAmounts increaseDamages;
	DamageAmounts damageOverTimes;

	static const BuffValues Empty;

	BuffValues() = default;
	BuffValues(const Buff &buff, short level);
};

}
