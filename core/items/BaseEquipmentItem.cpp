#include "core/items/BaseEquipmentItem.h"

#include "core/game/GameInstance.h"
#include "core/items/EquipmentSet.h"
#include "core/rules/GameDataHelpers.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseEquipmentItem::Describe(ClassInfo<BaseEquipmentItem> &c)
{
	c.Base<BaseItem>();
	c.Fields<&BaseEquipmentItem::requirement, &BaseEquipmentItem::equipmentSet, &BaseEquipmentItem::maxDurability,
			 &BaseEquipmentItem::destroyIfBroken, &BaseEquipmentItem::maxSocket, &BaseEquipmentItem::equipmentModels,
			 &BaseEquipmentItem::increaseStats, &BaseEquipmentItem::increaseStatsRate,
			 &BaseEquipmentItem::increaseAttributes, &BaseEquipmentItem::increaseAttributesRate,
			 &BaseEquipmentItem::increaseResistances, &BaseEquipmentItem::increaseArmors,
			 &BaseEquipmentItem::increaseDamages, &BaseEquipmentItem::increaseSkillLevels>();
}

void BaseEquipmentItem::PrepareRelatesData()
{
	GameInstance::AddDamageElements(increaseDamages);
	GameInstance::AddSkills(increaseSkillLevels);
	if (equipmentSet)
	{
		equipmentSet->Validate();
		equipmentSet->PrepareRelatesData();
	}
}

const AttributeAmounts &BaseEquipmentItem::RequireAttributeAmounts() const
{
	if (!requireAttributeAmounts)
		GameDataHelpers::CombineAttributes(requireAttributeAmounts.emplace(), requirement.attributeAmounts, 1.0f);
	return *requireAttributeAmounts;
}

}
