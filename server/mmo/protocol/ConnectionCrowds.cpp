/*
 * Checks the server once a frame and, while it is full, disconnects anonymous connections beyond
 * 32 per address. Others are neither counted nor dropped.
 */
#include "server/mmo/protocol/ConnectionCrowds.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <vector>

namespace Talvaro::MMO
{

Routine ShedCrowdsWhenFull(NetworkManager &manager, std::function<bool(ConnectionId)> isAnonymous)
{
	constexpr int keptPerAddress = 32; // several players may share an address
	while (manager.IsServer())
	{
		if (Endpoint &server = *manager.Server(); server.ConnectionCount() >= manager.maxConnections)
		{
			std::vector<ConnectionId> connections = server.Connections();
			// Counting starts at the newest: of 40 anonymous connections from one address, the 8
			// oldest go.
			std::ranges::reverse(connections);
			std::unordered_map<std::string, int> countsByAddress;
			for (const ConnectionId connection : connections)
				if (isAnonymous(connection) && ++countsByAddress[server.AddressOf(connection)] > keptPerAddress)
					server.Disconnect(connection);
		}
		co_await NextFrame{};
	}
}

}
