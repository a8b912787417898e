/*
 * Describes the command interface as an Asset without fields.
 */
#include "core/contracts/BaseGMCommands.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseGMCommands::Describe(ClassInfo<BaseGMCommands> &c)
{
	c.Base<Asset>();
}

}
