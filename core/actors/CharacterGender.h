/*
 * Declares character gender as its own type of game data.
 */
#pragma once

#include "core/game/BaseGameData.h"

namespace Talvaro
{

class CharacterGender : public BaseGameData
{
public:
	static void Describe(ClassInfo<CharacterGender> &c);
};

}
