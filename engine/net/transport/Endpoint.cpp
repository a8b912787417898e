/*
 * Turns a transport's links into numbered connections that exchange batched messages, requests and
 * responses, for servers and clients alike. A link gets its connection id only when the hello and
 * welcome messages have passed; until then its messages reach no handler. Sending appends to a
 * batch per channel, which leaves when it is full or at a flush. Update does the receiving:
 * deferred messages first, then transport events, late handshakes, queued disconnect notices and
 * expired requests. On a server, rate limits and a budget per frame bound what each client can
 * cost. Closed connections stay allocated until the next Update.
 */
#include "engine/net/transport/Endpoint.h"

#include <algorithm>
#include <atomic>
#include <limits>
#include <optional>
#include <string_view>
#include <utility>

#include "engine/core/math/Random.h"
#include "engine/core/object/Event.h"
#include "engine/core/object/Prefetch.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/net/transport/ClientEndpoint.h"

namespace Talvaro
{

namespace
{

constexpr std::uint16_t helloMessage = FirstReservedMessage;       // from the client: protocol version, host token
constexpr std::uint16_t welcomeMessage = FirstReservedMessage + 1; // from the server: the connection id
constexpr std::uint16_t goodbyeMessage = FirstReservedMessage + 2; // reason, extra data

// Seconds within which a new connection must send its hello. During a long frame, a client connects but sends none.
constexpr double handshakeTimeout = 30.0;
constexpr double requestTimeout = 30.0;
// Seconds in which a new client of a full server is not dropped in favour of one that has been there longer.
constexpr double introductionTime = 1.0;

// Unreliable batches stay below the MTU: losing one fragment would lose the whole batch.
constexpr std::size_t maxUnreliableBatchSize = 1200;
constexpr std::size_t maxReliableBatchSize = 32 * 1024;
constexpr std::size_t maxMessageSize = 4 * 1024 * 1024 - 16;
constexpr std::size_t maxBacklogSize = 4 * 1024 * 1024;
// Clients without a place of their own that are admitted to a full server, and links beyond those: for handshakes, and
// to tell surplus clients that the server is full.
constexpr int spareConnections = 1000, spareLinks = 64;

// Take subtracts even when it fails, which leaves the bucket below zero. Refill never lowers the
// tokens: with a capacity of 10, a bucket of 5 that gains 8 ends at 10, but one that already holds
// 12 keeps its 12 when the capacity shrinks.
struct TokenBucket
{
	double tokens = 0.0;

	void Refill(double amount, double capacity) { tokens = std::max(tokens, std::min(tokens + amount, capacity)); }
	bool Take(double amount) { return (tokens -= amount) >= 0.0; }
};

// Shared by all endpoints of the process, so that a server and clients in it never hold the same
// local id. Atomic, because endpoints may run on different threads.
std::atomic<ConnectionId> nextConnectionId{0};

}

// Owned by the slot of its link in `links`, and by closedConnections once it is closed.
// `connections` only holds pointers to those that have finished the handshake.
struct Endpoint::Connection
{
	LinkId link = 0;
	ConnectionId id = NoConnection; // assigned by the handshake
	// HandlePacket checks this after each message, because a handler may have closed the
	// connection.
	bool isClosed = false;
	// Exempt from the rate limits and from the backlog's size limit, but not from the message
	// budget.
	bool isLocal = false;
	// Exempt from the rate limits and from the message budget.
	bool isUnlimited = false;
	bool hasPendingSend = false; // a batch is waiting to be sent
	int budget = 0;              // messages still allowed in the update `budgetUpdate`
	std::uint64_t budgetUpdate = 0;
	TokenBucket messages, bytes;
	// So far in the past that the first Charge fills both buckets.
	double refillTime = -1e9;
	std::vector<std::uint8_t> backlog; // received messages deferred to a later frame
	// One for each Channel, indexed by its value.
	std::vector<std::uint8_t> batches[3];

