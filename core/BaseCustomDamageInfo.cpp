#include "core/BaseCustomDamageInfo.h"

#include "engine/core/Describe.h"

namespace Talvaro
{

void BaseCustomDamageInfo::Describe(ClassInfo<BaseCustomDamageInfo> &c)
{
	c.Base<Asset>();
}

}
