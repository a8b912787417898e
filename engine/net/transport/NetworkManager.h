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

// Runs a server, a client, or both in one process (a host). Derived classes override the callbacks below and choose
// when to call the base implementation.
//
// On a host the server starts first and stops last, and the local client is an ordinary connection.
class NetworkManager : public Component
{
public:
	static void Describe(ClassInfo<NetworkManager> &c);
	NetworkManager();
	~NetworkManager() override;

	std::string networkAddress = "localhost"; // the server that StartClient connects to
	int networkPort = 7770;                   // 0 selects an ephemeral port
	int maxConnections = 4;
	bool useWebSocket = false;
	WebSocketSettings webSocket;
	TransportFactory transportFactory; // if set, overrides `useWebSocket` and `webSocket`

	// Returns false if the port cannot be bound.
	virtual bool StartServer();
	ClientEndpoint *StartClient() { return StartClient(networkAddress, networkPort); }
	virtual ClientEndpoint *StartClient(const std::string &address, int port);
	// An offline host uses an in-process transport instead of a socket, with the same messages.
	virtual bool StartHost(bool isOffline = false);
	void StopServer();
	void StopClient();
	void StopHost(); // client, then server

	bool IsServer() const { return isServer; }
	bool IsClient() const { return client != nullptr; }
	bool IsClientConnected() const;
	bool IsOffline() const { return isOffline; }
	int Port() const; // of the running server

	// Null while that side is not running.
	Endpoint *Server() const { return server.get(); }
	ClientEndpoint *Client() const { return client.get(); }
	std::vector<ConnectionId> Connections() const;
	// On a host: the connection id of the local client.
	ConnectionId LocalConnection() const;
	void Disconnect(ConnectionId connection);

	// Messages are reliable and ordered by default.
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
	// Called whenever that side starts, before any traffic. Virtual handlers can be overridden as usual:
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

	virtual void OnStartServer() {} // the server is listening and Port() is valid
	virtual void OnStopServer() {}  // the endpoint is already closed
	virtual void OnStartClient(ClientEndpoint &endpoint) {}
	virtual void OnStopClient() {}
	virtual void OnStopping() {} // before either side stops; its endpoint and objects still exist
	virtual void OnPeerConnected(ConnectionId connection) {}
	virtual void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) {}
	// Server: whether a client may be dropped for another when the server is full.
	virtual ClientStanding StandingOf(ConnectionId connection) const { return ClientStanding::Member; }
	virtual void OnClientConnected() {}
	// The connection was lost or rejected, and the client has stopped. Not called after StopClient.
	virtual void OnClientDisconnected(const DisconnectInfo &info) {}

	void OnCreate() override;
	void OnDestroy() override; // calls StopHost

	// Server: called when a connection closes, just before OnPeerDisconnected.
	virtual void OnConnectionClosed(ConnectionId connection) {}
	// Called at the start and at the end of every frame.
	virtual void UpdateNetwork();
	virtual void FlushNetwork();

private:
	class ServerSide;
	class ClientSide;

	std::unique_ptr<Transport> MakeTransport() const;
	std::unique_ptr<Transport> MakeThreaded(double maxStall) const; // seconds, see MakeThreadedTransport
	bool StartServerSide();
	void ScheduleUpdates();

	std::unique_ptr<Endpoint> server;
	std::unique_ptr<ClientEndpoint> client;
	std::vector<std::unique_ptr<Endpoint>> stoppedEndpoints; // deleted in the next update: a handler may be running
	std::shared_ptr<LocalNetwork> offlineNetwork;
	bool isServer = false;
	bool isOffline = false;
	bool areUpdatesScheduled = false;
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
