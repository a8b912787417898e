#pragma once

#include "core/items/BaseEquipmentItem.h"

namespace Talvaro
{

class WeaponItem : public BaseEquipmentItem, public IWeaponItem
{
public:
	static void Describe(ClassInfo<WeaponItem> &c);

	WeaponType *weaponType = nullptr;
	WeaponItemEquipType equipType = WeaponItemEquipType::OneHand; // overrides the weapon type's
	std::vector<EquipmentModel> offHandEquipmentModels;           // when it is held in the left hand
	DamageIncremental damageAmount;
	IncrementalMinMaxFloat harvestDamageAmount; // to trees, rocks and plants
	float moveSpeedRateWhileAttacking = 0.0f;
	std::int16_t ammoCapacity = 0; // rounds per magazine; 0: fires straight from the inventory
	BaseWeaponAbility *weaponAbility = nullptr;
	CrosshairSetting crosshairSetting;
	FireType fireType = FireType::SingleFire;
	Vector2 fireStagger{0.0f, 0.0f};
	std::uint8_t fireSpread = 0; // extra projectiles per shot

	void PrepareRelatesData() override;

	std::string TypeTitle() const override;
	ItemType GetItemType() const override { return ItemType::Weapon; }
	WeaponType *GetWeaponType() const override; // falls back to the default type
	WeaponItemEquipType EquipType() const override { return equipType; }
	const std::vector<EquipmentModel> &OffHandEquipmentModels() const override { return offHandEquipmentModels; }
	const DamageIncremental &GetDamageAmount() const override { return damageAmount; }
	const IncrementalMinMaxFloat &HarvestDamageAmount() const override { return harvestDamageAmount; }
	float MoveSpeedRateWhileAttacking() const override { return moveSpeedRateWhileAttacking; }
	std::int16_t AmmoCapacity() const override { return ammoCapacity; }
	BaseWeaponAbility *WeaponAbility() const override { return weaponAbility; }
	const CrosshairSetting &GetCrosshairSetting() const override { return crosshairSetting; }
	FireType GetFireType() const override { return fireType; }
	Vector2 FireStagger() const override { return fireStagger; }
	std::uint8_t FireSpread() const override { return fireSpread; }
};

}
