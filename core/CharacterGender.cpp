/*
 * Describes a character gender as game data with no extra fields.
 */
#include "core/CharacterGender.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void CharacterGender::Describe(ClassInfo<CharacterGender> &c)
{
	c.Base<BaseGameData>();
}

}
