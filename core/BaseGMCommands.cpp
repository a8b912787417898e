#include "core/BaseGMCommands.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void BaseGMCommands::Describe(ClassInfo<BaseGMCommands> &c)
{
	c.Base<Asset>();
}

}
