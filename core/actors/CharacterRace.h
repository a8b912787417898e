/*
 * Declares character race as its own type of game data.
 */
#pragma once

#include "core/game/BaseGameData.h"

namespace Talvaro
{

class CharacterRace : public BaseGameData
{
public:
	static void Describe(ClassInfo<CharacterRace> &c);
};

}
