#pragma once

#include <optional>
#include <string>

#include "engine/net/transport/NetworkManager.h"
#include "server/mmo/protocol/AppServer.h"

namespace Talvaro::MMO
{

// The link of a map-spawn, map or chat server to the central server. It registers once connected, asks again every 5 s
// while it is refused, and reconnects after every loss. The owner adds its own handlers with Handle.
//
// The link updates and flushes itself in every frame, so it must live as long as its owner.
class CentralAppServerRegister : public ClientEndpoint
{
public:
	// The transport is chosen anew for each connection, from the settings that both have by then.
	CentralAppServerRegister(NetworkManager &owner, const AppServer &appServer);

	std::function<void()> onConnected; // called before the server registers
	// Called with every answer to a registration, a refusal or a timeout included.
	MMO::ResponseCallback<ResponseAppServerRegisterMessage> onAppServerRegistered;

	// From an accepted registration until the connection ends.
	bool IsRegisteredToCentralServer() const { return isRegistered; }

	void OnStartServer();
	void OnStopServer();
	void ConnectToCentralServer();
	void DisconnectFromCentralServer(); // also ends a countdown

	void Update() override;

protected:
	void OnConnected() override;
	void OnDisconnected(const DisconnectInfo &info) override;
	void OnNetworkError(const std::string &error) override;

private:
	void Register();
	void OnAppServerRegistered(AckResponseCode code, const ResponseAppServerRegisterMessage &response);
	void CountDown();
	void Log(std::string_view text) const;

	const AppServer &appServer;
	bool isRegistered = false;
	std::optional<double> registerTime;  // of the next attempt after a refusal
	std::optional<double> countdownTime; // of the next step towards reconnecting
	int countdown = 0;                   // seconds
};

}
