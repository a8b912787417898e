#pragma once

#include "core/items/BaseDefendEquipmentItem.h"

namespace Talvaro
{

// A shield, equipped in the left hand.
class ShieldItem : public BaseDefendEquipmentItem, public IShieldItem
{
public:
	static void Describe(ClassInfo<ShieldItem> &c);

	std::string TypeTitle() const override { return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_SHIELD); }
	ItemType GetItemType() const override { return ItemType::Shield; }
};

}
