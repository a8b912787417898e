#pragma once

#include "core/items/BaseEquipmentItem.h"

namespace Talvaro
{

class WeaponItem : public BaseEquipmentItem, public IWeaponItem
{
public:
	static void Describe(ClassInfo<WeaponItem> &c);

	Talvaro::WeaponType *weaponType = nullptr;
	WeaponItemEquipType equipType = WeaponItemEquipType::OneHand; // of this weapon, whatever its type says
	std::vector<EquipmentModel> offHandEquipmentModels;           // when it is held in the left hand
	DamageIncremental damageAmount;
	IncrementalMinMaxFloat harvestDamageAmount; // to trees, rocks and plants
	float moveSpeedRateWhileAttacking = 0.0f;
	std::int16_t ammoCapacity = 0; // rounds per magazine; 0: shoots from the bag
	BaseWeaponAbility *weaponAbility = nullptr;
	Talvaro::CrosshairSetting crosshairSetting;
	Talvaro::FireType fireType = Talvaro::FireType::SingleFire;
	Vector2 fireStagger{0.0f, 0.0f};
	std::uint8_t fireSpread = 0; // extra projectiles per shot

	void PrepareRelatesData() override;

	std::string TypeTitle() const override;
	Talvaro::ItemType ItemType() const override { return Talvaro::ItemType::Weapon; }
	Talvaro::WeaponType *WeaponType() const override { return weaponType; }
	WeaponItemEquipType EquipType() const override { return equipType; }
	const std::vector<EquipmentModel> &OffHandEquipmentModels() const override { return offHandEquipmentModels; }
	const DamageIncremental &DamageAmount() const override { return damageAmount; }
	const IncrementalMinMaxFloat &HarvestDamageAmount() const override { return harvestDamageAmount; }
	float MoveSpeedRateWhileAttacking() const override { return moveSpeedRateWhileAttacking; }
	std::int16_t AmmoCapacity() const override { return ammoCapacity; }
	BaseWeaponAbility *WeaponAbility() const override { return weaponAbility; }
	const Talvaro::CrosshairSetting &CrosshairSetting() const override { return crosshairSetting; }
	Talvaro::FireType FireType() const override { return fireType; }
	Vector2 FireStagger() const override { return fireStagger; }
	std::uint8_t FireSpread() const override { return fireSpread; }
};

}
