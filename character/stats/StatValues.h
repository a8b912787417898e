#pragma once

#include <cstdint>
#include <vector>

#include "character/stats/CharacterStats.h"
#include "core/rules/AmountMap.h"
#include "core/util/MinMaxFloat.h"

namespace Talvaro
{

class IEquipmentItem;
struct EquipmentBonus;

// What one thing adds to a character: an item, its enhancers, a buff, a passive skill or a step of an equipment set.
// Rates scale what the character has by itself.
struct StatValues
{
	CharacterStats increaseStats;
	CharacterStats increaseStatsRate;
	AttributeAmounts increaseAttributes;
	AttributeAmounts increaseAttributesRate;
	ElementAmounts increaseResistances;
	ElementAmounts increaseArmors;
	DamageAmounts increaseDamages;
	SkillLevels increaseSkills;

	static const StatValues Empty;

	StatValues() = default;
	StatValues(const IEquipmentItem &equipment, short level);

	void Add(const EquipmentBonus &bonus);
};

// What a piece of equipment adds, kept by its record for as long as these are the same.
struct EquipmentValues
{
	std::int32_t dataId = 0;
	std::int16_t level = 0;
	std::vector<std::int32_t> sockets;

	StatValues fromItem;
	StatValues fromSockets; // each enhancer counts, also the same one twice
};

}
