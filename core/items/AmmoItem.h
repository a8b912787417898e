#pragma once

#include "core/items/BaseItem.h"

namespace Talvaro
{

// Ammo, consumed by weapons that require its ammo type.
class AmmoItem : public BaseItem, public IAmmoItem
{
public:
	static void Describe(ClassInfo<AmmoItem> &c);

	AmmoType *ammoType = nullptr;
	std::vector<DamageIncremental> increaseDamages;

	std::string TypeTitle() const override { return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_AMMO); }
	ItemType GetItemType() const override { return ItemType::Ammo; }
	AmmoType *GetAmmoType() const override { return ammoType; }
	const std::vector<DamageIncremental> &IncreaseDamages() const override { return increaseDamages; }
};

}
