#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace Talvaro
{

// How a message travels. Long messages are split and joined on every channel.
enum class Channel : std::uint8_t
{
	Reliable,   // arrives once, in order
	Sequenced,  // may get lost; one that comes after a newer one is dropped
	Unreliable, // may get lost or overtake others
};

enum class DisconnectReason : std::uint8_t
{
	ConnectionFailed,      // nobody answered
	Timeout,               // the other side fell silent
	HostUnreachable,       // no such address, or no way there
	RemoteConnectionClose, // the other side stopped
	DisconnectPeerCalled,  // the server ended this connection
	ConnectionRejected,    // the server is full or takes nobody
	InvalidProtocol,       // the other side speaks another version, or no sense
};

struct DisconnectInfo
{
	DisconnectReason reason = DisconnectReason::RemoteConnectionClose;
	std::vector<std::uint8_t> extraData; // what the other side wanted to say
};

// One link of a transport. Used again after its end: connection ids are what others see.
using LinkId = std::uint32_t;

// Carries packets between endpoints. All transports carry the same bytes; none knows what they mean. Nothing here
// waits.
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
			Error, // something went wrong on the way, for the log
		};
		Kind kind = Kind::Data;
		LinkId link = 0;
		std::span<const std::uint8_t> data = {}; // valid until the next call
		DisconnectReason reason = {};
		std::string error = {};
	};

	virtual ~Transport() = default;

	// Takes connections at a port; 0 lets the system choose one. False, with a line in the log, when that can't be.
	virtual bool Listen(int port, int maxLinks) = 0;
	// Begins to connect. Success and failure are told by events.
	virtual void Connect(const std::string &address, int port) = 0;
	// The own port while listening.
	virtual int Port() const = 0;

	// To a link that is gone: dropped.
	virtual void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) = 0;
	virtual void Flush() {}
	// The next event, if there is one.
	virtual bool Poll(Event &event) = 0;
	// Ends one link after what was sent reliably has arrived, or within a short time. No event follows here; the other
	// side hears of it.
	virtual void Disconnect(LinkId link) = 0;
	// Ends the link of somebody who floods us, at once, and takes nothing more from where he sits.
	virtual void Block(LinkId link) { Disconnect(link); }
	// Ends all links and stops listening. No event follows.
	virtual void Stop() = 0;
};

using TransportFactory = std::function<std::unique_ptr<Transport>()>;

// Reliable UDP; the usual one. A side that is silent for so many seconds is given up.
std::unique_ptr<Transport> MakeUdpTransport(double timeout = 10.0);

// WebSocket, for links between servers. Without files the link is not encrypted.
struct WebSocketSettings
{
	bool isSecure = false;
	std::string certificateFile; // of a listening side: chain and key, PEM
	std::string keyFile;
	std::string trustedFile; // of a connecting side, besides the system's own authorities
};
std::unique_ptr<Transport> MakeWebSocketTransport(const WebSocketSettings &settings = {});

}