	double connectTime = 0.0;
	std::string address;
	// The reason that the server sent. It replaces the transport's own reason when the link
	// closes.
	std::optional<DisconnectInfo> goodbye;
};

Endpoint::Endpoint(Application &application, std::unique_ptr<Transport> ownedTransport)
	: app(application), transport(std::move(ownedTransport))
{
}

Endpoint::~Endpoint()
{
	transport->Stop();
}

// With maxConnections at 100, the transport is opened for 100 + 1000 + 64 = 1164 links. The
// surplus lets a full server still complete handshakes and answer with a reason instead of
// silence.
bool Endpoint::Listen(int port, int maxConnections)
{
	Endpoint::Stop();
	connectionLimit = maxConnections;
	isListening = transport->Listen(port, maxConnections + spareConnections + spareLinks);
	return isListening;
}

// Reports no disconnects, and discards those still queued. Pending requests are kept; a later
// ExpireRequests completes them as timeouts. The connections are moved rather than deleted, since
// Stop may be called from a handler that is using one.
void Endpoint::Stop()
{
	transport->Stop();
	isListening = false;
	for (auto &connection : links)
		if (connection)
		{
			connection->isClosed = true;
			closedConnections.push_back(std::move(connection));
		}
	links.clear();
	linksToFlush.clear();
	backloggedLinks.clear();
	handshakingLinks.clear();
	connections.clear();
	connectionOrder.clear();
	pendingDisconnects.clear();
}

std::vector<std::uint16_t> Endpoint::HandledMessages() const
{
	std::vector<std::uint16_t> ids;
	for (const auto &[id, handler] : handlers)
		ids.push_back(id);
	std::ranges::sort(ids);
	return ids;
}

// --- sending

void Endpoint::Append(Connection &to, Channel channel, std::uint16_t messageId, std::span<const std::uint8_t> bytes)
{
	if (bytes.size() > maxMessageSize)
		return LogError("[Endpoint] Message {} has {} bytes, which exceeds the limit: not sent", messageId,
						bytes.size());
	// The size field covers the id and the body, so the id must be encoded first. With an id of 2
	// bytes and a body of 10, the size is 12.
	encodedId.Clear();
	encodedId.Packed(messageId);
	header.Clear();
	header.Packed(static_cast<std::uint32_t>(encodedId.Size() + bytes.size()));
	header.Append(encodedId.Bytes());
	auto &batch = to.batches[static_cast<int>(channel)];
	const std::size_t maxSize = channel == Channel::Reliable ? maxReliableBatchSize : maxUnreliableBatchSize;
	// If 1100 bytes wait in an unreliable batch and 150 more come, the 1100 leave first, because
	// 1250 exceeds 1200. A message that is larger than the limit by itself still goes into an
	// empty batch, so such a batch can exceed the limit.
	if (!batch.empty() && batch.size() + header.Size() + bytes.size() > maxSize)
		SendBatch(to, channel);
	// The flag keeps a link from being listed again with every message.
	if (!std::exchange(to.hasPendingSend, true))
		linksToFlush.push_back(to.link);
	batch.insert(batch.end(), header.Bytes().begin(), header.Bytes().end());
	batch.insert(batch.end(), bytes.begin(), bytes.end());
}

// Leaves hasPendingSend set, as other channels may still hold data. FlushLink clears it.
void Endpoint::SendBatch(Connection &to, Channel channel)
{
	auto &batch = to.batches[static_cast<int>(channel)];
	if (batch.empty())
		return;
	sentBytes += batch.size();
	transport->Send(to.link, channel, batch);
	batch.clear();
	if (batch.capacity() > 2 * maxUnreliableBatchSize) // after a burst, such as the first states of a newcomer
		batch.shrink_to_fit();
}

// Does nothing for an unknown id. A link is not found here before its handshake is done, so
// nothing but handshake messages can be sent to it until then.
void Endpoint::SendBytes(ConnectionId to, std::uint16_t messageId, std::span<const std::uint8_t> bytes, Channel channel)
{
	const auto found = connections.find(to);
	if (found != connections.end())
		Append(*found->second, channel, messageId, bytes);
}

LinkId Endpoint::LinkOf(ConnectionId connection) const
{
	const auto found = connections.find(connection);
	return found == connections.end() ? NoLink : found->second->link;
}

// Encodes like Append, so the receiver sees a packet with a single message. It goes to the
// transport at once and can therefore overtake messages that still wait in a batch.
void Endpoint::SendUnbatched(LinkId to, std::uint16_t messageId, std::span<const std::uint8_t> bytes)
{
	if (to == NoLink)
		return;
	encodedId.Clear();
	encodedId.Packed(messageId);
	header.Clear();
	header.Packed(static_cast<std::uint32_t>(encodedId.Size() + bytes.size()));
	header.Append(encodedId.Bytes());
	header.Append(bytes);
	sentBytes += header.Size();
	transport->Send(to, Channel::Unreliable, header.Bytes());
}

void Endpoint::PrefetchLink(LinkId link) const
{
	if (link < links.size())
		Prefetch(links[link].get(), 192); // what sending and receiving use
}

// May be called for a single link before Flush. The link then stays in linksToFlush, but Flush
// finds its flag cleared and skips it. A link that was closed in the meantime has an empty slot
// and is skipped too.
void Endpoint::FlushLink(LinkId link)
{
	if (link >= links.size() || !links[link] || !std::exchange(links[link]->hasPendingSend, false))
		return;
	for (Channel channel : {Channel::Reliable, Channel::Sequenced, Channel::Unreliable})
		SendBatch(*links[link], channel);
}

void Endpoint::Flush()
{
	for (const LinkId link : linksToFlush)
		FlushLink(link);
	linksToFlush.clear();
	transport->Flush();
}

// --- requests

std::uint32_t Endpoint::RequestBytes(ConnectionId to, std::uint16_t messageId, std::span<const std::uint8_t> fields,
									 ResponseCallback callback)
{
	if (++lastAckId == 0)
		++lastAckId; // 0 is reserved for unsolicited messages
	const std::uint32_t ackId = lastAckId;
	// Stored before sending, and even if the receiver is not connected. SendBytes then sends
	// nothing, and ExpireRequests ends the request, so the caller still gets its callback.
	requests[ackId] = {to, app.clock.UnscaledTime(), std::move(callback)};
	NetWriter writer;
	writer.Value(BaseAckMessage{ackId, AckResponseCode::Default});
	writer.Append(fields);
	SendBytes(to, messageId, writer.Bytes());
	return ackId;
}

// Registers a handler that reads the ack header and leaves the rest of the message to the
// request's callback. A message with an unreadable header is ignored.
void Endpoint::HandleResponses(std::uint16_t messageId)
{
	Handle(messageId,
		   [this](ConnectionId sender, NetReader &message)
		   {
			   const auto ackHeader = message.Read<BaseAckMessage>();
			   if (!message.HasFailed())
				   CompleteRequest(sender, ackHeader, message);
		   });
}

// Returns false if the request is unknown or already completed, or if the response comes from a
// connection other than the one that was asked.
bool Endpoint::CompleteRequest(ConnectionId sender, const BaseAckMessage &ackHeader, NetReader &message)
{
	const auto found = requests.find(ackHeader.ackId);
	if (found == requests.end() || found->second.to != sender)
		return false;
	// Taken out before the call: the callback may send new requests, which changes the map, and a
	// second response must find nothing.
	const auto request = requests.extract(found);
	Detail::CallGuarded(nullptr, [&] { request.mapped().callback(ackHeader.responseCode, message); });
	return true;
}

void Endpoint::ExpireRequests()
{
	const double now = app.clock.UnscaledTime();
	// Collected first, because the callbacks may add or complete requests during the loop. Sorting
	// by ack id makes them run in the order of sending, whatever the order of the map.
	std::vector<std::pair<std::uint32_t, ConnectionId>> expired;
	for (const auto &[ackId, request] : requests)
		if (now - request.sentTime >= requestTimeout || !IsConnected(request.to))
			expired.emplace_back(ackId, request.to);
	std::sort(expired.begin(), expired.end());
	for (const auto &[ackId, to] : expired)
	{
		// A timed-out callback gets a reader without data, so it must check the code before it
		// reads a response.
		NetReader empty{std::span<const std::uint8_t>()};
		CompleteRequest(to, {ackId, AckResponseCode::Timeout}, empty);
	}
}

// --- connections

std::vector<ConnectionId> Endpoint::Connections() const
{
	// A copy, so the caller may disconnect clients while going through it.
	return connectionOrder;
}

std::string Endpoint::AddressOf(ConnectionId connection) const
{
	const auto found = connections.find(connection);
	return found == connections.end() ? std::string() : found->second->address;
}

void Endpoint::LiftLimits(ConnectionId connection)
{
	if (const auto found = connections.find(connection); found != connections.end())
		found->second->isUnlimited = true;
}

// The peer receives the reason and the extra data. OnPeerDisconnected is not called from here but
// from the next pass over pendingDisconnects in Update, when the connection is already removed.
void Endpoint::Disconnect(ConnectionId id, std::span<const std::uint8_t> extraData)
{
	const auto found = connections.find(id);
	if (found == connections.end())
		return;
	DisconnectInfo info{DisconnectReason::DisconnectPeerCalled, {extraData.begin(), extraData.end()}};
	Kick(*found->second, info);
	pendingDisconnects.emplace_back(id, std::move(info));
}

// Unlike Kick, it sends no goodbye. A link without an id was never announced by OnPeerConnected,
// so its end is not reported either.
void Endpoint::Drop(Connection &connection, DisconnectReason reason)
{
	if (connection.id != NoConnection)
		pendingDisconnects.emplace_back(connection.id, DisconnectInfo{reason, {}});
	transport->Drop(connection.link);
	RemoveConnection(connection);
}

// Decides whether a newcomer is admitted, and kicks another client if that is needed. With a limit
// of 100, it is admitted at once below 100 connections. From 100 to 1099 it is admitted as long as
// fewer than 100 are members. From 1100 on, a client that is not a member has to leave for it. The
// newcomer has no id yet, so it is not among those counted.
bool Endpoint::MakeRoom(const std::string &newcomer)
{
	if (ConnectionCount() < connectionLimit)
		return true;
	if (std::exchange(memberCountUpdate, updateCount) != updateCount) // thousands may knock in one frame
		memberCount = static_cast<int>(std::ranges::count(connectionOrder, ClientStanding::Member,
														  [this](ConnectionId id) { return StandingOf(id); }));
	if (memberCount >= connectionLimit)
		return false;
	if (ConnectionCount() < connectionLimit + spareConnections)
		return true;

	std::vector<Connection *> anonymous, arriving; // oldest first
	for (const ConnectionId id : connectionOrder)
		if (const ClientStanding standing = StandingOf(id); standing != ClientStanding::Member)
			(standing == ClientStanding::Arriving ? arriving : anonymous).push_back(connections.at(id));

	// Clients can pretend to be arriving. They leave half of the spare places to those who had no time to show who they
	// are.
	const int surplus = memberCount + static_cast<int>(arriving.size()) - connectionLimit;
	// Anonymous clients leave first. With a limit of 100, 40 members and 600 arriving, the surplus
	// is 540, which exceeds 500, so an arriving client leaves even if there are anonymous ones.
	const auto &candidates = anonymous.empty() || surplus > spareConnections / 2 ? arriving : anonymous;
	// The keys refer to the connections' own address strings, which outlive this map. The newcomer
	// counts towards its address.
	std::unordered_map<std::string_view, int> countsByAddress{{newcomer, 1}};
	for (const Connection *connection : candidates)
		++countsByAddress[connection->address];
	// Picks from the address with the most clients, and there prefers one that is past its
	// introduction time. max_element returns the first of equals, so the oldest leaves. If one
	// address has 3 candidates and the others 1 each, one of the 3 goes.
	const auto leaving = std::ranges::max_element(candidates, {},
												  [&](const Connection *connection)
												  {
													  const bool isNew =
														  updateTime - connection->connectTime < introductionTime;
													  return std::pair(countsByAddress[connection->address], !isNew);
												  });
	const DisconnectInfo info{DisconnectReason::ConnectionRejected, {}};
	pendingDisconnects.emplace_back((*leaving)->id, info);
	Kick(**leaving, info);
	return true;
}

// Does not report the disconnect; a caller that wants OnPeerDisconnected must add to
// pendingDisconnects itself.
void Endpoint::Kick(Connection &connection, const DisconnectInfo &info)
{
	NetWriter writer;
	writer.Value(info.reason);
	writer.Append(info.extraData);
	Append(connection, Channel::Reliable, goodbyeMessage, writer.Bytes());
	// Sent now, together with reliable messages that were already waiting: after RemoveConnection,
	// Flush no longer finds the link.
	SendBatch(connection, Channel::Reliable);
	transport->Disconnect(connection.link);
	RemoveConnection(connection);
}

// A handler may still be using the connection, so it is deleted at the start of the next Update.
void Endpoint::RemoveConnection(Connection &connection)
{
	connection.isClosed = true;
	if (connection.id != NoConnection)
	{
		connections.erase(connection.id);
		std::erase(connectionOrder, connection.id);
	}
	// Only the ownership moves, so the caller's reference stays valid. The empty slot makes every
	// lookup by link treat it as closed.
	closedConnections.push_back(std::move(links[connection.link]));
}

void Endpoint::Update()
{
	closedConnections.clear();
	++updateCount;
	updateInterval = app.clock.UnscaledTime() - updateTime;
	updateTime += updateInterval;
	// There is no earlier update to measure from. The interval would otherwise inflate the
	// capacities that Charge computes from it.
	if (updateCount == 1)
		updateInterval = 0.0;
	// Deferred messages come before new packets to keep their order. The list and each backlog are
	// taken out first, because HandlePacket may defer the rest again, and with a backlog still in
	// place it would only append to it.
	for (const LinkId link : std::exchange(backloggedLinks, {}))
		if (link < links.size() && links[link] && !links[link]->backlog.empty())
			HandlePacket(*links[link], std::exchange(links[link]->backlog, {}));

	Transport::Event event;
	while (transport->Poll(event))
	{
		PrefetchLink(event.upcoming);
		HandleEvent(event);
	}

	ExpireHandshakes();
	// Handlers may disconnect others; those notices go into the emptied list and wait for the next
	// Update. Requests expire afterwards, so that those to a lost peer end in the same update as
	// its notice.
	for (const auto &[id, info] : std::exchange(pendingDisconnects, {}))
		Detail::CallGuarded(nullptr, [&] { OnPeerDisconnected(id, info); });
	ExpireRequests();
}

// Drops the links that are late with their hello. When links run short, the oldest of them make room for newcomers.
void Endpoint::ExpireHandshakes()
{
	std::erase_if(handshakingLinks,
				  [&](LinkId link) { return link >= links.size() || !links[link] || links[link]->id != NoConnection; });
	// Links are in order of their arrival, and dropping starts when half of the spare links are
	// used. With a limit of 100, 1090 connections and 50 handshakes, the surplus is 1140 - 100 -
	// 1000 - 32 = 8, so the 8 oldest go.
	int surplus = static_cast<int>(handshakingLinks.size()) + ConnectionCount() - connectionLimit - spareConnections -
				  spareLinks / 2;
	for (const LinkId link : handshakingLinks)
	{
		Connection *connection = links[link].get();
		if (!connection)
			continue;
		if (isListening && surplus-- > 0)
			Drop(*connection, DisconnectReason::ConnectionRejected);
		else if (updateTime - connection->connectTime > handshakeTimeout)
		{
			Kick(*connection, {DisconnectReason::InvalidProtocol, {}});
			// A client's attempt has no id yet, but its failure must still be reported. Kick
			// itself reports nothing.
			if (!isListening)
				pendingDisconnects.emplace_back(NoConnection, DisconnectInfo{DisconnectReason::ConnectionFailed, {}});
		}
	}
}

void Endpoint::HandleEvent(const Transport::Event &event)
{
	using Kind = Transport::Event::Kind;
	if (event.kind == Kind::Error)
		return OnNetworkError(event.error);
	if (event.kind == Kind::Connected)
	{
		// The transport reuses link numbers, so a slot may have belonged to an earlier connection.
		if (event.link >= links.size())
			links.resize(event.link + 1);
		links[event.link] = std::make_unique<Connection>();
		Connection &connection = *links[event.link];
		connection.link = event.link;
		connection.address = event.address;
		connection.connectTime = app.clock.UnscaledTime();
		std::erase(handshakingLinks, event.link); // of the link's previous connection
		handshakingLinks.push_back(event.link);
		// The client speaks first. Its hello is sent at once instead of waiting for a flush.
		if (!isListening)
		{
			NetWriter hello;
			hello.Value(ProtocolVersion);
			hello.Value(hostToken);
			Append(connection, Channel::Reliable, helloMessage, hello.Bytes());
			SendBatch(connection, Channel::Reliable);
		}
		return;
	}
	// Null if this side has already closed the link; data that still arrives for it is only
	// counted.
	Connection *connection = event.link < links.size() ? links[event.link].get() : nullptr;
	if (event.kind == Kind::Data)
	{
		receivedBytes += event.data.size();
		// A packet counts as a message besides those in it: receiving it costs more than handling a small one.
		if (connection && Charge(*connection, 1, event.data.size()))
			HandlePacket(*connection, event.data);
		return;
	}
	DisconnectInfo info{event.reason, {}};
	ConnectionId id = NoConnection;
	if (connection)
	{
		if (connection->goodbye)
			info = *connection->goodbye;
		id = connection->id;
		RemoveConnection(*connection);
	}
	// A server says nothing about links without an id, which are unfinished handshakes or links
	// that it closed itself. A client reports them too, since this is how it learns that an
	// attempt failed.
	if (id != NoConnection || !isListening)
		Detail::CallGuarded(nullptr, [&] { OnPeerDisconnected(id, info); });
}

// --- receiving

void Endpoint::HandlePacket(Connection &connection, std::span<const std::uint8_t> packet)
{
	// Earlier messages are still waiting, so this packet has to queue behind them.
	if (!connection.backlog.empty())
		return AddToBacklog(connection, packet);
	// Refilled by the first packet of each update and shared by all later ones. A client takes
	// everything from its server.
	if (std::exchange(connection.budgetUpdate, updateCount) != updateCount)
		connection.budget = isListening ? messagesPerFrame : std::numeric_limits<int>::max();
	NetReader reader(packet);
	while (!reader.IsAtEnd() && !connection.isClosed)
	{
		// With messagesPerFrame at 50, the 51st message and all that follow it wait for the next
		// update. This comes before Charge, so a deferred message is charged only when it is
		// handled.
		if (!connection.isUnlimited && connection.budget-- <= 0)
			return AddToBacklog(connection, reader.Remaining());
		// The bytes were charged when the packet arrived. On false, the connection has already
		// been dropped.
		if (!Charge(connection, 1, 0))
			return;
		const auto size = reader.ReadPacked<std::uint32_t>();
		// A reader of its own keeps a handler from reading into the next message, and lets the
		// loop go on behind a message that was not read to its end.
		NetReader message(reader.ReadBytes(size));
		const auto messageId = message.ReadPacked<std::uint32_t>();
		if (reader.HasFailed() || message.HasFailed())
		{
			// Without a valid size, the start of the next message is unknown, so the rest of the
			// packet is given up. A server also ends the connection; a client keeps it.
			if (isListening)
			{
				if (connection.id != NoConnection)
					pendingDisconnects.emplace_back(connection.id,
													DisconnectInfo{DisconnectReason::InvalidProtocol, {}});
				Kick(connection, {DisconnectReason::InvalidProtocol, {}});
			}
			return;
		}
		message.RejectNonFinite();
		HandleMessage(connection, messageId, message);
	}
}

void Endpoint::AddToBacklog(Connection &connection, std::span<const std::uint8_t> packet)
{
	// Checked before the insert, so that a link is listed once. Packets can simply be joined,
	// because each message carries its size.
	if (connection.backlog.empty())
		backloggedLinks.push_back(connection.link);
	connection.backlog.insert(connection.backlog.end(), packet.begin(), packet.end());
	if (connection.backlog.size() > maxBacklogSize && !connection.isLocal)
		DropFlooder(connection);
}

// Charges a client for work beyond receiving a message. Also false for an unknown id; either way
// the caller should stop, because the connection is gone.
bool Endpoint::Charge(ConnectionId connection, int messages, std::size_t bytes)
{
	const auto found = connections.find(connection);
	return found != connections.end() && Charge(*found->second, messages, bytes);
}

bool Endpoint::Charge(Connection &connection, int messages, std::size_t bytes)
{
	if (!isListening || connection.isLocal || connection.isUnlimited)
		return true;
	// updateTime only changes in Update, so the buckets are refilled at most once per frame. With
	// 100 messages per second and a burst of 50, the capacity is 60 after an interval of 0.1
	// seconds and 250 after a stall of 2 seconds.
	if (const double elapsed = updateTime - connection.refillTime; elapsed > 0.0)
	{
		// The buckets also hold the allowance of this frame, so that a stall of the server is not held against a
		// client.
		const RateLimits &limits = rateLimits;
		connection.refillTime = updateTime;
		connection.messages.Refill(elapsed * limits.messagesPerSecond,
								   limits.messageBurst + updateInterval * limits.messagesPerSecond);
		connection.bytes.Refill(elapsed * limits.bytesPerSecond,
								limits.byteBurst + updateInterval * limits.bytesPerSecond);
	}
	if (connection.messages.Take(messages) && connection.bytes.Take(static_cast<double>(bytes)))
		return true;
	DropFlooder(connection);
	return false;
}

void Endpoint::DropFlooder(Connection &connection)
{
	LogWarning("[Endpoint] Connection {} is flooding the server: disconnected", connection.id);
	Drop(connection, DisconnectReason::DisconnectPeerCalled);
}

void Endpoint::HandleMessage(Connection &connection, std::uint32_t messageId, NetReader &message)
{
	if (connection.id == NoConnection || messageId == goodbyeMessage)
		return HandleHandshake(connection, messageId, message);
	// Checked before the cast, which would otherwise turn id 0x10005 into 5 and call the wrong
	// handler. Messages without a handler are ignored.
	const auto handler = messageId <= 0xFFFF ? handlers.find(static_cast<std::uint16_t>(messageId)) : handlers.end();
	if (handler == handlers.end())
		return;
	// Copied, because the handler may replace itself.
	const auto call = handler->second;
	Detail::CallGuarded(nullptr, [&] { (*call)(connection.id, message); });
}

// Handles hello, welcome and goodbye. Before the handshake, a server rejects anything else.
void Endpoint::HandleHandshake(Connection &connection, std::uint32_t messageId, NetReader &message)
{
	if (messageId == goodbyeMessage)
	{
		DisconnectInfo info;
		message.Value(info.reason);
		info.extraData.assign(message.Remaining().begin(), message.Remaining().end());
		// Only kept here; the disconnect is reported when the transport's event arrives. If the
		// message is malformed, the transport's reason is used.
		if (!message.HasFailed() && !isListening)
			connection.goodbye = std::move(info);
		return;
	}
	if (isListening)
	{
		const auto version = message.Read<std::uint32_t>();
		const auto token = message.Read<std::uint64_t>();
		// Both values are read before this check, so one HasFailed covers them. No notice is
		// queued, because the connection has no id yet.
		if (messageId != helloMessage || message.HasFailed() || version != ProtocolVersion)
			return Kick(connection, {DisconnectReason::InvalidProtocol, {}});
		if (!MakeRoom(connection.address))
			return Kick(connection, {DisconnectReason::ConnectionRejected, {}});
		connection.isLocal = localClientToken != 0 && token == localClientToken;
		connection.id = nextConnectionId++;
		NetWriter welcome;
		welcome.Value(connection.id);
		// Queued before OnPeerConnected runs, so that reliable messages sent from there follow it.
		// Until the welcome, a client ignores everything but a goodbye.
		Append(connection, Channel::Reliable, welcomeMessage, welcome.Bytes());
	}
	else
	{
		const auto id = message.Read<ConnectionId>();
		if (messageId != welcomeMessage || message.HasFailed())
			return;
		// A client numbers the connection itself and keeps the server's id apart in remoteId,
		// which ClientEndpoint::OnPeerConnected reads below.
		connection.id = nextConnectionId++;
		remoteId = id;
	}
	// Registered before OnPeerConnected, so that it can already send to the connection.
	connections[connection.id] = &connection;
	connectionOrder.push_back(connection.id);
	if (connection.isLocal)
		localId = connection.id;
	Detail::CallGuarded(nullptr, [&] { OnPeerConnected(connection.id); });
}

void Endpoint::OnNetworkError(const std::string &error)
{
	LogError("[Endpoint] {}", error);
}

// --- ClientEndpoint

void ClientEndpoint::Connect(const std::string &address, int port)
{
	// Ends any earlier connection. The outcome comes later, during Update, through OnConnected or
	// OnDisconnected.
	Stop();
	// A new token for each attempt; HandleEvent sends it in the hello, and the server compares it
	// with localClientToken.
	SecureRandomBytes(&hostToken, sizeof hostToken);
	transport->Connect(address, port);
}

void ClientEndpoint::Stop()
{
	Endpoint::Stop();
	isConnected = false;
	serverConnection = id = NoConnection;
}

void ClientEndpoint::OnPeerConnected(ConnectionId connection)
{
	// All three are set before OnConnected, because Send does nothing while isConnected is false.
	serverConnection = connection;
	id = remoteId;
	isConnected = true;
	OnConnected();
}

void ClientEndpoint::OnPeerDisconnected(ConnectionId, const DisconnectInfo &info)
{
	// Reset first, so that OnDisconnected already sees a disconnected client and may call Connect
	// again.
	isConnected = false;
	serverConnection = id = NoConnection;
	OnDisconnected(info);
}

}
