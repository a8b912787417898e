#include "core/items/Equipment.h"

#include "core/actors/PlayerCharacter.h"
#include "core/rules/Attribute.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void EquipmentRequirement::Describe(ClassInfo<EquipmentRequirement> &c)
{
	c.Fields<&EquipmentRequirement::character, &EquipmentRequirement::level, &EquipmentRequirement::attributeAmounts>();
}

void EquipmentModel::Describe(ClassInfo<EquipmentModel> &c)
{
	c.Fields<&EquipmentModel::equipSocket, &EquipmentModel::useInstantiatedObject, &EquipmentModel::model,
			 &EquipmentModel::instantiatedObjectIndex>();
}

void CrosshairSetting::Describe(ClassInfo<CrosshairSetting> &c)
{
	c.Fields<&CrosshairSetting::hidden, &CrosshairSetting::expandPerFrameWhileMoving,
			 &CrosshairSetting::expandPerFrameWhileAttacking, &CrosshairSetting::shrinkPerFrame,
			 &CrosshairSetting::minSpread, &CrosshairSetting::maxSpread>();
}

void EquipmentBonus::Describe(ClassInfo<EquipmentBonus> &c)
{
	c.Fields<&EquipmentBonus::stats, &EquipmentBonus::statsRate, &EquipmentBonus::attributes,
			 &EquipmentBonus::attributesRate, &EquipmentBonus::resistances, &EquipmentBonus::armors,
			 &EquipmentBonus::damages, &EquipmentBonus::skills>();
}

}
