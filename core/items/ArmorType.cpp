#include "core/items/ArmorType.h"

#include "core/game/GameDataConst.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void ArmorType::Describe(ClassInfo<ArmorType> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&ArmorType::equippableSlots>();
}

ArmorType &ArmorType::GenerateDefaultArmorType()
{
	SetName(GameDataConst::UNKNOW_ARMOR_TYPE_ID);
	title = GameDataConst::UNKNOW_ARMOR_TYPE_TITLE;
	return *this;
}

}
