#include <algorithm>
#include <cerrno>
#include <chrono>
#include <deque>
#include <future>
#include <thread>
#include <utility>
#include <vector>

#include <enet/enet.h>
#include <sys/socket.h>

#include "engine/core/text/Log.h"
#include "engine/net/transport/DatagramBatch.h"
#include "engine/net/transport/Transport.h"

namespace Talvaro
{

namespace
{

constexpr std::size_t channelCount = 3;
constexpr std::size_t maxPeers = 4095;
// Bounds the memory that a remote peer can make this one buffer.
constexpr std::size_t maxPacketSize = 4 * 1024 * 1024;
// The send queue of a link: reliable packets that are not acknowledged yet. ENet walks through it at every flush.
constexpr std::size_t maxQueuedBytes = maxPacketSize, maxQueuedPackets = 4096;
// The datagrams read per frame are limited, so that a flood cannot stall it.
constexpr std::size_t datagramsPerFrame = 2048, datagramsPerFramePerLink = 16;
constexpr std::size_t datagramsPerServiceCall = 256; // ENet's own limit
// In milliseconds.
constexpr std::uint32_t timeoutCheckInterval = 250;
constexpr std::uint32_t probeAfterSilence = 1000;
constexpr std::uint32_t transitionTimeout = 5000; // for a link to finish opening or closing
constexpr std::uint32_t lingerTime = 500;         // a stopping server waits this long for acknowledgements
// How many links one IP address may have half open for each free one. A whole town may stand behind it and come at
// once. A further attempt is dropped, and its client repeats it.
constexpr int maxHalfOpenPerFreeLink = 3;

bool Initialize()
{
	static const bool isReady = enet_initialize() == 0;
	return isReady;
}

std::uint32_t PacketFlags(Channel channel)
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
		ReleasePacket();
	}

	bool Listen(int port, int maxLinks) override
	{
		Stop();
		ENetAddress address{ENET_HOST_ANY, static_cast<std::uint16_t>(port)};
		if (Initialize() && port >= 0 && port <= 65535)
			CreateHost(&address, std::clamp<std::size_t>(static_cast<std::size_t>(maxLinks), 1, maxPeers));
		if (!host)
			LogError("[UdpTransport] Cannot bind port {}: not listening", port);
		endPoint = "port " + std::to_string(Port());
		return host != nullptr;
	}

	void Connect(const std::string &name, int port) override
	{
		Stop();
		endPoint = name + ":" + std::to_string(port);
		ENetAddress address{0, static_cast<std::uint16_t>(port)};
		if (Initialize())
			CreateHost(nullptr, 1);
		if (!host || port <= 0 || port > 65535)
			failure = DisconnectReason::ConnectionFailed;
		else if (enet_address_set_host_ip(&address, name.c_str()) == 0)
			StartConnect(address);
		else
		{
			// DNS resolution can block for seconds, so it runs on a thread.
			std::promise<std::pair<bool, ENetAddress>> promise;
			lookup = promise.get_future();
			std::thread(
				[name, address, promise = std::move(promise)]() mutable
				{
					const bool isResolved = enet_address_set_host(&address, name.c_str()) == 0;
					promise.set_value({isResolved, address});
				})
				.detach();
		}
	}

	int Port() const override { return host ? host->address.port : 0; }

