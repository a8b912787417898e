#pragma once

#include <optional>

#include "core/game/BaseGameData.h"
#include "core/items/ItemType.h"
#include "core/rules/AmountMap.h"
#include "core/rules/Amounts.h"
#include "core/rules/DamageInfo.h"

namespace Talvaro
{

class AmmoType;

// A category of weapons, swords for example: how they deliver damage and which ammo they need.
class WeaponType : public BaseGameData
{
public:
	static void Describe(ClassInfo<WeaponType> &c);

	WeaponItemEquipType equipType = WeaponItemEquipType::OneHand;
	DamageInfo damageInfo;
	std::vector<DamageEffectivenessAttribute> effectivenessAttributes;
	AmmoType *requireAmmoType = nullptr; // null: needs no ammo

	WeaponItemEquipType EquipType() const { return equipType; }
	const DamageInfo &GetDamageInfo() const { return damageInfo; }
	AmmoType *RequireAmmoType() const { return requireAmmoType; }
	const AttributeAmounts &CacheEffectivenessAttributes() const;

	// Sets this asset up as the fallback for weapons without a type.
	WeaponType &GenerateDefaultWeaponType();

private:
	mutable std::optional<AttributeAmounts> cacheEffectivenessAttributes;
};

}
