#pragma once

#include "core/items/BaseItem.h"

namespace Talvaro
{

// Consumed by the weapons that need its type.
class AmmoItem : public BaseItem, public IAmmoItem
{
public:
	static void Describe(ClassInfo<AmmoItem> &c);

	Talvaro::AmmoType *ammoType = nullptr;
	std::vector<DamageIncremental> increaseDamages;

	std::string TypeTitle() const override { return TextOf(UIItemTypeKeys::UI_ITEM_TYPE_AMMO); }
	Talvaro::ItemType ItemType() const override { return Talvaro::ItemType::Ammo; }
	Talvaro::AmmoType *AmmoType() const override { return ammoType; }
	const std::vector<DamageIncremental> &IncreaseDamages() const override { return increaseDamages; }
};

}
