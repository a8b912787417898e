#pragma once

#include <algorithm>
#include <array>
#include <chrono>
#include <ctime>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include <enet/enet.h>

#include "benches/BenchReport.h"
#include "engine/net/replication/NetworkObjects.h"
#include "engine/net/replication/StateStream.h"
#include "engine/net/transport/Transport.h"
#include "tests/support/RecordingTransport.h"

// Load generation for benchmarks of servers with many players.
namespace Talvaro
{

struct SentPacket
{
	LinkId link;
	Channel channel;
	std::size_t size;
};

// A UDP transport that notes each outgoing packet in `sent`, without copying its bytes.
inline std::unique_ptr<Transport> MakeMeteredTransport(std::vector<SentPacket> &sent)
{
	const auto note = [&sent](LinkId link, Channel channel, std::span<const std::uint8_t> packet) {
		sent.push_back({link, channel, packet.size()});
	};
	return std::make_unique<RecordingTransport>(MakeUdpTransport(60.0), note);
}

// Simulated clients that respond like real ones but keep no world state. Twenty share a socket.
class SimulatedClients
{
public:
	SimulatedClients(int count, int port) : clients(static_cast<std::size_t>(count))
	{
		server.port = static_cast<enet_uint16>(port);
		enet_address_set_host_ip(&server, "127.0.0.1");
		for (Client &client : clients)
		{
			if (hosts.size() < 2 || pending == ClientsPerSocket) // the first client, used by Flood, has its own socket
			{
				hosts.push_back(enet_host_create(nullptr, ClientsPerSocket, 3, 0, 0));
				pending = 0;
			}
			client.peer = enet_host_connect(hosts.back(), &server, 3, 0);
			client.peer->data = &client;
			++pending;
		}
	}
	~SimulatedClients()
	{
		for (ENetHost *host : hosts)
			enet_host_destroy(host);
	}

	std::function<void(NetWriter &)> writeReadyExtra; // optional: appends to each ready message

	void Update(double now)
	{
		ENetEvent event;
		for (ENetHost *host : hosts)
			while (enet_host_service(host, &event, 0) > 0)
			{
				auto &client = *static_cast<Client *>(event.peer->data);
				if (event.type == ENET_EVENT_TYPE_CONNECT)
				{
					NetWriter hello;
					hello.Value(ProtocolVersion);
					hello.Value(std::uint64_t{0});
					Send(client, FirstReservedMessage, hello, true);
				}
				if (event.type != ENET_EVENT_TYPE_RECEIVE)
					continue;
				HandlePacket(client, {event.packet->data, event.packet->dataLength});
				enet_packet_destroy(event.packet);
			}
		// Stagger the acks over four frames.
		NetWriter ack;
		for (std::size_t i = ++frame % 4; i < clients.size(); i += 4)
			if (ack.Clear(); clients[i].stream.WriteAck(ack, now))
				Send(clients[i], static_cast<std::uint16_t>(ReplicationMessage::Ack), ack, false);
		Flush();
	}

	// Sends a remote call on the object that each client owns.
	template <class F> void Call(std::uint8_t function, F writeArguments)
	{
		NetWriter call;
		for (std::size_t i = 0; i < clients.size(); ++i)
			if (Client &client = clients[i]; client.own)
			{
				call.Clear();
				call.Value(client.own);
				call.Value(function);
				writeArguments(call, i);
				Send(client, static_cast<std::uint16_t>(ReplicationMessage::Call), call, true);
			}
	}

	// The first client calls a function of its object `count` times, each in a datagram of its own.
	void Flood(std::uint8_t function, int count, std::size_t padding)
	{
		NetWriter call;
		call.Value(clients[0].own);
		call.Value(function);
		call.Append(std::vector<std::uint8_t>(padding));
		for (int i = 0; i < count; ++i)
		{
			Send(clients[0], static_cast<std::uint16_t>(ReplicationMessage::Call), call, false);
			enet_host_flush(hosts[0]);
		}
	}

	void Flush()
	{
		for (ENetHost *host : hosts)
			enet_host_flush(host);
	}

private:
	static constexpr std::size_t ClientsPerSocket = 20;
	struct Client
	{
		ENetPeer *peer = nullptr;
		ObjectId own;
		NetWriter unused;
		StateStream stream{unused, [](const NetWriter &) {}};
	};

