/*
 * Describes a faction as game data with no extra fields.
 */
#include "core/Faction.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void Faction::Describe(ClassInfo<Faction> &c)
{
	c.Base<BaseGameData>();
}

}
