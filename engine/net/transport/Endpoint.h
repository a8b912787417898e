#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/net/transport/Transport.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class Application;

enum class AckResponseCode : std::uint8_t
{
	Default, // of a request
	Success,
	Timeout,
	Error,
};

// Stands before the fields of an acknowledged request and of its answer.
struct BaseAckMessage
{
	std::uint32_t ackId = 0;
	AckResponseCode responseCode = AckResponseCode::Default;
};

template <class Stream> void Serialize(Stream &stream, BaseAckMessage &message)
{
	stream.Value(message.ackId);
	stream.Value(message.responseCode);
}

// Messages with these ids belong to the layer itself.
inline constexpr std::uint16_t FirstLayerMessage = 200;
inline constexpr std::uint16_t LastLayerMessage = 239;
// Both sides must speak the same: raise it with every change of the layer's messages.
inline constexpr std::uint32_t ProtocolNumber = 0x54560001;

// One end of connections, a server's or a client's, with its own transport, handlers and pending requests. A process
// has as many as it needs. Its owner calls Update once a frame, and Flush when the frame's messages are written; all
// that one side gets in between shares packets. Messages arrive inside Update only.
class Endpoint
{
public:
	using Handler = std::function<void(ConnectionId sender, NetReader &message)>;

	Endpoint(Application &app, std::unique_ptr<Transport> transport);
	virtual ~Endpoint();
	Endpoint(const Endpoint &) = delete;
	Endpoint &operator=(const Endpoint &) = delete;

	virtual void Update();
	void Flush();

	// The listening side. Port 0 lets the system choose one. More clients than allowed are refused.
	bool Listen(int port, int maxConnections);

	// Messages without a handler are ignored. A handler reads the message, asks once whether that failed, and acts.
	void Handle(std::uint16_t messageId, Handler handler)
	{
		handlers[messageId] = std::make_shared<Handler>(std::move(handler));
	}
	template <class T, class U>
	void Handle(std::uint16_t messageId, T *object, void (U::*method)(ConnectionId, NetReader &))
	{
		Handle(messageId,
			   [object, method](ConnectionId sender, NetReader &message) { (object->*method)(sender, message); });
	}

	// Sends a record, or bytes that are already written. To a connection that is gone: dropped.
	template <class M>
	void Send(ConnectionId to, std::uint16_t messageId, const M &message, Channel channel = Channel::Reliable)
	{
		NetWriter writer;
		if constexpr (std::is_same_v<M, NetWriter>)
			SendBytes(to, messageId, message.Bytes(), channel);
		else
		{
			writer.Value(message);
			SendBytes(to, messageId, writer.Bytes(), channel);
		}
	}
	void SendBytes(ConnectionId to, std::uint16_t messageId, std::span<const std::uint8_t> bytes,
				   Channel channel = Channel::Reliable);

	// For packets that others have put together: sent at once, unreliably, without looking at the connection. The link
	// of a connection stays the same as long as that lasts.
	static constexpr LinkId NoLink = ~LinkId{0};
	LinkId LinkOf(ConnectionId connection) const;
	void SendAlone(LinkId to, std::uint16_t messageId, std::span<const std::uint8_t> bytes);
	// For many connections that are finished one after the other: hands over what one of them still has to get, and,
	// after some of them, sends it while it is in the processor's cache. Flush does the rest.
	void FinishLink(LinkId link);
	void FlushFinished() { transport->Flush(); }

