#pragma once

#include "core/items/BaseItem.h"

namespace Talvaro
{

// Adds its effect to the equipment that it is put into.
class SocketEnhancerItem : public BaseItem, public ISocketEnhancerItem
{
public:
	static void Describe(ClassInfo<SocketEnhancerItem> &c);

	EquipmentBonus socketEnhanceEffect;

	std::string TypeTitle() const override { return TextOf(UIItemTypeKeys::UI_ITEM_TYPE_SOCKET_ENHANCER); }
	Talvaro::ItemType ItemType() const override { return Talvaro::ItemType::SocketEnhancer; }
	const EquipmentBonus &SocketEnhanceEffect() const override { return socketEnhanceEffect; }
};

}
