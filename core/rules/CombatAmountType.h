#pragma once

#include <cstdint>

namespace Talvaro
{

// The type of a floating combat text. The values are part of the wire format.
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
