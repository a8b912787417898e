#include "engine/net/RegisterNet.h"

#include "engine/core/Describe.h"
#include "engine/net/LanDiscovery.h"
#include "engine/net/NetworkGameManager.h"
#include "engine/net/NetworkTransform.h"

namespace Talvaro
{

void RegisterNet()
{
	RegisterClasses<NetworkIdentity, NetworkTransform, NetworkManager, NetworkGameManager, LanDiscovery>();
}

}
