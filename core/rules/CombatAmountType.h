#pragma once

#include <cstdint>

namespace Talvaro
{

// What a number over a character's head tells. Travels over the network.
enum class CombatAmountType : std::uint8_t
{
	Miss = 0,
	NormalDamage = 1,
	CriticalDamage = 2,
	BlockedDamage = 3,
	HpRecovery = 4,
	MpRecovery = 5,
	PirodoRecovery = 6,
	FoodRecovery = 7,
	WaterRecovery = 8,
};

}
