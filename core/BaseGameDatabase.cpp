#include "core/BaseGameDatabase.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void BaseGameDatabase::Describe(ClassInfo<BaseGameDatabase> &c)
{
	c.Base<Asset>();
}

}
