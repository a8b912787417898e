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
#include "engine/net/replication/NetworkTransform.h"
#include "engine/net/replication/StateStream.h"
#include "engine/net/transport/ThreadedTransport.h"
#include "engine/net/transport/Transport.h"
#include "session/manager/MsgTypes.h"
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
inline std::unique_ptr<Transport> MakeMeteredTransport(std::vector<SentPacket> &sent, bool isThreaded = false)
{
	const auto note = [&sent](LinkId link, Channel channel, std::span<const std::uint8_t> packet) {
		sent.push_back({link, channel, packet.size()});
	};
	auto udp = MakeUdpTransport(60.0);
	return std::make_unique<RecordingTransport>(isThreaded ? MakeThreadedTransport(std::move(udp)) : std::move(udp),
												note);
}

// Simulated clients that respond like real ones but keep no world state. Twenty share a socket.
class SimulatedClients
{
public:
	// At most `joinsPerUpdate` connect in each Update: a thousand who arrive in one place at once lose most packets.
	SimulatedClients(int count, int port, std::size_t joinsPerUpdate = 1'000'000)
		: clients(static_cast<std::size_t>(count)), joinsPerUpdate(joinsPerUpdate)
	{
		server.port = static_cast<enet_uint16>(port);
		enet_address_set_host_ip(&server, "127.0.0.1");
		while (hosts.size() <= SocketOf(clients.size() - 1))
		{
			hosts.push_back(enet_host_create(nullptr, ClientsPerSocket, 3, 0, 0));
			enet_socket_set_option(hosts.back()->socket, ENET_SOCKOPT_RCVBUF, 4 * 1024 * 1024);
		}
		ConnectNext();
	}
	~SimulatedClients()
	{
		for (ENetHost *host : hosts)
			enet_host_destroy(host);
	}

	std::function<void(NetWriter &)> writeReadyExtra; // optional: appends to each ready message
	std::function<void(NetWriter &, std::string_view challenge)> writeProof; // for servers that are LAN hosts
	std::vector<SentPacket> *log = nullptr;           // optional: notes what the clients send, by their index
	std::size_t spawnBytes = 0;                       // of all spawn messages that they have received
	std::size_t maxConnected = SIZE_MAX;              // the others wait until it is raised

	ObjectId OwnObject(std::size_t client) const { return clients[client].own; }
	// Where the client believes its object to be; none until the server has teleported it once.
	const std::optional<TransformSample> &Pose(std::size_t client) const { return clients[client].pose; }

	// Moves the client's object, as an owner with authority does.
	void SendPose(std::size_t index, Vector3 position, const Quaternion &rotation)
	{
		Client &client = clients[index];
		client.pose = {position, rotation, client.pose->teleportCount};
		NetWriter field, state;
		field.Value(client.poseField);
		field.Packed(client.poseRevision);
		field.Value(*client.pose);
		state.Value(++client.sequence);
		state.Value(client.own);
		state.Packed(static_cast<std::uint32_t>(field.Size()));
		state.Append(field.Bytes());
		Send(client, static_cast<std::uint16_t>(ReplicationMessage::State), state, false);
	}

	template <class... Args> void CallFrom(std::size_t index, std::uint8_t function, const Args &...arguments)
	{
		NetWriter call;
		call.Value(clients[index].own);
		call.Value(function);
		(call.Value(arguments), ...);
		Send(clients[index], static_cast<std::uint16_t>(ReplicationMessage::Call), call, true);
	}

	// The client leaves, and a new one takes its place.
	void Replace(std::size_t index)
	{
		Client &client = clients[index];
		ENetHost *host = client.peer->host;
		enet_peer_disconnect_now(client.peer, 1);
		std::destroy_at(&client);
		std::construct_at(&client);
		client.peer = enet_host_connect(host, &server, 3, 0);
		client.peer->data = &client;
	}

