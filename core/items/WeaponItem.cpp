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
	c.Fields<&WeaponItem::weaponType, &WeaponItem::equipType, &WeaponItem::offHandEquipmentModels,
			 &WeaponItem::damageAmount, &WeaponItem::harvestDamageAmount, &WeaponItem::moveSpeedRateWhileAttacking,
			 &WeaponItem::ammoCapacity, &WeaponItem::weaponAbility, &WeaponItem::crosshairSetting,
			 &WeaponItem::fireType, &WeaponItem::fireStagger, &WeaponItem::fireSpread>();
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