	void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) override
	{
		if (!host || link >= links.size() || links[link].state != State::Open)
			return;
		Link &to = links[link];
		if (to.queuedBytes > maxQueuedBytes || to.queuedPackets > maxQueuedPackets)
		{
			LogWarning("[UdpTransport] The send queue of a link on {} overflows: disconnected", endPoint);
			return TimeOut(link);
		}
		ENetPacket *created = enet_packet_create(packet.data(), packet.size(), PacketFlags(channel));
		if (!created)
			return;
		if (channel == Channel::Reliable)
		{
			to.queuedBytes += packet.size();
			++to.queuedPackets;
			created->userData = &to;
			created->freeCallback = [](ENetPacket *freed)
			{
				Link &owner = *static_cast<Link *>(freed->userData);
				owner.queuedBytes -= freed->dataLength;
				--owner.queuedPackets;
			};
		}
		if (enet_peer_send(&host->peers[link], static_cast<std::uint8_t>(channel), created) != 0)
			enet_packet_destroy(created);
	}

	void Flush() override
	{
		if (!host)
			return;
		const DatagramBatch::Scope scope(batch.get(), host->socket);
		enet_host_flush(host);
	}

	bool Poll(Event &event) override
	{
		ReleasePacket();
		if (failure)
		{
			event = {.kind = Event::Kind::Disconnected, .reason = *std::exchange(failure, std::nullopt)};
			return true;
		}
		if (lookup.valid() && lookup.wait_for(std::chrono::seconds(0)) == std::future_status::ready)
		{
			const auto [isResolved, address] = lookup.get();
			if (!isResolved)
			{
				event = {.kind = Event::Kind::Disconnected, .reason = DisconnectReason::HostUnreachable};
				return true;
			}
			StartConnect(address);
		}
		RestartStalledHandshake();
		if (!host)
			return false;
		ENetEvent enetEvent;
		for (;;)
		{
			// Before ENet is serviced again, which may reuse the link.
			if (!timedOut.empty())
			{
				event = {
					.kind = Event::Kind::Disconnected, .link = timedOut.back(), .reason = DisconnectReason::Timeout};
				timedOut.pop_back();
				return true;
			}
			int result = NextQueuedEvent(enetEvent);
			if (result <= 0)
			{
				const std::uint32_t before = host->totalReceivedPackets;
				result = serviceCallsLeft > 0 ? Service(enetEvent) : 0;
				--serviceCallsLeft;
				if (const int code = errno; result < 0 && std::exchange(errorCode, code) != code)
				{
					event = {.kind = Event::Kind::Error};
					event.error = endPoint + " socketErrorCode " + std::to_string(code);
					return true;
				}
				if (result <= 0 && (serviceCallsLeft <= 0 || host->totalReceivedPackets == before))
				{
					CheckTimeouts();
					if (!timedOut.empty())
						continue;
					serviceCallsLeft = MaxServiceCalls();
					return false;
				}
			}
			if (result > 0 && Translate(enetEvent, event))
				return true;
		}
	}

	IdleWait GetIdleWait() const override
	{
		if (!host || lookup.valid())
			return {};
		if (batch && batch->HasUnread())
			return {host->socket, 0};
		IdleWait wait{host->socket, timeoutCheckInterval};
		const std::uint32_t now = enet_time_get();
		for (ENetPeer &peer : std::span(host->peers, host->peerCount))
			if (!enet_list_empty(&peer.sentReliableCommands)) // retransmitted at nextTimeout
				wait.milliseconds = std::clamp(static_cast<int>(peer.nextTimeout - now), 0, wait.milliseconds);
		return wait;
	}

	void Disconnect(LinkId link) override
	{
		std::erase(timedOut, link);
		if (!host || link >= links.size() || links[link].state == State::Free)
			return;
		links[link].state = State::Closing;
		links[link].waited = 0;
		enet_peer_disconnect_later(&host->peers[link], gracefulClose);
	}

	void Drop(LinkId link) override
	{
		std::erase(timedOut, link);
		if (host && link < links.size() && std::exchange(links[link].state, State::Free) != State::Free)
			enet_peer_disconnect_now(&host->peers[link], gracefulClose);
	}

	void Stop() override
	{
		lookup = {};
		failure.reset();
		if (!host)
			return;
		enet_host_flush(host);
		if (isServer)
			Linger();
		for (const ENetEvent &queued : std::exchange(queuedEvents, {}))
			enet_packet_destroy(queued.packet);
		for (std::size_t i = 0; i < host->peerCount; ++i)
			if (host->peers[i].state != ENET_PEER_STATE_DISCONNECTED)
				enet_peer_disconnect_now(&host->peers[i], gracefulClose);
		enet_host_destroy(host);
		host = nullptr;
		links.clear();
		timedOut.clear();
	}

