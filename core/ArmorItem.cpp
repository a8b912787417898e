#include "core/ArmorItem.h"

#include "core/ArmorType.h"
#include "core/GameInstance.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void ArmorItem::Describe(ClassInfo<ArmorItem> &c)
{
	c.Base<BaseDefendEquipmentItem>();
	c.Field("armorType", &ArmorItem::armorType);
	c.Field("equipPosition", &ArmorItem::equipPosition);
}

void ArmorItem::PrepareRelatesData()
{
	BaseDefendEquipmentItem::PrepareRelatesData();
	GameInstance::AddArmorTypes({armorType});
}

std::string ArmorItem::TypeTitle() const
{
	return armorType ? armorType->Title() : std::string();
}

}
