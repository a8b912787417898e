#pragma once

#include "core/items/BaseDefendEquipmentItem.h"

namespace Talvaro
{

class ArmorItem : public BaseDefendEquipmentItem, public IArmorItem
{
public:
	static void Describe(ClassInfo<ArmorItem> &c);

	ArmorType *armorType = nullptr;
	std::string equipPosition; // default: the name of its armor type

	void PrepareRelatesData() override;

	std::string TypeTitle() const override;
	ItemType GetItemType() const override { return ItemType::Armor; }
	ArmorType *GetArmorType() const override; // falls back to the default type
	std::string EquipPosition() const override;
};

}
