#include "engine/net/transport/LanDiscovery.h"

#include <algorithm>
#include <array>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/core/math/Random.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/net/transport/NetworkInterfaces.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

namespace
{

// Query: magic, query id. Response: magic, query id, server id, game port, server data.
constexpr std::uint32_t queryMagic = 0x3F545641, responseMagic = 0x21545641;
constexpr std::size_t maxDataSize = 1000;
constexpr int maxDatagramsPerFrame = 64;

sockaddr_in MakeAddress(std::uint32_t address, int port)
{
	sockaddr_in result{};
	result.sin_family = AF_INET;
	result.sin_addr.s_addr = address;
	result.sin_port = htons(static_cast<std::uint16_t>(port));
	return result;
}

}

class LanDiscovery::Socket
{
public:
	// Port 0 selects an ephemeral port. With SO_REUSEADDR, all servers on this machine receive every query.
	explicit Socket(int port) : handle(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0))
	{
		const int on = 1;
		setsockopt(handle, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
		setsockopt(handle, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
		const sockaddr_in address = MakeAddress(htonl(INADDR_ANY), port);
		if (bind(handle, reinterpret_cast<const sockaddr *>(&address), sizeof address) != 0)
			LogError("[LanDiscovery] Cannot bind port {}: LAN games will not be discovered", port);
		SecureRandomBytes(&id, sizeof id);
	}
	~Socket() { close(handle); }

	void Send(const sockaddr_in &to, const NetWriter &writer) const
	{
		sendto(handle, writer.Bytes().data(), writer.Size(), 0, reinterpret_cast<const sockaddr *>(&to), sizeof to);
	}

	// Non-blocking: returns false if no datagram is waiting. `datagram` is valid until the next call.
	bool Receive(sockaddr_in &from, std::span<const std::uint8_t> &datagram)
	{
		socklen_t length = sizeof from;
		const auto size =
			recvfrom(handle, buffer.data(), buffer.size(), 0, reinterpret_cast<sockaddr *>(&from), &length);
		datagram = std::span(buffer).first(static_cast<std::size_t>(std::max<ssize_t>(size, 0)));
		return size >= 0;
	}

	std::uint64_t id = 0;
	std::uint32_t queryId = 0; // client: id of the latest query
	// Address and id of the responders to the latest query, which a server may receive on several interfaces. Ids are
	// no secret, so they don't tell servers of several addresses apart.
	std::set<std::pair<std::uint32_t, std::uint64_t>> responders;
	std::vector<NetworkInterface> interfaces; // client: as of the latest query

private:
	int handle;
	// A large allocation in every frame would make the allocator tidy up all small ones each time.
	std::array<std::uint8_t, 2048> buffer;
};

LanDiscovery::LanDiscovery() = default;
LanDiscovery::~LanDiscovery() = default;

void LanDiscovery::Describe(ClassInfo<LanDiscovery> &c)
{
	c.Base<Component>();
	c.Fields<&LanDiscovery::discoveryPort, &LanDiscovery::searchInterval>();
}

void LanDiscovery::StartServer(std::string data, int gamePort)
{
	if (data.size() > maxDataSize)
		return LogError("[LanDiscovery] The server data is too long ({} bytes): the game is not advertised",
						data.size());
	serverData = std::move(data);
	serverGamePort = gamePort;
	if (!server)
		server = std::make_unique<Socket>(discoveryPort);
}

void LanDiscovery::StopServer()
{
	server = nullptr;
}

void LanDiscovery::StartClient()
{
	if (client)
		return;
	client = std::make_unique<Socket>(0);
	nextQueryTime = 0.0;
}

void LanDiscovery::StopClient()
{
	client = nullptr;
}

void LanDiscovery::OnDestroy()
{
	StopServer();
	StopClient();
}

void LanDiscovery::OnUpdate()
{
	sockaddr_in from{};
	std::span<const std::uint8_t> bytes;
	for (int i = 0; server && i < maxDatagramsPerFrame && server->Receive(from, bytes); ++i)
	{
		NetReader query(bytes);
		const auto magic = query.Read<std::uint32_t>();
		const auto queryId = query.Read<std::uint32_t>();
		if (query.HasFailed() || magic != queryMagic)
			continue;
		NetWriter response;
		response.Value(responseMagic);
		response.Value(queryId);
		response.Value(server->id);
		response.Value(static_cast<std::uint16_t>(serverGamePort));
		response.Value(serverData);
		server->Send(from, response);
	}

	// The callback may call StopClient.
	for (int i = 0; client && i < maxDatagramsPerFrame && client->Receive(from, bytes); ++i)
	{
		NetReader response(bytes);
		const auto magic = response.Read<std::uint32_t>();
		const auto queryId = response.Read<std::uint32_t>();
		const auto id = response.Read<std::uint64_t>();
		const int port = response.Read<std::uint16_t>();
		const auto data = response.Read<std::string>();
		const bool isOwn = std::ranges::count(client->interfaces, from.sin_addr.s_addr, &NetworkInterface::address) > 0;
		if (response.HasFailed() || magic != responseMagic || queryId != client->queryId ||
			!client->responders.emplace(isOwn ? htonl(INADDR_LOOPBACK) : from.sin_addr.s_addr, id).second)
			continue;
		char address[INET_ADDRSTRLEN] = {};
		inet_ntop(AF_INET, &from.sin_addr, address, sizeof address);
		onReceivedBroadcast({address, port}, data);
	}

	const double now = App().clock.UnscaledTime();
	if (!client || now < nextQueryTime)
		return;
	nextQueryTime = now + searchInterval;
	client->responders.clear();
	NetWriter query;
	query.Value(queryMagic);
	query.Value(++client->queryId);
	client->Send(MakeAddress(htonl(0x7FFFFFFF), discoveryPort), query); // loopback, which works without a network
	client->interfaces = FindInterfaces();
	for (const NetworkInterface &own : client->interfaces)
		if (own.broadcast != 0)
			client->Send(MakeAddress(own.broadcast, discoveryPort), query);
}

}
