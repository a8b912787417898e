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

// Finds games on the local network by UDP broadcast. Several processes of one machine can search and answer side by
// side.
class LanDiscovery : public Component
{
public:
	static void Describe(ClassInfo<LanDiscovery> &c);
	LanDiscovery();
	~LanDiscovery() override;

	int discoveryPort = 7771;
	float searchInterval = 1.0f; // seconds between two questions

	// The host's side answers with `data` and the port of its game. Starting twice or stopping without need does
	// nothing.
	void StartServer(std::string data, int gamePort);
	void StopServer();
	// The other side asks again and again until it is stopped.
	void StartClient();
	void StopClient();

	// The game's address and port, and the answer text; again with every answer.
	Event<const RemoteEndPoint &, const std::string &> onReceivedBroadcast;

protected:
	void OnFrame() override;
	void OnDestroy() override;

private:
	class Socket;
	std::unique_ptr<Socket> server, client;
	std::string serverData;
	int serverGamePort = 0;
	double nextSearch = 0.0;
};

}
