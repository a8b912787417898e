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

// A family of weapons, swords for example: how they strike, what they shoot and how characters move with them.
class WeaponType : public BaseGameData
{
public:
	static void Describe(ClassInfo<WeaponType> &c);

	WeaponItemEquipType equipType = WeaponItemEquipType::OneHand;
	Talvaro::DamageInfo damageInfo;
	std::vector<DamageEffectivenessAttribute> effectivenessAttributes;
	AmmoType *requireAmmoType = nullptr; // none: needs no ammunition

	WeaponItemEquipType EquipType() const { return equipType; }
	const Talvaro::DamageInfo &DamageInfo() const { return damageInfo; }
	AmmoType *RequireAmmoType() const { return requireAmmoType; }
	const AttributeAmounts &CacheEffectivenessAttributes() const;

	// For weapons without a type.
	WeaponType &GenerateDefaultWeaponType();

private:
	mutable std::optional<AttributeAmounts> cacheEffectivenessAttributes;
};

}
