#pragma once

#include "core/items/BaseEquipmentItem.h"

namespace Talvaro
{

// Base class of armor and shields.
class BaseDefendEquipmentItem : public BaseEquipmentItem, public virtual IDefendEquipmentItem
{
public:
	static void Describe(ClassInfo<BaseDefendEquipmentItem> &c);

	ArmorIncremental armorAmount; // doesn't apply while the item is broken

	const ArmorIncremental &GetArmorAmount() const override { return armorAmount; }
};

}
