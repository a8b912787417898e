#include <algorithm>
#include <cerrno>
#include <chrono>
#include <future>
#include <thread>
#include <utility>
#include <vector>

#include <arpa/inet.h>
#include <enet/enet.h>
#include <linux/filter.h>
#include <sys/socket.h>

#include "engine/core/text/Log.h"
#include "engine/net/transport/Transport.h"

namespace Talvaro
{

namespace
{

constexpr std::size_t channelCount = 3;
constexpr std::size_t maxPeers = 4095;
// What one side may make the other one hold.
constexpr std::size_t maxPacket = 4 * 1024 * 1024;
// So many datagrams are taken in one poll at most, times 256: a flood must not hold up the frame.
constexpr int maxRounds = 8;
constexpr std::size_t mostBlocked = 64; // the eldest are forgiven

bool Initialize()
{
	static const bool isReady = enet_initialize() == 0;
	return isReady;
}

std::uint32_t Flags(Channel channel)
{
	switch (channel)
	{
	case Channel::Reliable:
		return ENET_PACKET_FLAG_RELIABLE;
	case Channel::Sequenced:
		return ENET_PACKET_FLAG_UNRELIABLE_FRAGMENT;
	default:
		return ENET_PACKET_FLAG_UNSEQUENCED | ENET_PACKET_FLAG_UNRELIABLE_FRAGMENT;
	}
}

class UdpTransport final : public Transport
{
public:
	explicit UdpTransport(double seconds) : timeout(static_cast<std::uint32_t>(seconds * 1000.0)) {}
	~UdpTransport() override
	{
		Stop();
		DropPacket();
	}

	bool Listen(int port, int maxLinks) override
	{
		Stop();
		ENetAddress address{ENET_HOST_ANY, static_cast<std::uint16_t>(port)};
		if (Initialize() && port >= 0 && port <= 65535)
			Open(&address, std::clamp<std::size_t>(static_cast<std::size_t>(maxLinks), 1, maxPeers));
		if (!host)
			LogError("[UdpTransport] Port {} can't be had: nobody can connect", port);
		endPoint = "port " + std::to_string(Port());
		return host != nullptr;
	}

	void Connect(const std::string &name, int port) override
	{
		Stop();
		endPoint = name + ":" + std::to_string(port);
		ENetAddress address{0, static_cast<std::uint16_t>(port)};
		if (Initialize())
			Open(nullptr, 1);
		if (!host || port <= 0 || port > 65535)
			failure = DisconnectReason::ConnectionFailed;
		else if (enet_address_set_host_ip(&address, name.c_str()) == 0)
			Begin(address);
		else
		{
			// Looking a name up can take seconds.
			std::promise<std::pair<bool, ENetAddress>> promise;
			lookup = promise.get_future();
			std::thread(
				[name, address, promise = std::move(promise)]() mutable
				{
					const bool isFound = enet_address_set_host(&address, name.c_str()) == 0;
					promise.set_value({isFound, address});
				})
				.detach();
		}
	}

	int Port() const override { return host ? host->address.port : 0; }

	void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) override
	{
		if (!host || link >= states.size() || states[link] != State::Open)
			return;
		ENetPacket *made = enet_packet_create(packet.data(), packet.size(), Flags(channel));
		if (made && enet_peer_send(&host->peers[link], static_cast<std::uint8_t>(channel), made) != 0)
			enet_packet_destroy(made);
	}

	void Flush() override
	{
		if (host)
			enet_host_flush(host);
	}

	bool Poll(Event &event) override
	{
		DropPacket();
		if (failure)
		{
			event = {.kind = Event::Kind::Disconnected, .reason = *std::exchange(failure, std::nullopt)};
			return true;
		}
		if (lookup.valid() && lookup.wait_for(std::chrono::seconds(0)) == std::future_status::ready)
		{
			const auto [isFound, address] = lookup.get();
			if (!isFound)
			{
				event = {.kind = Event::Kind::Disconnected, .reason = DisconnectReason::HostUnreachable};
				return true;
			}
			Begin(address);
		}
		if (!host)
			return false;
		ENetEvent found;
		for (;;)
		{
			int result = enet_host_check_events(host, &found);
			if (result <= 0)
			{
				const std::uint32_t before = host->totalReceivedPackets;
				result = rounds > 0 ? enet_host_service(host, &found, 0) : 0;
				--rounds;
				if (const int code = errno; result < 0 && std::exchange(errorCode, code) != code)
				{
					event = {.kind = Event::Kind::Error};
					event.error = endPoint + " socketErrorCode " + std::to_string(code);
					return true;
				}
				if (result <= 0 && (rounds <= 0 || host->totalReceivedPackets == before))
				{
					rounds = maxRounds;
					return false;
				}
			}
			if (result > 0 && Translate(found, event))
				return true;
		}
	}

	void Disconnect(LinkId link) override
	{
		if (!host || link >= states.size() || states[link] == State::Free)
			return;
		states[link] = State::Ending;
		enet_peer_disconnect_later(&host->peers[link], closedOnPurpose);
	}

