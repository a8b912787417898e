/*
 * Describes a character race as game data with no extra fields.
 */
#include "core/CharacterRace.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void CharacterRace::Describe(ClassInfo<CharacterRace> &c)
{
	c.Base<BaseGameData>();
}

}
