#pragma once

#include "core/game/BaseGameData.h"

namespace Talvaro
{

// Characters have a way to sit on each type of vehicle.
class VehicleType : public BaseGameData
{
public:
	static void Describe(ClassInfo<VehicleType> &c);
};

}
