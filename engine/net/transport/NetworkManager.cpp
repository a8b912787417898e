/*
 * Ties a server and a client endpoint to one component and to the frame. A start builds a
 * transport, wraps it in an endpoint that reports back to the manager, and registers the message
 * handlers before the start callback runs. Two frame callbacks then drive both endpoints: one
 * updates them, the other flushes. A stopped endpoint waits in a list until the next update,
 * because the stop may come from one of its own handlers.
 */
#include "engine/net/transport/NetworkManager.h"

#include <utility>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/net/transport/LocalTransport.h"
#include "engine/net/transport/ThreadedTransport.h"

namespace Talvaro
{

class NetworkManager::ServerSide final : public Endpoint
{
public:
	ServerSide(NetworkManager &value, std::unique_ptr<Transport> ownedTransport)
		: Endpoint(value.App(), std::move(ownedTransport)), manager(value)
	{
	}

private:
	void OnPeerConnected(ConnectionId connection) override { manager.OnPeerConnected(connection); }
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override
	{
		manager.OnConnectionClosed(connection);
		manager.OnPeerDisconnected(connection, info);
	}
	ClientStanding StandingOf(ConnectionId connection) const override { return manager.StandingOf(connection); }

	NetworkManager &manager;
};

class NetworkManager::ClientSide final : public ClientEndpoint
{
public:
	ClientSide(NetworkManager &value, std::unique_ptr<Transport> ownedTransport)
		: ClientEndpoint(value.App(), std::move(ownedTransport)), manager(value)
	{
	}

private:
	void OnConnected() override { manager.OnClientConnected(); }
	void OnDisconnected(const DisconnectInfo &info) override
	{
		// StopClient closes the endpoint that passed `info`, so the copy keeps the details
		// independent of it. Stopping first lets the callback start a new client.
		const DisconnectInfo copy = info;
		manager.StopClient();
		manager.OnClientDisconnected(copy);
	}

	NetworkManager &manager;
};

NetworkManager::NetworkManager() = default;
NetworkManager::~NetworkManager() = default;

void NetworkManager::Describe(ClassInfo<NetworkManager> &c)
{
	c.Base<Component>();
	c.Fields<&NetworkManager::networkAddress, &NetworkManager::networkPort, &NetworkManager::maxConnections,
			 &NetworkManager::useWebSocket>();
}

void NetworkManager::OnCreate()
{
	ScheduleUpdates();
}

void NetworkManager::ScheduleUpdates()
{
	// Both kinds of start call this too, so a second call must not add the callbacks again, or
	// each frame would update twice.
	if (std::exchange(areUpdatesScheduled, true))
		return;
	App().AddFrameCallback(
		FramePhase::Network, [this] { UpdateNetwork(); }, this);
	App().AddFrameCallback(
		FramePhase::Send, [this] { FlushNetwork(); }, this);
}

void NetworkManager::OnDestroy()
{
	// Here the overrides of derived classes still run, which they would not from the base
	// destructor.
	StopHost();
}

std::unique_ptr<Transport> NetworkManager::MakeTransport() const
{
	// An offline server and its local client must share this one network to find each other.
	if (isOffline)
		return offlineNetwork->MakeTransport();
	if (transportFactory)
		return transportFactory();
	return useWebSocket ? MakeWebSocketTransport(webSocket) : MakeUdpTransport();
}

// On a thread of its own, a connection outlasts a frame that loads a scene or compiles shaders for a long time.
std::unique_ptr<Transport> NetworkManager::MakeThreaded(double maxStall) const
{
	auto transport = MakeTransport();
	return isOffline || transportFactory ? std::move(transport) : MakeThreadedTransport(std::move(transport), maxStall);
}

// --- starting

bool NetworkManager::StartServer()
{
	isOffline = false;
	return StartServerSide();
}

bool NetworkManager::StartServerSide()
{
	StopHost();
	ScheduleUpdates();
	auto endpoint = std::make_unique<ServerSide>(*this, MakeThreaded(10.0));
	if (!endpoint->Listen(networkPort, maxConnections))
		return false;
	// Registering handlers dereferences `server`, so it must be set first. A failed Listen leaves
	// it null.
	server = std::move(endpoint);
	isServer = true;
	RegisterServerMessages();
	OnStartServer();
	return true;
}

ClientEndpoint *NetworkManager::StartClient(const std::string &address, int port)
{
	StopClient();
	// On a host the client keeps the server's mode. Alone, it must not end up on the in-process
	// network of an earlier offline host.
	if (!isServer)
		isOffline = false;
	ScheduleUpdates();
	// A host's own client stalls together with its server, and must not notice.
	client = std::make_unique<ClientSide>(*this, server ? MakeTransport() : MakeThreaded(30.0));
	RegisterClientMessages();
	client->Connect(address, port);
	if (server)
		server->localClientToken = client->hostToken;
	OnStartClient(*client);
	return client.get();
}

bool NetworkManager::StartHost(bool offline)
{
	StopHost();
	// Set after StopHost, so that the callbacks of the old session still see its mode.
	isOffline = offline;
	if (offline)
		offlineNetwork = std::make_shared<LocalNetwork>();
	// StartServer would reset `isOffline`.
	if (!StartServerSide())
		return false;
	// Uses the bound port, since `networkPort` may be 0.
	StartClient("127.0.0.1", server->Port());
	return true;
}

// --- stopping

void NetworkManager::StopClient()
{
	if (!client)
		return;
	OnStopping();
	client->Stop();
	stoppedEndpoints.push_back(std::move(client));
	OnStopClient();
}

void NetworkManager::StopServer()
{
	if (!isServer)
		return;
	if (server)
	{
		OnStopping();
		server->Stop();
		stoppedEndpoints.push_back(std::move(server));
	}
	// IsServer() is still true in this callback, although Server() is already null.
	OnStopServer();
	isServer = false;
}

void NetworkManager::StopHost()
{
	StopClient();
	StopServer();
}

// --- state

bool NetworkManager::IsClientConnected() const
{
	return client && client->IsConnected();
}

int NetworkManager::Port() const
{
	return server ? server->Port() : 0;
}

std::vector<ConnectionId> NetworkManager::Connections() const
{
	return server ? server->Connections() : std::vector<ConnectionId>();
}

ConnectionId NetworkManager::LocalConnection() const
{
	return server ? server->localId : NoConnection;
}

void NetworkManager::Disconnect(ConnectionId connection)
{
	if (server)
		server->Disconnect(connection);
}

void NetworkManager::UpdateNetwork()
{
	// The list is emptied first, so an endpoint stopped while this loop runs goes into the new
	// list and lives until the next update.
	for (const auto &endpoint : std::exchange(stoppedEndpoints, {}))
		endpoint->ExpireRequests();
	// A handler may stop either endpoint; `stoppedEndpoints` keeps it alive until the next update.
	if (Endpoint *endpoint = server.get())
		endpoint->Update();
	// Read only after the server's update, which may have stopped or replaced the client.
	if (Endpoint *endpoint = client.get())
		endpoint->Update();
}

void NetworkManager::FlushNetwork()
{
	if (client)
		client->Flush();
	if (server)
		server->Flush();
}

}
