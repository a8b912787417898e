#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace Talvaro
{

// A message's delivery guarantee. Large messages are fragmented and reassembled on every channel.
enum class Channel : std::uint8_t
{
	Reliable,   // delivered exactly once, in order
	Sequenced,  // may be lost; dropped if a newer one arrived first
	Unreliable, // may be lost or reordered
};

enum class DisconnectReason : std::uint8_t
{
	ConnectionFailed,      // the connection attempt got no response
	Timeout,               // the remote peer stopped responding
	HostUnreachable,       // name resolution failed, or there is no route
	RemoteConnectionClose, // the remote peer closed the connection
	DisconnectPeerCalled,  // the server called Disconnect
	ConnectionRejected,    // the server is full
	InvalidProtocol,       // protocol version mismatch or malformed data
};

struct DisconnectInfo
{
	DisconnectReason reason = DisconnectReason::RemoteConnectionClose;
	std::vector<std::uint8_t> extraData; // payload that the remote peer passed to Disconnect
};

// A transport's slot for one connection. Reused after a disconnect, so higher layers use ConnectionId.
using LinkId = std::uint32_t;
constexpr LinkId NoLink = ~LinkId{0};

// Delivers opaque packets between endpoints. All transports carry the same bytes. No method blocks.
class Transport
{
public:
	struct Event
	{
		enum class Kind
		{
			Connected,
			Data,
			Disconnected,
			Error, // a socket error, to be logged
		};
		Kind kind = Kind::Data;
		LinkId link = 0;
		std::span<const std::uint8_t> data = {}; // valid until the next call
		DisconnectReason reason = {};
		std::string error = {};
		std::string address = {}; // Connected: the remote IP address, in dotted form
		LinkId upcoming = NoLink; // of an event soon after this one, if it is known, to prefetch what it needs
	};

	virtual ~Transport() = default;

	// Starts accepting connections; port 0 selects an ephemeral port. Logs an error and returns false on failure.
	virtual bool Listen(int port, int maxLinks) = 0;
	// Connects asynchronously. The result is a Connected or Disconnected event.
	virtual void Connect(const std::string &address, int port) = 0;
	// The bound port while listening.
	virtual int Port() const = 0;

	// Packets to a closed link are dropped. A link whose send queue overflows is closed with Timeout.
	virtual void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) = 0;
	virtual void Flush() {}
	// Returns false if no event is pending.
	virtual bool Poll(Event &event) = 0;
	// What a thread may wait for after Poll has returned false: until `socket` is readable, but no longer than until
	// the next timer is due. By default it must not wait.
	struct IdleWait
	{
		int socket = -1;
		int milliseconds = 0;
	};
	virtual IdleWait GetIdleWait() const { return {}; }
	// Closes a link gracefully, once its reliable packets are delivered or after a short timeout. Only the remote peer
	// gets an event.
	virtual void Disconnect(LinkId link) = 0;
	// Closes the link of a flooding peer at once: what is still to be delivered is lost.
	virtual void Drop(LinkId link) { Disconnect(link); }
	// Closes all links and stops listening, without raising events.
	virtual void Stop() = 0;
};

using TransportFactory = std::function<std::unique_ptr<Transport>()>;

// Reliable UDP (ENet), the default transport. A client gives up its server after `timeout` seconds of silence. A server
// waits twice as long, since a client falls silent while it loads a scene.
std::unique_ptr<Transport> MakeUdpTransport(double timeout = 9.0);

// WebSocket, for links between servers. Uses TLS if `isSecure` is set.
struct WebSocketSettings
{
	bool isSecure = false;
	std::string certificateFile; // server: certificate chain and private key, PEM
	std::string keyFile;
	std::string trustedFile; // client: trusted certificates in addition to the system's
	std::string localName = "127.0.0.1"; // client: the name in the certificate of a server at that address
	std::chrono::milliseconds certificateReloadInterval{60000}; // server: new connections use a renewed certificate
};
std::unique_ptr<Transport> MakeWebSocketTransport(const WebSocketSettings &settings = {});

}
