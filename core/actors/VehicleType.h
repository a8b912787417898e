#pragma once

#include "core/game/BaseGameData.h"

namespace Talvaro
{

// A category of vehicles. Character models choose their riding animations by it.
class VehicleType : public BaseGameData
{
public:
	static void Describe(ClassInfo<VehicleType> &c);
};

}
