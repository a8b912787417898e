/*
 * Both functions ask the live session on each call; without a session or link nothing is awaited,
 * yet there is no idle session either.
 */
#include "server/mmo/client/CentralResponses.h"

namespace Talvaro::MMO
{

bool IsAwaitingCentral()
{
	const MMOClientInstance *client = MMOClientInstance::Singleton();
	return client && client->IsConnectedToCentralServer() &&
		   client->centralNetworkManager->Client()->PendingRequests() > 0;
}

MMOClientInstance *IdleCentralSession()
{
	MMOClientInstance *client = MMOClientInstance::Singleton();
	return client && client->IsConnectedToCentralServer() && !IsAwaitingCentral() ? client : nullptr;
}

}
