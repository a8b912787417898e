/*
 * Adds a duration, recovery amounts and damage over time to the general stat modifiers, with the
 * plain numbers starting at zero.
 */
#pragma once

#include "character/stats/StatValues.h"

namespace Talvaro
{

struct Buff;

// A buff's values at one level.
struct BuffValues : StatValues
{
	float duration = 0.0f; // seconds
	int recoveryHp = 0;
	int recoveryMp = 0;
	int recoveryPirodo = 0;
	int recoveryFood = 0;
	int recoveryWater = 0;
	DamageAmounts damageOverTimes;

	static const BuffValues Empty;

	BuffValues() = default;
	BuffValues(const Buff &buff, short level);
};

}