	void Block(LinkId link) override
	{
		if (!host || link >= states.size() || states[link] == State::Free)
			return;
		blocked.push_back(host->peers[link].address);
		if (blocked.size() > mostBlocked)
			blocked.erase(blocked.begin());
		states[link] = State::Ending;
		enet_peer_disconnect_now(&host->peers[link], closedOnPurpose);
		states[link] = State::Free;
		Filter();
	}

	void Stop() override
	{
		lookup = {};
		failure.reset();
		if (!host)
			return;
		enet_host_flush(host);
		for (std::size_t i = 0; i < host->peerCount; ++i)
			if (host->peers[i].state != ENET_PEER_STATE_DISCONNECTED)
				enet_peer_disconnect_now(&host->peers[i], closedOnPurpose);
		enet_host_destroy(host);
		host = nullptr;
		blocked.clear();
		states.clear();
	}

private:
	enum class State : std::uint8_t
	{
		Free,
		Open,
		Ending, // by us: its end is no news
	};
	static constexpr std::uint32_t closedOnPurpose = 1;

	void Open(const ENetAddress *address, std::size_t peers)
	{
		host = enet_host_create(address, peers, channelCount, 0, 0);
		if (!host)
			return;
		host->maximumPacketSize = maxPacket;
		host->maximumWaitingData = maxPacket;
		states.assign(peers, State::Free);
		rounds = maxRounds;
		const int size = 4 * 1024 * 1024; // many players' packets between two frames
		enet_socket_set_option(host->socket, ENET_SOCKOPT_RCVBUF, size);
		enet_socket_set_option(host->socket, ENET_SOCKOPT_SNDBUF, size);
	}

	void Begin(const ENetAddress &address)
	{
		ENetPeer *peer = enet_host_connect(host, &address, channelCount, 0);
		if (peer)
			enet_peer_timeout(peer, 0, std::min(timeout, 5000u), std::min(timeout, 5000u));
		else
			failure = DisconnectReason::ConnectionFailed;
	}

	bool Translate(const ENetEvent &found, Event &event)
	{
		const auto link = static_cast<LinkId>(found.peer - host->peers);
		switch (found.type)
		{
		case ENET_EVENT_TYPE_CONNECT:
			// By default unreliable packets are thrown away for some seconds after each delay.
			enet_peer_throttle_configure(found.peer, ENET_PEER_PACKET_THROTTLE_INTERVAL,
										 ENET_PEER_PACKET_THROTTLE_ACCELERATION, 0);
			enet_peer_timeout(found.peer, 0, timeout, timeout + timeout / 2);
			states[link] = State::Open;
			event = {.kind = Event::Kind::Connected, .link = link};
			return true;
		case ENET_EVENT_TYPE_RECEIVE:
			packet = found.packet;
			if (states[link] != State::Open)
			{
				DropPacket();
				return false;
			}
			event = {.kind = Event::Kind::Data, .link = link, .data = {packet->data, packet->dataLength}};
			return true;
		case ENET_EVENT_TYPE_DISCONNECT:
		{
			const State state = std::exchange(states[link], State::Free);
			if (state == State::Ending)
				return false;
			event = {.kind = Event::Kind::Disconnected, .link = link};
			event.reason = state == State::Free            ? DisconnectReason::ConnectionFailed
						   : found.data == closedOnPurpose ? DisconnectReason::RemoteConnectionClose
														   : DisconnectReason::Timeout;
			return true;
		}
		default:
			return false;
		}
	}

	// The system itself throws away what comes from those who are blocked: not even looking at it costs us no time, and
	// the others' packets find room.
	void Filter()
	{
		constexpr std::uint32_t sourceAddress = static_cast<std::uint32_t>(SKF_NET_OFF) + 12, sourcePort = 0;
		std::vector<sock_filter> steps;
		for (const ENetAddress &address : blocked)
		{
			steps.push_back(BPF_STMT(BPF_LD | BPF_W | BPF_ABS, sourceAddress));
			steps.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, ntohl(address.host), 0, 3));
			steps.push_back(BPF_STMT(BPF_LD | BPF_H | BPF_ABS, sourcePort));
			steps.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, address.port, 0, 1));
			steps.push_back(BPF_STMT(BPF_RET | BPF_K, 0));
		}
		steps.push_back(BPF_STMT(BPF_RET | BPF_K, 0xFFFFFFFF));
		const sock_fprog program{static_cast<unsigned short>(steps.size()), steps.data()};
		if (setsockopt(host->socket, SOL_SOCKET, SO_ATTACH_FILTER, &program, sizeof program) != 0)
			LogWarning("[UdpTransport] Can't block a flood in the system: it goes on to cost time");
	}

	void DropPacket()
	{
		if (packet)
			enet_packet_destroy(std::exchange(packet, nullptr));
	}

	ENetHost *host = nullptr;
	ENetPacket *packet = nullptr; // the one that was handed out last
	std::vector<State> states;
	std::vector<ENetAddress> blocked;
	std::future<std::pair<bool, ENetAddress>> lookup;
	std::optional<DisconnectReason> failure;
	std::uint32_t timeout; // milliseconds
	int rounds = maxRounds;
	int errorCode = 0;    // the last one, told once
	std::string endPoint; // the other side, or the own port
};

}

std::unique_ptr<Transport> MakeUdpTransport(double timeout)
{
	return std::make_unique<UdpTransport>(timeout);
}

}
