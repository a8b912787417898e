#include "core/items/AmmoType.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void AmmoType::Describe(ClassInfo<AmmoType> &c)
{
	c.Base<BaseGameData>();
}

}