private:
	enum class State : std::uint8_t
	{
		Free,
		Open,
		Closing, // closed locally, so its disconnect raises no event
	};
	struct Link
	{
		State state = State::Free;
		std::size_t queuedBytes = 0, queuedPackets = 0;
		std::uint32_t connectId = 0, lastAckTime = 0; // ENet's, as of the last check
		std::uint32_t waited = 0;                     // milliseconds of silence, or spent opening or closing
		std::uint32_t openedTime = 0;                 // when the link was taken
	};
	static constexpr std::uint32_t gracefulClose = 1;

	int MaxServiceCalls() const
	{
		return static_cast<int>((datagramsPerFrame + datagramsPerFramePerLink * host->connectedPeers) /
								datagramsPerServiceCall);
	}

	int NextQueuedEvent(ENetEvent &event)
	{
		if (queuedEvents.empty())
			return enet_host_check_events(host, &event);
		event = queuedEvents.front();
		queuedEvents.pop_front();
		return 1;
	}

	int Service(ENetEvent &event)
	{
		static thread_local UdpTransport *transport; // ENet's callback has no context argument
		transport = this;
		host->intercept = [](ENetHost *, ENetEvent *) { return transport->Intercept() ? 0 : 1; };
		const DatagramBatch::Scope scope(batch.get(), host->socket);
		const int result = enet_host_service(host, &event, 0);
		host->intercept = nullptr;
		if (isServer)
			return result;
		if (result > 0)
			queuedEvents.push_back(event);
		return queuedEvents.empty() ? result : NextQueuedEvent(event);
	}

	// Called before ENet handles a datagram. Returns false to drop it.
	bool Intercept()
	{
		if (isServer)
			return !IsConnectRequest() || MakeRoomForLink();
		// ENet reads many datagrams before it delivers any, and a disconnect among them discards the others. A client
		// therefore takes the events out before each datagram, so that it gets the server's last packets.
		for (ENetEvent earlier; enet_host_check_events(host, &earlier) > 0;)
			queuedEvents.push_back(earlier);
		return true;
	}

	bool IsConnectRequest() const
	{
		constexpr unsigned peerMask = ENET_PROTOCOL_MAXIMUM_PEER_ID; // above it are flags and the session
		return host->receivedDataLength >= 2 &&
			   ((unsigned{host->receivedData[0]} << 8 | host->receivedData[1]) & peerMask) == peerMask;
	}

	// ENet gives each request the first free link, until the other side has answered or for transitionTimeout. So that
	// a stranger can't take them all, one address gets only a part, and without a free link the oldest attempt ends.
	// A link that is being closed is as good as free: its other side may never answer either.
	bool MakeRoomForLink()
	{
		ENetPeer *free = nullptr, *closing = nullptr, *oldest = nullptr;
		int ofAddress = 0, freeLinks = 0;
		const auto age = [&](const ENetPeer &peer)
		{ return host->serviceTime - links[static_cast<std::size_t>(&peer - host->peers)].openedTime; };
		for (ENetPeer &peer : std::span(host->peers, host->peerCount))
			if (peer.state == ENET_PEER_STATE_DISCONNECTED)
			{
				free = free ? free : &peer;
				++freeLinks;
			}
			else if (links[static_cast<std::size_t>(&peer - host->peers)].state == State::Closing)
			{
				closing = closing ? closing : &peer;
				++freeLinks;
			}
			else if (peer.state == ENET_PEER_STATE_ACKNOWLEDGING_CONNECT)
			{
				ofAddress += peer.address.host == host->receivedAddress.host;
				if (!oldest || age(peer) > age(*oldest))
					oldest = &peer;
			}
		if (ofAddress > maxHalfOpenPerFreeLink * freeLinks)
			return false;
		if (!free && (closing || oldest))
		{
			free = closing ? closing : oldest;
			links[static_cast<std::size_t>(free - host->peers)].state = State::Free;
			enet_peer_reset(free);
		}
		if (free)
			links[static_cast<std::size_t>(free - host->peers)].openedTime = host->serviceTime;
		return free != nullptr;
	}

	// Blocks until the reliable packets are acknowledged, so that lost ones are still retransmitted.
	void Linger()
	{
		const auto isSending = [](const Link &link) { return link.state != State::Free && link.queuedPackets > 0; };
		const std::uint32_t start = enet_time_get();
		while (std::ranges::any_of(links, isSending) && enet_time_get() - start < lingerTime)
			if (ENetEvent event; enet_host_service(host, &event, 1) > 0)
				enet_packet_destroy(event.packet);
	}

	// Replaces ENet's timeouts. It checks them only at retransmissions, whose intervals double, so they come late; and
	// it lets a peer that acknowledges slowly hold a closing link for ever.
	void CheckTimeouts()
	{
		const std::uint32_t now = enet_time_get();
		if (now - lastCheckTime < timeoutCheckInterval)
			return;
		// A stall of this process is not the remote peer's silence.
		const std::uint32_t elapsed = std::min(now - std::exchange(lastCheckTime, now), 4 * timeoutCheckInterval);
		for (LinkId id = 0; id < links.size(); ++id)
		{
			Link &link = links[id];
			ENetPeer &peer = host->peers[id];
			if (peer.state == ENET_PEER_STATE_DISCONNECTED || (link.state == State::Free && !isServer))
				continue;
			const bool isOpen = link.state == State::Open;
			const bool isNew = std::exchange(link.connectId, peer.connectID) != peer.connectID;
			const bool hasAck = std::exchange(link.lastAckTime, peer.lastReceiveTime) != peer.lastReceiveTime;
			link.waited = isNew || (isOpen && hasAck) ? 0 : link.waited + elapsed;
			if (link.waited >= (!isOpen ? transitionTimeout : isServer ? 2 * timeout : timeout))
				TimeOut(id);
			else if (isOpen && link.waited >= probeAfterSilence)
				enet_peer_ping(&peer); // ENet sends none while it waits to retransmit
		}
	}

	void TimeOut(LinkId link)
	{
		if (std::exchange(links[link].state, State::Free) == State::Open)
			timedOut.push_back(link);
		enet_peer_disconnect_now(&host->peers[link], 0);
	}

	void CreateHost(const ENetAddress *address, std::size_t peers)
	{
		host = enet_host_create(address, peers, channelCount, 0, 0);
		if (!host)
			return;
		host->maximumPacketSize = maxPacketSize;
		host->maximumWaitingData = maxPacketSize;
		links.assign(peers, {});
		isServer = address != nullptr;
		batch = isServer ? std::make_unique<DatagramBatch>() : nullptr;
		lastCheckTime = enet_time_get();
		serviceCallsLeft = MaxServiceCalls();
		const int size = 4 * 1024 * 1024; // must hold a frame's packets from many players
		enet_socket_set_option(host->socket, ENET_SOCKOPT_RCVBUF, size);
		int granted = size;
		socklen_t length = sizeof granted;
		getsockopt(host->socket, SOL_SOCKET, SO_RCVBUF, &granted, &length);
		if (peers > 256 && granted < size)
			LogWarning(
				"[UdpTransport] The receive buffer has only {} bytes: raise net.core.rmem_max to {}, or datagrams "
				"are lost under load",
				granted, size);
		enet_socket_set_option(host->socket, ENET_SOCKOPT_SNDBUF, size);
	}

	void StartConnect(const ENetAddress &address)
	{
		ENetPeer *peer = enet_host_connect(host, &address, channelCount, 0);
		if (peer)
			enet_peer_timeout(peer, 0, std::min(timeout, 5000u), std::min(timeout, 5000u));
		else
			failure = DisconnectReason::ConnectionFailed;
	}

	// A client that stalls while it connects, for example to compile shaders, would find that both ends have given up.
	// It starts over on a new socket, since ENet fails on the answer to an earlier attempt.
	void RestartStalledHandshake()
	{
		constexpr std::uint32_t maxStall = transitionTimeout - 1000;
		if (!host || isServer || host->peers[0].state != ENET_PEER_STATE_CONNECTING ||
			enet_time_get() - lastCheckTime < maxStall)
			return;
		const ENetAddress address = host->peers[0].address;
		Stop();
		CreateHost(nullptr, 1);
		if (host)
			StartConnect(address);
		else
			failure = DisconnectReason::ConnectionFailed;
	}

	bool Translate(const ENetEvent &enetEvent, Event &event)
	{
		const auto link = static_cast<LinkId>(enetEvent.peer - host->peers);
		switch (enetEvent.type)
		{
		case ENET_EVENT_TYPE_CONNECT:
			// Disables throttling: by default ENet drops unreliable packets for seconds after a latency spike.
			enet_peer_throttle_configure(enetEvent.peer, ENET_PEER_PACKET_THROTTLE_INTERVAL,
										 ENET_PEER_PACKET_THROTTLE_ACCELERATION, 0);
			enet_peer_timeout(enetEvent.peer, 0, 8 * timeout, 8 * timeout); // see CheckTimeouts
			links[link].waited = 0;
			links[link].state = State::Open;
			event = {.kind = Event::Kind::Connected, .link = link};
			if (char address[16]; enet_address_get_host_ip(&enetEvent.peer->address, address, sizeof address) == 0)
				event.address = address;
			return true;
		case ENET_EVENT_TYPE_RECEIVE:
			packet = enetEvent.packet;
			if (links[link].state != State::Open)
			{
				ReleasePacket();
				return false;
			}
			event = {.kind = Event::Kind::Data, .link = link, .data = {packet->data, packet->dataLength}};
			return true;
		case ENET_EVENT_TYPE_DISCONNECT:
		{
			const State state = std::exchange(links[link].state, State::Free);
			if (state == State::Closing)
				return false;
			event = {.kind = Event::Kind::Disconnected, .link = link};
			event.reason = state == State::Free              ? DisconnectReason::ConnectionFailed
						   : enetEvent.data == gracefulClose ? DisconnectReason::RemoteConnectionClose
															 : DisconnectReason::Timeout;
			return true;
		}
		default:
			return false;
		}
	}

	void ReleasePacket()
	{
		if (packet)
			enet_packet_destroy(std::exchange(packet, nullptr));
	}

	ENetHost *host = nullptr;
	std::unique_ptr<DatagramBatch> batch; // only a server's
	ENetPacket *packet = nullptr;       // backs the data of the last event
	std::vector<Link> links;            // by ENet peer; queued packets point to them
	std::vector<LinkId> timedOut;       // their events are due
	std::deque<ENetEvent> queuedEvents; // client: taken from ENet and not yet polled
	std::future<std::pair<bool, ENetAddress>> lookup;
	std::optional<DisconnectReason> failure;
	std::uint32_t timeout; // milliseconds
	std::uint32_t lastCheckTime = 0;
	bool isServer = false;
	int serviceCallsLeft = 0;
	int errorCode = 0;    // the last socket error, to report it only once
	std::string endPoint; // for error messages: the remote address or the local port
};

}

std::unique_ptr<Transport> MakeUdpTransport(double timeout)
{
	return std::make_unique<UdpTransport>(timeout);
}

}
