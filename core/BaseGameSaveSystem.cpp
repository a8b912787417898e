#include "core/BaseGameSaveSystem.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void BaseGameSaveSystem::Describe(ClassInfo<BaseGameSaveSystem> &c)
{
	c.Base<Asset>();
}

}
