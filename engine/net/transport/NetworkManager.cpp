#include "engine/net/transport/NetworkManager.h"

#include <utility>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/net/transport/LocalTransport.h"

namespace Talvaro
{

class NetworkManager::ServerSide final : public Endpoint
{
public:
	ServerSide(NetworkManager &value, std::unique_ptr<Transport> carrier)
		: Endpoint(value.App(), std::move(carrier)), manager(value)
	{
	}

private:
	void OnPeerConnected(ConnectionId connection) override { manager.OnPeerConnected(connection); }
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override
	{
		manager.ConnectionEnded(connection);
		manager.OnPeerDisconnected(connection, info);
	}

	NetworkManager &manager;
};

class NetworkManager::ClientSide final : public ClientEndpoint
{
public:
	ClientSide(NetworkManager &value, std::unique_ptr<Transport> carrier)
		: ClientEndpoint(value.App(), std::move(carrier)), manager(value)
	{
	}

private:
	void OnConnected() override { manager.OnClientConnected(); }
	void OnDisconnected(const DisconnectInfo &info) override
	{
		const DisconnectInfo kept = info;
		manager.StopClient();
		manager.OnClientDisconnected(kept);
	}

	NetworkManager &manager;
};

NetworkManager::NetworkManager() = default;
NetworkManager::~NetworkManager() = default;

void NetworkManager::Describe(ClassInfo<NetworkManager> &c)
{
	c.Base<Component>();
	c.Field("networkAddress", &NetworkManager::networkAddress);
	c.Field("networkPort", &NetworkManager::networkPort);
	c.Field("maxConnections", &NetworkManager::maxConnections);
	c.Field("useWebSocket", &NetworkManager::useWebSocket);
}

void NetworkManager::OnCreate()
{
	Begin();
}

void NetworkManager::Begin()
{
	if (std::exchange(hasBegun, true))
		return;
	App().AddWork(
		FramePart::Network, [this] { UpdateNetwork(); }, this);
	App().AddWork(
		FramePart::Send, [this] { FlushNetwork(); }, this);
}

void NetworkManager::OnDestroy()
{
	StopHost();
}

std::unique_ptr<Transport> NetworkManager::MakeTransport() const
{
	if (isOffline)
		return offlineNetwork->MakeTransport();
	if (transportFactory)
		return transportFactory();
	return useWebSocket ? MakeWebSocketTransport(webSocket) : MakeUdpTransport();
}

// --- starts

bool NetworkManager::StartServer()
{
	isOffline = false;
	return StartServerSide();
}

bool NetworkManager::StartServerSide()
{
	StopHost();
	Begin();
	auto side = std::make_unique<ServerSide>(*this, MakeTransport());
	if (!side->Listen(networkPort, maxConnections))
		return false;
	server = std::move(side);
	isServer = true;
	RegisterServerMessages();
	OnStartServer();
	return true;
}

ClientEndpoint *NetworkManager::StartClient(const std::string &address, int port)
{
	StopClient();
	if (!isServer)
		isOffline = false;
	Begin();
	client = std::make_unique<ClientSide>(*this, MakeTransport());
	RegisterClientMessages();
	client->Connect(address, port);
	if (server)
		server->localSecret = client->secret;
	OnStartClient(*client);
	return client.get();
}

bool NetworkManager::StartHost(bool offline)
{
	StopHost();
	isOffline = offline;
	if (offline)
		offlineNetwork = std::make_shared<LocalNetwork>();
	if (!StartServerSide())
		return false;
	isHost = true;
	StartClient("127.0.0.1", server->Port());
	OnStartHost();
	return true;
}

// --- stops

void NetworkManager::StopClient()
{
	if (!client)
		return;
	client->Stop();
	ended.push_back(std::move(client));
	OnStopClient();
}

void NetworkManager::StopServer()
{
	if (!isServer)
		return;
	if (server)
	{
		server->Stop();
		ended.push_back(std::move(server));
	}
	OnStopServer();
	isServer = false;
}

void NetworkManager::StopHost()
{
	const bool wasHost = std::exchange(isHost, false);
	StopClient();
	StopServer();
	if (wasHost)
		OnStopHost();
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
	ended.clear();
	// A handler may stop either side: it lives on in `ended`.
	if (Endpoint *side = server.get())
		side->Update();
	if (Endpoint *side = client.get())
		side->Update();
}

void NetworkManager::FlushNetwork()
{
	if (client)
		client->Flush();
	if (server)
		server->Flush();
}

}
