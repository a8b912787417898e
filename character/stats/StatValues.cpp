#include "character/stats/StatValues.h"

#include "core/items/Equipment.h"
#include "core/items/IItem.h"
#include "core/rules/GameDataHelpers.h"

namespace Talvaro
{

using namespace GameDataHelpers;

const StatValues StatValues::Empty;

StatValues::StatValues(const IEquipmentItem &equipment, short level)
	: increaseStats(equipment.IncreaseStats().GetCharacterStats(level)),
	  increaseStatsRate(equipment.IncreaseStatsRate().GetCharacterStats(level))
{
	CombineAttributes(increaseAttributes, equipment.IncreaseAttributes(), level, 1.0f);
	CombineAttributes(increaseAttributesRate, equipment.IncreaseAttributesRate(), level, 1.0f);
	CombineResistances(increaseResistances, equipment.IncreaseResistances(), level, 1.0f);
	CombineArmors(increaseArmors, equipment.IncreaseArmors(), level, 1.0f);
	CombineDamages(increaseDamages, equipment.IncreaseDamages(), level, 1.0f);
	CombineSkills(increaseSkills, equipment.IncreaseSkillLevels());
}

void StatValues::Add(const EquipmentBonus &bonus)
{
	increaseStats += bonus.stats;
	increaseStatsRate += bonus.statsRate;
	CombineAttributes(increaseAttributes, bonus.attributes, 1.0f);
	CombineAttributes(increaseAttributesRate, bonus.attributesRate, 1.0f);
	CombineResistances(increaseResistances, bonus.resistances, 1.0f);
	CombineArmors(increaseArmors, bonus.armors, 1.0f);
	CombineDamages(increaseDamages, bonus.damages, 1.0f);
	CombineSkills(increaseSkills, bonus.skills);
}

}
