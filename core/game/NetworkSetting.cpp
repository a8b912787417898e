#include "core/game/NetworkSetting.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void NetworkSetting::Describe(ClassInfo<NetworkSetting> &c)
{
	c.Base<Asset>();
	c.Field("networkAddress", &NetworkSetting::networkAddress);
	c.Field("networkPort", &NetworkSetting::networkPort);
	c.Field("maxConnections", &NetworkSetting::maxConnections);
}

}
