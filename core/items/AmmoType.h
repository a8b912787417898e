#pragma once

#include "core/game/BaseGameData.h"

namespace Talvaro
{

// Matches weapons with the ammo that they use.
class AmmoType : public BaseGameData
{
public:
	static void Describe(ClassInfo<AmmoType> &c);
};

}
