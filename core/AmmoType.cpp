#include "core/AmmoType.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void AmmoType::Describe(ClassInfo<AmmoType> &c)
{
	c.Base<BaseGameData>();
}

}
