#include "core/items/Equipment.h"

#include "core/actors/PlayerCharacter.h"
#include "core/rules/Attribute.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void EquipmentRequirement::Describe(ClassInfo<EquipmentRequirement> &c)
{
	c.Field("character", &EquipmentRequirement::character);
	c.Field("level", &EquipmentRequirement::level);
	c.Field("attributeAmounts", &EquipmentRequirement::attributeAmounts);
}

void EquipmentModel::Describe(ClassInfo<EquipmentModel> &c)
{
	c.Field("equipSocket", &EquipmentModel::equipSocket);
	c.Field("useInstantiatedObject", &EquipmentModel::useInstantiatedObject);
	c.Field("model", &EquipmentModel::model);
	c.Field("instantiatedObjectIndex", &EquipmentModel::instantiatedObjectIndex);
}

void CrosshairSetting::Describe(ClassInfo<CrosshairSetting> &c)
{
	c.Field("hidden", &CrosshairSetting::hidden);
	c.Field("expandPerFrameWhileMoving", &CrosshairSetting::expandPerFrameWhileMoving);
	c.Field("expandPerFrameWhileAttacking", &CrosshairSetting::expandPerFrameWhileAttacking);
	c.Field("shrinkPerFrame", &CrosshairSetting::shrinkPerFrame);
	c.Field("minSpread", &CrosshairSetting::minSpread);
	c.Field("maxSpread", &CrosshairSetting::maxSpread);
}

void EquipmentBonus::Describe(ClassInfo<EquipmentBonus> &c)
{
	c.Field("stats", &EquipmentBonus::stats);
	c.Field("statsRate", &EquipmentBonus::statsRate);
	c.Field("attributes", &EquipmentBonus::attributes);
	c.Field("attributesRate", &EquipmentBonus::attributesRate);
	c.Field("resistances", &EquipmentBonus::resistances);
	c.Field("armors", &EquipmentBonus::armors);
	c.Field("damages", &EquipmentBonus::damages);
	c.Field("skills", &EquipmentBonus::skills);
}

}
