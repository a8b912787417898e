#pragma once

#include <cstdint>
#include <optional>
#include <utility>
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

	// Derived from the above once, so that a rebuild of a character's totals only adds.
	CharacterStats statsFromAttributes; // what increaseAttributes grant
	bool hasStats = false;              // increaseStats is not all zero
	bool hasStatsRate = false;

	StatValues() = default;
	StatValues(const IEquipmentItem &equipment, short level);

	void Add(const EquipmentBonus &bonus);

protected:
	void UpdateDerivedValues();
};

// The cached modifiers of an equipment item, valid while its data id, level and sockets are unchanged.
struct EquipmentValues
{
	std::int32_t dataId = 0;
	std::int16_t level = 0;
	std::vector<std::int32_t> sockets;

	StatValues fromItem;
	StatValues fromSockets; // duplicate enhancers stack
	// At a stats rate of 1. Only for armor and shields.
	std::optional<std::pair<DamageElement *, float>> armor;
};

}
