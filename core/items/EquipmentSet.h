#pragma once

#include "core/game/BaseGameData.h"
#include "core/items/Equipment.h"

namespace Talvaro
{

// Equipment that grants set bonuses when worn together.
class EquipmentSet : public BaseGameData
{
public:
	static void Describe(ClassInfo<EquipmentSet> &c);

	std::vector<EquipmentBonus> effects; // effects[i] requires i + 2 equipped pieces

	bool Validate() override;
	void PrepareRelatesData() override;
};

}
