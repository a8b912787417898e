#include "engine/net/RegisterNet.h"

#include "engine/core/object/Describe.h"
#include "engine/net/replication/NetworkGameManager.h"
#include "engine/net/replication/NetworkTransform.h"
#include "engine/net/transport/LanDiscovery.h"

namespace Talvaro
{

void RegisterNet()
{
	RegisterClasses<NetworkIdentity, NetworkTransform, NetworkManager, NetworkGameManager, LanDiscovery>();
}

}
