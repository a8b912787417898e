#include "core/items/WeaponType.h"

#include "core/game/GameDataConst.h"
#include "core/items/AmmoType.h"
#include "core/rules/GameDataHelpers.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void WeaponType::Describe(ClassInfo<WeaponType> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&WeaponType::equipType, &WeaponType::damageInfo, &WeaponType::effectivenessAttributes,
			 &WeaponType::requireAmmoType>();
}

const AttributeAmounts &WeaponType::CacheEffectivenessAttributes() const
{
	return GameDataHelpers::CacheEffectivenessAttributes(cacheEffectivenessAttributes, effectivenessAttributes);
}

WeaponType &WeaponType::GenerateDefaultWeaponType()
{
	SetName(GameDataConst::UNKNOW_WEAPON_TYPE_ID);
	title = GameDataConst::UNKNOW_WEAPON_TYPE_TITLE;
	return *this;
}

}
