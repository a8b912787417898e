#pragma once

#include <memory>
#include <string>

#include "engine/core/object/Event.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

struct RemoteEndPoint
{
	std::string address;
	int port = 0;
	auto operator<=>(const RemoteEndPoint &) const = default;
};

// Finds games on the local network by UDP broadcast. Several processes on one machine can search and respond at the
// same time.
class LanDiscovery : public Component
{
public:
	static void Describe(ClassInfo<LanDiscovery> &c);
	LanDiscovery();
	~LanDiscovery() override;

	int discoveryPort = 7771;
	float searchInterval = 1.0f; // seconds between queries

	// Responds to queries with `data` and the game's port. Redundant starts and stops are harmless.
	void StartServer(std::string data, int gamePort);
	void StopServer();
	// Broadcasts a query every `searchInterval` until stopped.
	void StartClient();
	void StopClient();

	// Raised for every response, with the game's address and port and the server's data.
	Event<const RemoteEndPoint &, const std::string &> onReceivedBroadcast;

protected:
	void OnUpdate() override;
	void OnDestroy() override;

private:
	class Socket;
	std::unique_ptr<Socket> server, client;
	std::string serverData;
	int serverGamePort = 0;
	double nextQueryTime = 0.0;
};

}
