/*
 * Describes the save system as an Asset without fields.
 */
#include "core/contracts/BaseGameSaveSystem.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseGameSaveSystem::Describe(ClassInfo<BaseGameSaveSystem> &c)
{
	c.Base<Asset>();
}

}