	static void Send(Client &client, std::uint16_t id, const NetWriter &payload, bool isReliable)
	{
		NetWriter number, packet;
		number.Packed(id);
		packet.Packed(static_cast<std::uint32_t>(number.Size() + payload.Size()));
		packet.Append(number.Bytes());
		packet.Append(payload.Bytes());
		const std::uint32_t flags = isReliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNSEQUENCED;
		ENetPacket *enetPacket = enet_packet_create(packet.Bytes().data(), packet.Size(), flags);
		if (enet_peer_send(client.peer, isReliable ? 0 : 2, enetPacket) != 0)
			enet_packet_destroy(enetPacket);
	}

	void HandlePacket(Client &client, std::span<const std::uint8_t> packet) const
	{
		for (NetReader reader(packet); !reader.IsAtEnd();)
		{
			NetReader message(reader.ReadBytes(reader.ReadPacked<std::uint32_t>()));
			const auto id = static_cast<ReplicationMessage>(message.ReadPacked<std::uint16_t>());
			if (id == ReplicationMessage::State)
				client.stream.Acknowledge(client.stream.ReadSequence(message));
			if (id == ReplicationMessage::Spawn)
			{
				const auto object = message.Read<ObjectId>();
				if (message.Read<std::uint8_t>() & 2)
					client.own = object;
			}
			if (id != ReplicationMessage::SceneChange)
				continue;
			NetWriter ready;
			ready.Value(message.Read<std::uint32_t>());
			if (writeReadyExtra)
				writeReadyExtra(ready);
			Send(client, static_cast<std::uint16_t>(ReplicationMessage::Ready), ready, true);
		}
	}

	ENetAddress server{};
	std::vector<ENetHost *> hosts;
	std::vector<Client> clients;
	std::size_t pending = 0, frame = 0;
};

// Baseline: the CPU times of 60 frames that send the same packets with ENet alone, while each client replies with
// `replySize` bytes.
inline std::vector<double> BareEnetFrameTimes(const std::vector<SentPacket> &sent, int players,
											  std::size_t replySize = 0)
{
	ENetAddress any{ENET_HOST_ANY, 0};
	ENetHost *server = enet_host_create(&any, static_cast<std::size_t>(players), 3, 0, 0);
	std::vector<ENetHost *> clients;
	ENetAddress address{0, server->address.port};
	enet_address_set_host_ip(&address, "127.0.0.1");
	for (int i = 0; i < players; ++i)
	{
		if (i % 20 == 0)
			clients.push_back(enet_host_create(nullptr, 20, 3, 0, 0));
		enet_host_connect(clients.back(), &address, 3, 0);
	}
	const auto service = [](ENetHost *host)
	{
		ENetEvent event;
		while (enet_host_service(host, &event, 0) > 0)
			if (event.type == ENET_EVENT_TYPE_RECEIVE)
				enet_packet_destroy(event.packet);
	};
	const auto start = std::chrono::steady_clock::now();
	while (server->connectedPeers < static_cast<std::size_t>(players) &&
		   std::chrono::steady_clock::now() - start < std::chrono::seconds(20))
	{
		service(server);
		for (ENetHost *client : clients)
			service(client);
	}
	std::size_t total = 0;
	for (const SentPacket &packet : sent)
		total += packet.size;
	const std::vector<std::uint8_t> bytes(total, 7); // distinct memory for each packet
	std::vector<double> times;
	for (int i = 0; i < 60; ++i)
	{
		const double before = ThreadCpuTime();
		service(server);
		const std::uint8_t *next = bytes.data();
		for (const SentPacket &packet : sent)
		{
			const std::uint32_t flags =
				packet.channel == Channel::Reliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNSEQUENCED;
			enet_peer_send(&server->peers[packet.link], static_cast<std::uint8_t>(packet.channel),
						   enet_packet_create(next, packet.size, flags));
			next += packet.size;
		}
		enet_host_flush(server);
		times.push_back(ThreadCpuTime() - before);
		for (ENetHost *client : clients)
		{
			service(client);
			for (std::size_t peer = 0; replySize > 0 && peer < client->connectedPeers; ++peer)
				enet_peer_send(&client->peers[peer], 0,
							   enet_packet_create(bytes.data(), replySize, ENET_PACKET_FLAG_RELIABLE));
			enet_host_flush(client);
		}
	}
	for (ENetHost *client : clients)
		enet_host_destroy(client);
	enet_host_destroy(server);
	return times;
}

}
