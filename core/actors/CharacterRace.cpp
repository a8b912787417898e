/*
 * Describes a character race, which adds nothing to its base.
 */
#include "core/actors/CharacterRace.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void CharacterRace::Describe(ClassInfo<CharacterRace> &c)
{
	c.Base<BaseGameData>();
}

}
