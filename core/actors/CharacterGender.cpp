/*
 * Describes a character gender, which adds nothing to its base.
 */
#include "core/actors/CharacterGender.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void CharacterGender::Describe(ClassInfo<CharacterGender> &c)
{
	c.Base<BaseGameData>();
}

}