	// Acknowledged requests. `answer` is called exactly once, in some later Update: with the code and the fields of the
	// answer, or after 30 seconds with Timeout and an empty message. Gives the request's ack id.
	using Answer = std::function<void(AckResponseCode code, NetReader &message)>;
	std::uint32_t RequestBytes(ConnectionId to, std::uint16_t messageId, std::span<const std::uint8_t> fields,
							   Answer answer);
	template <class M> std::uint32_t Request(ConnectionId to, std::uint16_t messageId, const M &message, Answer answer)
	{
		NetWriter writer;
		writer.Value(message);
		return RequestBytes(to, messageId, writer.Bytes(), std::move(answer));
	}
	// The same with the answer as a record; an answer that is too short for it counts as none.
	template <class Response, class M>
	std::uint32_t Request(ConnectionId to, std::uint16_t messageId, const M &message,
						  std::function<void(AckResponseCode, const Response &)> answer)
	{
		return Request(to, messageId, message,
					   [answer = std::move(answer)](AckResponseCode code, NetReader &fields)
					   {
						   Response response{};
						   if (code != AckResponseCode::Timeout)
							   fields.Value(response);
						   if (!fields.HasFailed())
							   answer(code, response);
					   });
	}
	// Messages with this id are answers to requests.
	void HandleAnswers(std::uint16_t messageId);
	// For handlers that look at answers themselves: `message` stands behind the envelope. False when nobody waits for
	// it.
	bool TakeAnswer(const BaseAckMessage &envelope, NetReader &message);
	// The other side of Request.
	template <class M>
	void Respond(ConnectionId to, std::uint16_t messageId, std::uint32_t ackId, AckResponseCode code, const M &message)
	{
		NetWriter writer;
		writer.Value(BaseAckMessage{ackId, code});
		writer.Value(message);
		SendBytes(to, messageId, writer.Bytes());
	}
	int PendingRequests() const { return static_cast<int>(requests.size()); }

	// "Disconnected" is raised on both sides, here in the next Update.
	void Disconnect(ConnectionId connection, std::span<const std::uint8_t> extraData = {});
	std::vector<ConnectionId> Connections() const; // in the order in which they came
	int ConnectionCount() const { return static_cast<int>(order.size()); }
	bool IsConnected(ConnectionId connection) const { return connections.contains(connection); }
	int Port() const { return transport->Port(); }

	// Ends everything. Raises no event here.
	virtual void Stop();

	// Listening side: how many messages of one client are taken in a frame. The others wait for the next, so that one
	// who floods us costs the rest no time.
	int messagesPerFrame = 500;

	// All that went through so far, without what the transport adds.
	std::uint64_t SentBytes() const { return sentBytes; }
	std::uint64_t ReceivedBytes() const { return receivedBytes; }

	Application &App() const { return app; }

protected:
	virtual void OnPeerConnected(ConnectionId connection) {}
	virtual void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) {}
	virtual void OnNetworkError(const std::string &error);

private:
	friend class ClientEndpoint;
	friend class NetworkManager;

	struct Connection;
	struct PendingRequest
	{
		double sent;
		Answer answer;
	};

	void Append(Connection &to, Channel channel, std::uint16_t messageId, std::span<const std::uint8_t> bytes);
	void SendBatch(Connection &to, Channel channel);
	void TakeEvent(const Transport::Event &event);
	void TakePacket(Connection &connection, std::span<const std::uint8_t> packet);
	void Postpone(Connection &connection, std::span<const std::uint8_t> packet);
	void TakeMessage(Connection &connection, std::uint32_t messageId, NetReader &message);
	void Introduce(Connection &connection, std::uint32_t messageId, NetReader &message);
	void TurnAway(Connection &connection, const DisconnectInfo &info);
	void Forget(Connection &connection);
	void CheckRequests();

	Application &app;
	std::unique_ptr<Transport> transport;
	std::unordered_map<std::uint16_t, std::shared_ptr<Handler>> handlers;
	std::vector<std::unique_ptr<Connection>> links;             // by link
	std::unordered_map<ConnectionId, Connection *> connections; // those that have introduced themselves
	std::vector<ConnectionId> order;
	std::vector<LinkId> filled;    // with something to send
	std::vector<LinkId> postponed; // with messages that had to wait
	std::vector<LinkId> strangers; // who have not introduced themselves
	std::uint64_t updates = 0;
	std::vector<std::unique_ptr<Connection>> dead;
	std::vector<std::pair<ConnectionId, DisconnectInfo>> farewells; // to be raised
	std::unordered_map<std::uint32_t, PendingRequest> requests;
	NetWriter header, number;
	std::uint64_t sentBytes = 0, receivedBytes = 0;
	std::uint32_t lastAckId = 0;
	int limit = 0;
	bool isListening = false;

	// How a host recognises its own client: by a number that only this process knows.
	std::uint64_t secret = 0, localSecret = 0;
	ConnectionId localId = NoConnection;  // server
	ConnectionId remoteId = NoConnection; // client: the server's id for it
};

}
