#pragma once

#include "core/items/BaseDefendEquipmentItem.h"

namespace Talvaro
{

class ArmorItem : public BaseDefendEquipmentItem, public IArmorItem
{
public:
	static void Describe(ClassInfo<ArmorItem> &c);

	Talvaro::ArmorType *armorType = nullptr;
	std::string equipPosition; // where it is worn: the name of its armor type

	void PrepareRelatesData() override;

	std::string TypeTitle() const override;
	Talvaro::ItemType ItemType() const override { return Talvaro::ItemType::Armor; }
	Talvaro::ArmorType *ArmorType() const override { return armorType; }
	std::string EquipPosition() const override { return equipPosition; }
};

}
