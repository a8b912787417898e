#pragma once

#include "core/items/BaseItem.h"

namespace Talvaro
{

// A gem that adds its bonus to the equipment it is socketed into.
class SocketEnhancerItem : public BaseItem, public ISocketEnhancerItem
{
public:
	static void Describe(ClassInfo<SocketEnhancerItem> &c);

	EquipmentBonus socketEnhanceEffect;

	std::string TypeTitle() const override { return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_SOCKET_ENHANCER); }
	ItemType GetItemType() const override { return ItemType::SocketEnhancer; }
	const EquipmentBonus &SocketEnhanceEffect() const override { return socketEnhanceEffect; }
};

}
