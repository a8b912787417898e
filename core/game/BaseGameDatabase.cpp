#include "core/game/BaseGameDatabase.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseGameDatabase::Describe(ClassInfo<BaseGameDatabase> &c)
{
	c.Base<Asset>();
}

}
