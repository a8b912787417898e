/*
 * Defines the table that ties each stat to its two keys, and uses it to collect either all value
 * formats or all rate formats in one loop.
 */
#include "ui/character/stats/StatFormatKeys.h"

namespace Talvaro
{

// For hp and Hp this yields formatKeyHpStats and formatKeyHpRateStats, both as member pointers and
// as field names, so the two cannot drift apart.
#define TALVARO_STAT(member, Name)                                                                                     \
	{                                                                                                                  \
		&CharacterStatsFormats::member, &StatFormatKeys::formatKey##Name##Stats,                                       \
			&StatFormatKeys::formatKey##Name##RateStats, "formatKey" #Name "Stats", "formatKey" #Name "RateStats"      \
	}
// A missing row would leave null member pointers at the end, which the loops would then use; keep
// the size equal to the rows.
const std::array<StatFormatKeys::StatKeys, 15> StatFormatKeys::statKeys{{
	TALVARO_STAT(hp, Hp),
	TALVARO_STAT(mp, Mp),
	TALVARO_STAT(accuracy, Accuracy),
	TALVARO_STAT(evasion, Evasion),
	TALVARO_STAT(criRate, CriRate),
	TALVARO_STAT(criDmgRate, CriDmgRate),
	TALVARO_STAT(blockRate, BlockRate),
	TALVARO_STAT(blockDmgRate, BlockDmgRate),
	TALVARO_STAT(moveSpeed, MoveSpeed),
	TALVARO_STAT(atkSpeed, AtkSpeed),
	TALVARO_STAT(weightLimit, WeightLimit),
	TALVARO_STAT(slotLimit, SlotLimit),
	TALVARO_STAT(pirodo, Pirodo),
	TALVARO_STAT(food, Food),
	TALVARO_STAT(water, Water),
}};
#undef TALVARO_STAT

CharacterStatsFormats StatFormatKeys::StatFormats(bool isRate) const
{
	CharacterStatsFormats formats;
	for (const StatKeys &stat : statKeys)
		formats.*stat.format = (this->*(isRate ? stat.rate : stat.value)).ToString();
	return formats;
}

}
