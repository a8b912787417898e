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
	c.Field("requirement", &BaseEquipmentItem::requirement);
	c.Field("equipmentSet", &BaseEquipmentItem::equipmentSet);
	c.Field("maxDurability", &BaseEquipmentItem::maxDurability);
	c.Field("destroyIfBroken", &BaseEquipmentItem::destroyIfBroken);
	c.Field("maxSocket", &BaseEquipmentItem::maxSocket);
	c.Field("equipmentModels", &BaseEquipmentItem::equipmentModels);
	c.Field("increaseStats", &BaseEquipmentItem::increaseStats);
	c.Field("increaseStatsRate", &BaseEquipmentItem::increaseStatsRate);
	c.Field("increaseAttributes", &BaseEquipmentItem::increaseAttributes);
	c.Field("increaseAttributesRate", &BaseEquipmentItem::increaseAttributesRate);
	c.Field("increaseResistances", &BaseEquipmentItem::increaseResistances);
	c.Field("increaseArmors", &BaseEquipmentItem::increaseArmors);
	c.Field("increaseDamages", &BaseEquipmentItem::increaseDamages);
	c.Field("increaseSkillLevels", &BaseEquipmentItem::increaseSkillLevels);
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
