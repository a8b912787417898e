#pragma once

#include "core/game/BaseGameData.h"

namespace Talvaro
{

// A side that characters can belong to.
class Faction : public BaseGameData
{
public:
	static void Describe(ClassInfo<Faction> &c);
};

}
