#pragma once

#include "core/game/BaseGameData.h"
#include "core/items/Equipment.h"

namespace Talvaro
{

// Pieces that give a bonus when they are worn together.
class EquipmentSet : public BaseGameData
{
public:
	static void Describe(ClassInfo<EquipmentSet> &c);

	std::vector<EquipmentBonus> effects; // the first one for two pieces, each further piece adds the next

	bool Validate() override;
	void PrepareRelatesData() override;
};

}
