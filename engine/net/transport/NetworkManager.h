#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/net/transport/Endpoint.h"
#include "engine/net/transport/Transport.h"

namespace Talvaro
{

class ClientEndpoint;
class LocalNetwork;

// Runs a server, a client, or both in one process (a host). The steps below are there to be replaced; the derived class
// calls the base's, where it pleases.
//
// On a host the server comes up first and goes down last, and its own client is an ordinary connection.
class NetworkManager : public Component
{
public:
	static void Describe(ClassInfo<NetworkManager> &c);
	NetworkManager();
	~NetworkManager() override;

	std::string networkAddress = "localhost"; // of the server, for clients
	int networkPort = 7770;                   // 0: any free one
	int maxConnections = 4;
	bool useWebSocket = false;
	WebSocketSettings webSocket;
	TransportFactory transportFactory; // in place of the two above

	// False when the port can't be had.
	virtual bool StartServer();
	ClientEndpoint *StartClient() { return StartClient(networkAddress, networkPort); }
	virtual ClientEndpoint *StartClient(const std::string &address, int port);
	// Offline: server and client in this process alone, without a socket. The same bytes travel.
	virtual bool StartHost(bool isOffline = false);
	void StopServer();
	void StopClient();
	void StopHost(); // client, then server

	bool IsServer() const { return isServer; }
	bool IsClient() const { return client != nullptr; }
	bool IsClientConnected() const;
	bool IsOffline() const { return isOffline; }
	int Port() const; // of the running server

	// The two sides, none while they don't run.
	Endpoint *Server() const { return server.get(); }
	ClientEndpoint *Client() const { return client.get(); }
	std::vector<ConnectionId> Connections() const;
	// The server side's id of this process's own client, on a host.
	ConnectionId LocalConnection() const;
	void Disconnect(ConnectionId connection);

	// Messages, reliable and in order unless said otherwise.
	template <class M>
	void SendToClient(ConnectionId to, std::uint16_t messageId, const M &message, Channel channel = Channel::Reliable)
	{
		if (server)
			server->Send(to, messageId, message, channel);
	}
	template <class M>
	void SendToAllClients(std::uint16_t messageId, const M &message, Channel channel = Channel::Reliable)
	{
		for (ConnectionId connection : Connections())
			server->Send(connection, messageId, message, channel);
	}
	template <class M>
	void SendToServer(std::uint16_t messageId, const M &message, Channel channel = Channel::Reliable);

protected:
	// At every start of that side, before any traffic. What is registered through a virtual method stays replaceable:
	//   RegisterServerMessage(MsgTypes::Chat, &BaseGameNetworkManager::HandleChatAtServer);
	virtual void RegisterServerMessages() {}
	virtual void RegisterClientMessages() {}
	template <class T>
	void RegisterServerMessage(std::uint16_t messageId, void (T::*handler)(ConnectionId, NetReader &))
	{
		server->Handle(messageId, static_cast<T *>(this), handler);
	}
	template <class T>
	void RegisterClientMessage(std::uint16_t messageId, void (T::*handler)(ConnectionId, NetReader &));

	virtual void OnStartServer() {} // only when listening works; the own port is known
	virtual void OnStopServer() {}  // after the endpoint is gone
	virtual void OnStartClient(ClientEndpoint &endpoint) {}
	virtual void OnStopClient() {}
	virtual void OnStartHost() {}
	virtual void OnStopHost() {}
	virtual void OnPeerConnected(ConnectionId connection) {}
	virtual void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) {}
	virtual void OnClientConnected() {}
	// For lost or refused connections, not for one's own stop. The client has stopped.
	virtual void OnClientDisconnected(const DisconnectInfo &info) {}

	void OnCreate() override;
	void OnDestroy() override; // stops

	// Right when a connection of the server ends, before OnPeerDisconnected.
	virtual void ConnectionEnded(ConnectionId connection) {}
	// Once a frame, before and after everything else.
	virtual void UpdateNetwork();
	virtual void FlushNetwork();

private:
	class ServerSide;
	class ClientSide;

	std::unique_ptr<Transport> MakeTransport() const;
	bool StartServerSide();
	void Begin();

	std::unique_ptr<Endpoint> server;
	std::unique_ptr<ClientEndpoint> client;
	std::vector<std::unique_ptr<Endpoint>> ended; // until nothing of them is running
	std::shared_ptr<LocalNetwork> offlineNetwork;
	bool isServer = false;
	bool isHost = false;
	bool isOffline = false;
	bool hasBegun = false;
};

}

#include "engine/net/transport/ClientEndpoint.h"

namespace Talvaro
{

template <class M> void NetworkManager::SendToServer(std::uint16_t messageId, const M &message, Channel channel)
{
	if (client)
		client->Send(messageId, message, channel);
}

template <class T>
void NetworkManager::RegisterClientMessage(std::uint16_t messageId, void (T::*handler)(ConnectionId, NetReader &))
{
	client->Handle(messageId, static_cast<T *>(this), handler);
}

}
