/*
 * Describes a faction, which adds nothing to its base.
 */
#include "core/actors/Faction.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Faction::Describe(ClassInfo<Faction> &c)
{
	c.Base<BaseGameData>();
}

}
