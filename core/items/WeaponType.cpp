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
	c.Field("equipType", &WeaponType::equipType);
	c.Field("damageInfo", &WeaponType::damageInfo);
	c.Field("effectivenessAttributes", &WeaponType::effectivenessAttributes);
	c.Field("requireAmmoType", &WeaponType::requireAmmoType);
}

const AttributeAmounts &WeaponType::CacheEffectivenessAttributes() const
{
	if (!cacheEffectivenessAttributes)
		GameDataHelpers::CombineDamageEffectivenessAttributes(cacheEffectivenessAttributes.emplace(),
															  effectivenessAttributes);
	return *cacheEffectivenessAttributes;
}

WeaponType &WeaponType::GenerateDefaultWeaponType()
{
	SetName(GameDataConst::UNKNOW_WEAPON_TYPE_ID);
	title = GameDataConst::UNKNOW_WEAPON_TYPE_TITLE;
	return *this;
}

}
