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

// The modifiers from one source: an item, its enhancers, a buff, a passive skill or an equipment set tier. Rates
// multiply the character's base values.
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

// The cached modifiers of an equipment item, valid while its data id, level and sockets are unchanged.
struct EquipmentValues
{
	std::int32_t dataId = 0;
	std::int16_t level = 0;
	std::vector<std::int32_t> sockets;

	StatValues fromItem;
	StatValues fromSockets; // duplicate enhancers stack
};

}
