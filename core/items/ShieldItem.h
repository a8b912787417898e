#pragma once

#include "core/items/BaseDefendEquipmentItem.h"

namespace Talvaro
{

// Held in the left hand.
class ShieldItem : public BaseDefendEquipmentItem, public IShieldItem
{
public:
	static void Describe(ClassInfo<ShieldItem> &c);

	std::string TypeTitle() const override { return TextOf(UIItemTypeKeys::UI_ITEM_TYPE_SHIELD); }
	Talvaro::ItemType ItemType() const override { return Talvaro::ItemType::Shield; }
};

}
