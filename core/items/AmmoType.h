#pragma once

#include "core/game/BaseGameData.h"

namespace Talvaro
{

// Weapons and ammunition that name the same one go together.
class AmmoType : public BaseGameData
{
public:
	static void Describe(ClassInfo<AmmoType> &c);
};

}
