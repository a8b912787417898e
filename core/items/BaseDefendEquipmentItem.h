#pragma once

#include "core/items/BaseEquipmentItem.h"

namespace Talvaro
{

// Armor and shields.
class BaseDefendEquipmentItem : public BaseEquipmentItem, public virtual IDefendEquipmentItem
{
public:
	static void Describe(ClassInfo<BaseDefendEquipmentItem> &c);

	ArmorIncremental armorAmount; // lost while it is broken

	const ArmorIncremental &ArmorAmount() const override { return armorAmount; }
};

}
