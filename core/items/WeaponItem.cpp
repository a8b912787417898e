#include "core/items/WeaponItem.h"

#include "core/game/GameInstance.h"
#include "core/items/BaseWeaponAbility.h"
#include "core/items/WeaponType.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void WeaponItem::Describe(ClassInfo<WeaponItem> &c)
{
	c.Base<BaseEquipmentItem>();
	c.Field("weaponType", &WeaponItem::weaponType);
	c.Field("equipType", &WeaponItem::equipType);
	c.Field("offHandEquipmentModels", &WeaponItem::offHandEquipmentModels);
	c.Field("damageAmount", &WeaponItem::damageAmount);
	c.Field("harvestDamageAmount", &WeaponItem::harvestDamageAmount);
	c.Field("moveSpeedRateWhileAttacking", &WeaponItem::moveSpeedRateWhileAttacking);
	c.Field("ammoCapacity", &WeaponItem::ammoCapacity);
	c.Field("weaponAbility", &WeaponItem::weaponAbility);
	c.Field("crosshairSetting", &WeaponItem::crosshairSetting);
	c.Field("fireType", &WeaponItem::fireType);
	c.Field("fireStagger", &WeaponItem::fireStagger);
	c.Field("fireSpread", &WeaponItem::fireSpread);
}

void WeaponItem::PrepareRelatesData()
{
	BaseEquipmentItem::PrepareRelatesData();
	GameInstance::AddWeaponTypes({weaponType});
	GameInstance::AddDamageElements({damageAmount.damageElement});
}

WeaponType *WeaponItem::GetWeaponType() const
{
	const GameInstance *game = weaponType ? nullptr : GameInstance::Singleton();
	return game ? game->DefaultWeaponType() : weaponType;
}

std::string WeaponItem::TypeTitle() const
{
	return weaponType ? weaponType->Title() : std::string();
}

}
