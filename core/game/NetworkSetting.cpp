#include "core/game/NetworkSetting.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void NetworkSetting::Describe(ClassInfo<NetworkSetting> &c)
{
	c.Base<Asset>();
	c.Fields<&NetworkSetting::networkAddress, &NetworkSetting::networkPort, &NetworkSetting::maxConnections>();
}

}
