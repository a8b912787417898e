#include "character/stats/StatValues.h"

#include "core/items/Equipment.h"
#include "core/items/IItem.h"
#include "core/items/ItemExtension.h"
#include "core/rules/GameDataHelpers.h"

namespace Talvaro
{

using namespace GameDataHelpers;

StatValues::StatValues(const IEquipmentItem &equipment, short level)
	: increaseStats(ItemExtension::GetIncreaseStats(&equipment, level)),
	  increaseStatsRate(ItemExtension::GetIncreaseStatsRate(&equipment, level)),
	  increaseAttributes(ItemExtension::GetIncreaseAttributes(&equipment, level)),
	  increaseAttributesRate(ItemExtension::GetIncreaseAttributesRate(&equipment, level)),
	  increaseResistances(ItemExtension::GetIncreaseResistances(&equipment, level)),
	  increaseArmors(ItemExtension::GetIncreaseArmors(&equipment, level)),
	  increaseDamages(ItemExtension::GetIncreaseDamages(&equipment, level)),
	  increaseSkills(ItemExtension::GetIncreaseSkills(&equipment))
{
	UpdateDerivedValues();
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
	UpdateDerivedValues();
}

void StatValues::UpdateDerivedValues()
{
	statsFromAttributes = GetStatsFromAttributes(increaseAttributes);
	hasStats = increaseStats != CharacterStats::Empty;
	hasStatsRate = increaseStatsRate != CharacterStats::Empty;
}
}