	void Update(double now)
	{
		ConnectNext();
		ENetEvent event;
		for (ENetHost *host : hosts)
			while (enet_host_service(host, &event, 0) > 0)
			{
				auto &client = *static_cast<Client *>(event.peer->data);
				if (event.type == ENET_EVENT_TYPE_CONNECT)
				{
					enet_peer_timeout(event.peer, 0, 600'000, 600'000); // a benchmark may leave its world alone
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
	void ConnectNext()
	{
		for (std::size_t i = 0; i < joinsPerUpdate && connected < std::min(clients.size(), maxConnected); ++i)
		{
			Client &client = clients[connected];
			client.peer = enet_host_connect(hosts[SocketOf(connected++)], &server, 3, 0);
			client.peer->data = &client;
		}
	}

	static constexpr std::size_t ClientsPerSocket = 20;
	// The first client, used by Flood, has its own.
	static std::size_t SocketOf(std::size_t client) { return (client + ClientsPerSocket - 1) / ClientsPerSocket; }

	struct Client
	{
		ENetPeer *peer = nullptr;
		ObjectId own;
		std::optional<TransformSample> pose;
		std::uint32_t poseRevision = 0;
		std::uint8_t poseField = 0;
		std::uint16_t sequence = 0; // of its last state packet
		NetWriter unused;
		StateStream stream{unused, [](const NetWriter &) {}};
	};

	void Send(Client &client, std::uint16_t id, const NetWriter &payload, bool isReliable)
	{
		NetWriter number, packet;
		number.Packed(id);
		packet.Packed(static_cast<std::uint32_t>(number.Size() + payload.Size()));
		packet.Append(number.Bytes());
		packet.Append(payload.Bytes());
		if (log)
			log->push_back({static_cast<LinkId>(&client - clients.data()),
							isReliable ? Channel::Reliable : Channel::Unreliable, packet.Size()});
		const std::uint32_t flags = isReliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNSEQUENCED;
		ENetPacket *enetPacket = enet_packet_create(packet.Bytes().data(), packet.Size(), flags);
		if (enet_peer_send(client.peer, isReliable ? 0 : 2, enetPacket) != 0)
			enet_packet_destroy(enetPacket);
	}

	void HandlePacket(Client &client, std::span<const std::uint8_t> packet)
	{
		for (NetReader reader(packet); !reader.IsAtEnd();)
		{
			NetReader message(reader.ReadBytes(reader.ReadPacked<std::uint32_t>()));
			const auto number = message.ReadPacked<std::uint16_t>();
			if (number == MsgTypes::GuestChallenge)
			{
				NetWriter proof;
				writeProof(proof, message.Read<std::string>());
				Send(client, MsgTypes::GuestProof, proof, true);
			}
			const auto id = static_cast<ReplicationMessage>(number);
			if (id == ReplicationMessage::State)
				client.stream.Acknowledge(client.stream.ReadSequence(message));
			if (id == ReplicationMessage::Spawn)
			{
				spawnBytes += message.Remaining().size();
				const auto object = message.Read<ObjectId>();
				if (message.Read<std::uint8_t>() & 2)
					client.own = object;
			}
			if (id == ReplicationMessage::Snapshot && message.Read<ObjectId>() == client.own) // a teleport
			{
				message.Read<std::uint16_t>();
				client.poseField = message.Read<std::uint8_t>();
				client.poseRevision = message.ReadPacked<std::uint32_t>();
				client.pose = message.Read<TransformSample>();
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
	std::size_t frame = 0, connected = 0, joinsPerUpdate;
};

// Baseline: a server and its clients on ENet alone.
class BareEnet
{
public:
	explicit BareEnet(int players)
	{
		ENetAddress any{ENET_HOST_ANY, 0};
		server = enet_host_create(&any, static_cast<std::size_t>(players), 3, 0, 0);
		enet_socket_set_option(server->socket, ENET_SOCKOPT_RCVBUF, 4 * 1024 * 1024);
		ENetAddress address{0, server->address.port};
		enet_address_set_host_ip(&address, "127.0.0.1");
		for (int i = 0; i < players; ++i)
		{
			if (i % 20 == 0)
				clients.push_back(enet_host_create(nullptr, 20, 3, 0, 0));
			peers.push_back(enet_host_connect(clients.back(), &address, 3, 0));
		}
		const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(20);
		while (server->connectedPeers < peers.size() && std::chrono::steady_clock::now() < deadline)
		{
			Service(server);
			std::ranges::for_each(clients, Service);
		}
		for (std::size_t i = 0; i < peers.size(); ++i)
		{
			enet_peer_throttle_configure(peers[i], ENET_PEER_PACKET_THROTTLE_INTERVAL, 2, 0); // drop nothing
			for (ENetPeer *peer : {peers[i], &server->peers[i]})
				enet_peer_timeout(peer, 0, 600'000, 600'000); // they are not serviced between the rounds
			enet_peer_throttle_configure(&server->peers[i], ENET_PEER_PACKET_THROTTLE_INTERVAL, 2, 0);
		}
	}
	~BareEnet()
	{
		std::ranges::for_each(clients, enet_host_destroy);
		enet_host_destroy(server);
	}

	// The clients send these packets, in one datagram each.
	void SendToServer(std::span<const SentPacket> packets)
	{
		Queue(packets, [&](LinkId link) { return peers[link % peers.size()]; });
		std::ranges::for_each(clients, enet_host_flush);
	}

	// The server's CPU time for receiving what has arrived and sending these packets.
	double Frame(std::span<const SentPacket> packets)
	{
		const double time = MeasureThreadCpu(
			[&]
			{
				Service(server);
				Queue(packets, [&](LinkId link) { return &server->peers[link % peers.size()]; });
				enet_host_flush(server);
			});
		std::ranges::for_each(clients, Service);
		return time;
	}

private:
	static void Service(ENetHost *host)
	{
		// One call reads at most 256 datagrams, which need not yield an event.
		for (enet_uint32 received = ~host->totalReceivedPackets;
			 std::exchange(received, host->totalReceivedPackets) != host->totalReceivedPackets;)
			for (ENetEvent event; enet_host_service(host, &event, 0) > 0;)
				if (event.type == ENET_EVENT_TYPE_RECEIVE)
					enet_packet_destroy(event.packet);
	}
	template <class PeerOf> void Queue(std::span<const SentPacket> packets, PeerOf peerOf)
	{
		for (const SentPacket &packet : packets)
		{
			bytes.resize(std::max(bytes.size(), packet.size));
			const std::uint32_t flags =
				packet.channel == Channel::Reliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNSEQUENCED;
			ENetPacket *created = enet_packet_create(bytes.data(), packet.size, flags);
			if (enet_peer_send(peerOf(packet.link), static_cast<std::uint8_t>(packet.channel), created) != 0)
				enet_packet_destroy(created);
		}
	}

	ENetHost *server = nullptr;
	std::vector<ENetHost *> clients;
	std::vector<ENetPeer *> peers; // the clients' ends
	std::vector<std::uint8_t> bytes;
};

// The server's CPU times of 60 frames that send the same packets with ENet alone.
inline std::vector<double> BareEnetFrameTimes(const std::vector<SentPacket> &sent, int players)
{
	BareEnet bare(players);
	std::vector<double> times(60);
	std::ranges::generate(times, [&] { return bare.Frame(sent); });
	return times;
}
}
