/*
 * Describes BaseCustomDamageInfo to the object system as a kind of Asset.
 */
#include "core/rules/BaseCustomDamageInfo.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseCustomDamageInfo::Describe(ClassInfo<BaseCustomDamageInfo> &c)
{
	c.Base<Asset>();
}

}
