#include "engine/net/transport/Endpoint.h"

#include <algorithm>
#include <atomic>
#include <limits>
#include <optional>
#include <utility>

#include "engine/core/math/Random.h"
#include "engine/core/object/Event.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/net/transport/ClientEndpoint.h"

namespace Talvaro
{

namespace
{

constexpr std::uint16_t helloMessage = FirstLayerMessage;       // client: protocol, a secret number
constexpr std::uint16_t welcomeMessage = FirstLayerMessage + 1; // server: the connection's id
constexpr std::uint16_t goodbyeMessage = FirstLayerMessage + 2; // reason, extra data

constexpr double introductionTime = 10.0; // for strangers to say hello
constexpr double answerTime = 30.0;

// Small enough to travel in one datagram, so that one lost one takes no more with it than it must.
constexpr std::size_t unreliableBatch = 1200;
constexpr std::size_t reliableBatch = 32 * 1024;
constexpr std::size_t longestMessage = 4 * 1024 * 1024 - 16;
// Of one client: more than that has to wait for the next frame, and too much waiting ends the connection.
constexpr std::size_t mostWaiting = 4 * 1024 * 1024;
constexpr int mostExcesses = 20; // frames in a row

std::atomic<ConnectionId> nextConnection{0};

}

struct Endpoint::Connection
{
	LinkId link = 0;
	ConnectionId id = NoConnection; // until it has introduced itself
	double since = 0.0;
	bool isEnded = false;
	bool isLocal = false;
	bool isFilled = false; // has something to send
	std::vector<std::uint8_t> batches[3];
	std::vector<std::uint8_t> waiting; // messages for which this frame had no time
	std::optional<DisconnectInfo> goodbye;
	int budget = 0; // messages in the frame `budgetUpdate`
	std::uint64_t budgetUpdate = 0;
	int excesses = 0; // frames in a row in which it sent more
};

Endpoint::Endpoint(Application &value, std::unique_ptr<Transport> carrier) : app(value), transport(std::move(carrier))
{
}

Endpoint::~Endpoint()
{
	transport->Stop();
}

bool Endpoint::Listen(int port, int maxConnections)
{
	Endpoint::Stop();
	limit = maxConnections;
	isListening = transport->Listen(port, maxConnections + 8); // room to tell some more that it is full
	return isListening;
}

void Endpoint::Stop()
{
	transport->Stop();
	isListening = false;
	for (auto &connection : links)
		if (connection)
		{
			connection->isEnded = true;
			dead.push_back(std::move(connection));
		}
	links.clear();
	filled.clear();
	postponed.clear();
	strangers.clear();
	connections.clear();
	order.clear();
	farewells.clear();
}

// --- sending

void Endpoint::Append(Connection &to, Channel channel, std::uint16_t messageId, std::span<const std::uint8_t> bytes)
{
	if (bytes.size() > longestMessage)
		return LogError("[Endpoint] Message {} has {} bytes: too long to be sent", messageId, bytes.size());
	number.Clear();
	number.Packed(messageId);
	header.Clear();
	header.Packed(static_cast<std::uint32_t>(number.Size() + bytes.size()));
	header.Append(number.Bytes());
	auto &batch = to.batches[static_cast<int>(channel)];
	const std::size_t most = channel == Channel::Reliable ? reliableBatch : unreliableBatch;
	if (!batch.empty() && batch.size() + header.Size() + bytes.size() > most)
		SendBatch(to, channel);
	if (!std::exchange(to.isFilled, true))
		filled.push_back(to.link);
	batch.insert(batch.end(), header.Bytes().begin(), header.Bytes().end());
	batch.insert(batch.end(), bytes.begin(), bytes.end());
}

void Endpoint::SendBatch(Connection &to, Channel channel)
{
	auto &batch = to.batches[static_cast<int>(channel)];
	if (batch.empty())
		return;
	sentBytes += batch.size();
	transport->Send(to.link, channel, batch);
	batch.clear();
}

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

void Endpoint::SendAlone(LinkId to, std::uint16_t messageId, std::span<const std::uint8_t> bytes)
{
	if (to == NoLink)
		return;
	number.Clear();
	number.Packed(messageId);
	header.Clear();
	header.Packed(static_cast<std::uint32_t>(number.Size() + bytes.size()));
	header.Append(number.Bytes());
	header.Append(bytes);
	sentBytes += header.Size();
	transport->Send(to, Channel::Unreliable, header.Bytes());
}

void Endpoint::FinishLink(LinkId link)
{
	if (link >= links.size() || !links[link] || !std::exchange(links[link]->isFilled, false))
		return;
	for (Channel channel : {Channel::Reliable, Channel::Sequenced, Channel::Unreliable})
		SendBatch(*links[link], channel);
}

void Endpoint::Flush()
{
	for (const LinkId link : filled)
		FinishLink(link);
	filled.clear();
	transport->Flush();
}

// --- requests

std::uint32_t Endpoint::RequestBytes(ConnectionId to, std::uint16_t messageId, std::span<const std::uint8_t> fields,
									 Answer answer)
{
	if (++lastAckId == 0)
		++lastAckId; // 0 is for notices that nobody asked for
	const std::uint32_t ackId = lastAckId;
	requests[ackId] = {app.clock.UnscaledTime(), std::move(answer)};
	NetWriter writer;
	writer.Value(BaseAckMessage{ackId, AckResponseCode::Default});
	writer.Append(fields);
	SendBytes(to, messageId, writer.Bytes());
	return ackId;
}

void Endpoint::HandleAnswers(std::uint16_t messageId)
{
	Handle(messageId,
		   [this](ConnectionId, NetReader &message)
		   {
			   const auto envelope = message.Read<BaseAckMessage>();
			   if (!message.HasFailed())
				   TakeAnswer(envelope, message);
		   });
}

bool Endpoint::TakeAnswer(const BaseAckMessage &envelope, NetReader &message)
{
	auto request = requests.extract(envelope.ackId);
	if (request.empty())
		return false;
	Detail::CallGuarded(nullptr, [&] { request.mapped().answer(envelope.responseCode, message); });
	return true;
}

void Endpoint::CheckRequests()
{
	const double now = app.clock.UnscaledTime();
	std::vector<std::uint32_t> late;
	for (const auto &[ackId, request] : requests)
		if (now - request.sent >= answerTime)
			late.push_back(ackId);
	std::sort(late.begin(), late.end());
	for (std::uint32_t ackId : late)
	{
		NetReader nothing{std::span<const std::uint8_t>()};
		TakeAnswer({ackId, AckResponseCode::Timeout}, nothing);
	}
}

// --- connections

std::vector<ConnectionId> Endpoint::Connections() const
{
	return order;
}

void Endpoint::Disconnect(ConnectionId id, std::span<const std::uint8_t> extraData)
{
	const auto found = connections.find(id);
	if (found == connections.end())
		return;
	DisconnectInfo info{DisconnectReason::DisconnectPeerCalled, {extraData.begin(), extraData.end()}};
	TurnAway(*found->second, info);
	farewells.emplace_back(id, std::move(info));
}

void Endpoint::TurnAway(Connection &connection, const DisconnectInfo &info)
{
	NetWriter writer;
	writer.Value(info.reason);
	writer.Append(info.extraData);
	Append(connection, Channel::Reliable, goodbyeMessage, writer.Bytes());
	SendBatch(connection, Channel::Reliable);
	transport->Disconnect(connection.link);
	Forget(connection);
}

// The connection may be in the middle of a message: it goes when the next Update begins.
void Endpoint::Forget(Connection &connection)
{
	connection.isEnded = true;
	if (connection.id != NoConnection)
	{
		connections.erase(connection.id);
		std::erase(order, connection.id);
	}
	dead.push_back(std::move(links[connection.link]));
}

void Endpoint::Update()
{
	dead.clear();
	++updates;
	for (const LinkId link : std::exchange(postponed, {}))
		if (link < links.size() && links[link] && !links[link]->waiting.empty())
			TakePacket(*links[link], std::exchange(links[link]->waiting, {}));

	Transport::Event event;
	while (transport->Poll(event))
		TakeEvent(event);

	const double now = app.clock.UnscaledTime();
	std::erase_if(strangers,
				  [&](LinkId link)
				  {
					  if (link >= links.size() || !links[link] || links[link]->id != NoConnection)
						  return true;
					  if (now - links[link]->since <= introductionTime)
						  return false;
					  TurnAway(*links[link], {DisconnectReason::InvalidProtocol, {}});
					  return true;
				  });
	for (const auto &[id, info] : std::exchange(farewells, {}))
		Detail::CallGuarded(nullptr, [&] { OnPeerDisconnected(id, info); });
	CheckRequests();
}

void Endpoint::TakeEvent(const Transport::Event &event)
{
	using Kind = Transport::Event::Kind;
	if (event.kind == Kind::Error)
		return OnNetworkError(event.error);
	if (event.kind == Kind::Connected)
	{
		if (event.link >= links.size())
			links.resize(event.link + 1);
		links[event.link] = std::make_unique<Connection>();
		Connection &connection = *links[event.link];
		connection.link = event.link;
		connection.since = app.clock.UnscaledTime();
		strangers.push_back(event.link);
		if (!isListening)
		{
			NetWriter hello;
			hello.Value(ProtocolNumber);
			hello.Value(secret);
			Append(connection, Channel::Reliable, helloMessage, hello.Bytes());
			SendBatch(connection, Channel::Reliable);
		}
		return;
	}
	Connection *connection = event.link < links.size() ? links[event.link].get() : nullptr;
	if (event.kind == Kind::Data)
	{
		receivedBytes += event.data.size();
		if (connection)
			TakePacket(*connection, event.data);
		return;
	}
	DisconnectInfo info{event.reason, {}};
	ConnectionId id = NoConnection;
	if (connection)
	{
		if (connection->goodbye)
			info = *connection->goodbye;
		id = connection->id;
		Forget(*connection);
	}
	if (id != NoConnection || !isListening)
		Detail::CallGuarded(nullptr, [&] { OnPeerDisconnected(id, info); });
}

// --- receiving

void Endpoint::TakePacket(Connection &connection, std::span<const std::uint8_t> packet)
{
	if (!connection.waiting.empty())
		return Postpone(connection, packet);
	if (std::exchange(connection.budgetUpdate, updates) != updates)
	{
		connection.excesses = connection.budget < 0 ? connection.excesses + 1 : 0;
		connection.budget = isListening ? messagesPerFrame : std::numeric_limits<int>::max();
	}
	NetReader reader(packet);
	while (!reader.IsAtEnd() && !connection.isEnded)
	{
		if (connection.budget-- <= 0)
			return Postpone(connection, reader.Rest());
		const auto size = reader.ReadPacked<std::uint32_t>();
		NetReader message(reader.Take(size));
		const auto messageId = message.ReadPacked<std::uint32_t>();
		if (reader.HasFailed() || message.HasFailed())
		{
			if (isListening)
			{
				if (connection.id != NoConnection)
					farewells.emplace_back(connection.id, DisconnectInfo{DisconnectReason::InvalidProtocol, {}});
				TurnAway(connection, {DisconnectReason::InvalidProtocol, {}});
			}
			return;
		}
		if (isListening)
			message.RefuseNonFinite();
		TakeMessage(connection, messageId, message);
	}
}

void Endpoint::Postpone(Connection &connection, std::span<const std::uint8_t> packet)
{
	if (connection.waiting.empty())
		postponed.push_back(connection.link);
	connection.waiting.insert(connection.waiting.end(), packet.begin(), packet.end());
	if (connection.waiting.size() < mostWaiting && connection.excesses < mostExcesses)
		return;
	LogWarning("[Endpoint] Connection {} floods us: it is ended", connection.id);
	if (connection.id != NoConnection)
		farewells.emplace_back(connection.id, DisconnectInfo{DisconnectReason::DisconnectPeerCalled, {}});
	transport->Block(connection.link);
	Forget(connection);
}

void Endpoint::TakeMessage(Connection &connection, std::uint32_t messageId, NetReader &message)
{
	if (connection.id == NoConnection || messageId == goodbyeMessage)
		return Introduce(connection, messageId, message);
	const auto handler = messageId <= 0xFFFF ? handlers.find(static_cast<std::uint16_t>(messageId)) : handlers.end();
	if (handler == handlers.end())
		return;
	// The handler may replace itself.
	const auto call = handler->second;
	Detail::CallGuarded(nullptr, [&] { (*call)(connection.id, message); });
}

// Strangers can say nothing but hello.
void Endpoint::Introduce(Connection &connection, std::uint32_t messageId, NetReader &message)
{
	if (messageId == goodbyeMessage)
	{
		DisconnectInfo info;
		message.Value(info.reason);
		info.extraData.assign(message.Rest().begin(), message.Rest().end());
		if (!message.HasFailed() && !isListening)
			connection.goodbye = std::move(info);
		return;
	}
	if (isListening)
	{
		const auto theirs = message.Read<std::uint32_t>();
		const auto number = message.Read<std::uint64_t>();
		if (messageId != helloMessage || message.HasFailed() || theirs != ProtocolNumber)
			return TurnAway(connection, {DisconnectReason::InvalidProtocol, {}});
		if (ConnectionCount() >= limit)
			return TurnAway(connection, {DisconnectReason::ConnectionRejected, {}});
		connection.isLocal = localSecret != 0 && number == localSecret;
		connection.id = nextConnection++;
		NetWriter welcome;
		welcome.Value(connection.id);
		Append(connection, Channel::Reliable, welcomeMessage, welcome.Bytes());
	}
	else
	{
		const auto id = message.Read<ConnectionId>();
		if (messageId != welcomeMessage || message.HasFailed())
			return;
		connection.id = nextConnection++;
		remoteId = id;
	}
	connections[connection.id] = &connection;
	order.push_back(connection.id);
	if (connection.isLocal)
		localId = connection.id;
	Detail::CallGuarded(nullptr, [&] { OnPeerConnected(connection.id); });
}

void Endpoint::OnNetworkError(const std::string &error)
{
	LogError("[Endpoint] {}", error);
}

// --- the connecting side

void ClientEndpoint::Connect(const std::string &address, int port)
{
	Stop();
	SecureRandomBytes(&secret, sizeof secret);
	transport->Connect(address, port);
}

void ClientEndpoint::Stop()
{
	Endpoint::Stop();
	isConnected = false;
	link = id = NoConnection;
}

void ClientEndpoint::OnPeerConnected(ConnectionId connection)
{
	link = connection;
	id = remoteId;
	isConnected = true;
	OnConnected();
}

void ClientEndpoint::OnPeerDisconnected(ConnectionId, const DisconnectInfo &info)
{
	isConnected = false;
	link = id = NoConnection;
	OnDisconnected(info);
}

}
