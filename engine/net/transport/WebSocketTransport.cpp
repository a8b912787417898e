#include <utility> // first: the library forgets it

#include <algorithm>
#include <chrono>
#include <deque>
#include <optional>
#include <vector>

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/ssl.hpp>
#include <boost/beast/websocket.hpp>
#include <boost/beast/websocket/ssl.hpp>

#include "engine/core/text/Log.h"
#include "engine/net/transport/Transport.h"

namespace Talvaro
{

namespace
{

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace websocket = beast::websocket;
using Tcp = asio::ip::tcp;
using Error = beast::error_code;
using Bytes = std::vector<std::uint8_t>;

constexpr std::size_t maxMessage = 4 * 1024 * 1024;
// In one go: who sends without end must not hold up the frame.
constexpr int mostSteps = 4096;
// What a slow receiver may leave unread before it is given up.
constexpr std::size_t maxWaiting = 32 * 1024 * 1024;

class Session;

// What the sessions tell. Goes with the transport, while a session may still be closing.
struct Listener
{
	virtual ~Listener() = default;
	virtual void Opened(Session &session) = 0;
	virtual void Received(Session &session, Bytes message) = 0;
	virtual void Closed(Session &session, DisconnectReason reason) = 0;
};

class Session : public std::enable_shared_from_this<Session>
{
public:
	virtual ~Session() = default;
	virtual void Accept() = 0;
	virtual void Connect(const std::string &address, int port) = 0;
	virtual void Send(std::span<const std::uint8_t> message) = 0;
	virtual void Close() = 0;

	Listener *listener = nullptr; // none: nobody wants to hear of it any more
	LinkId link = 0;
};

// Without compression: packets are small and binary.
using PlainStream = websocket::stream<beast::tcp_stream, false>;
using SecureStream = websocket::stream<beast::ssl_stream<beast::tcp_stream>, false>;

template <class Stream> class StreamSession final : public Session
{
public:
	template <class... Args>
	explicit StreamSession(asio::io_context &context, Args &&...args)
		: stream(std::forward<Args>(args)...), resolver(context)
	{
		stream.binary(true);
		stream.read_message_max(maxMessage);
	}

	void Accept() override
	{
		SetTimeouts();
		const auto accept = [self = Self()](Error error)
		{
			if (error)
				return self->Fail(DisconnectReason::ConnectionFailed);
			self->stream.async_accept([self](Error acceptError) { self->Open(acceptError); });
		};
		if constexpr (isSecure)
		{
			beast::get_lowest_layer(stream).expires_after(std::chrono::seconds(5));
			stream.next_layer().async_handshake(asio::ssl::stream_base::server, accept);
		}
		else
			accept({});
	}

	void Connect(const std::string &address, int port) override
	{
		host = address;
		resolver.async_resolve(
			address, std::to_string(port),
			[self = Self()](Error error, const Tcp::resolver::results_type &found)
			{
				if (error)
					return self->Fail(DisconnectReason::HostUnreachable);
				auto &socket = beast::get_lowest_layer(self->stream);
				socket.expires_after(std::chrono::seconds(5));
				socket.async_connect(found,
									 [self](Error connectError, const Tcp::endpoint &)
									 {
										 if (connectError)
											 return self->Fail(connectError == asio::error::host_unreachable ||
																	   connectError == asio::error::network_unreachable
																   ? DisconnectReason::HostUnreachable
																   : DisconnectReason::ConnectionFailed);
										 self->Secure();
									 });
			});
	}

	void Send(std::span<const std::uint8_t> message) override
	{
		if (isClosing)
			return;
		waitingBytes += message.size();
		waiting.emplace_back(message.begin(), message.end());
		if (waitingBytes > maxWaiting)
			return Fail(DisconnectReason::Timeout);
		Write();
	}

	void Close() override
	{
		isClosing = true;
		if (!isOpen)
			beast::get_lowest_layer(stream).cancel();
		else if (!isWriting)
			Finish();
	}

private:
	static constexpr bool isSecure = std::is_same_v<Stream, SecureStream>;

	std::shared_ptr<StreamSession> Self() { return std::static_pointer_cast<StreamSession>(shared_from_this()); }

	void SetTimeouts()
	{
		stream.set_option(websocket::stream_base::timeout{std::chrono::seconds(5), std::chrono::seconds(10), true});
	}

	void Secure()
	{
		if constexpr (isSecure)
		{
			auto &layer = stream.next_layer();
			SSL_set_tlsext_host_name(layer.native_handle(), host.c_str());
			layer.set_verify_callback(asio::ssl::host_name_verification(host));
			layer.async_handshake(asio::ssl::stream_base::client,
								  [self = Self()](Error error)
								  {
									  if (!error)
										  return self->Greet();
									  LogWarning("[WebSocketTransport] {} can't be trusted ({}): not connected",
												 self->host, error.message());
									  self->Fail(DisconnectReason::ConnectionFailed);
								  });
		}
		else
			Greet();
	}

	void Greet()
	{
		beast::get_lowest_layer(stream).expires_never(); // the stream has times of its own from here on
		SetTimeouts();
		stream.async_handshake(host, "/", [self = Self()](Error error) { self->Open(error); });
	}

	void Open(Error error)
	{
		if (error || isClosing)
			return Fail(DisconnectReason::ConnectionFailed);
		isOpen = true;
		beast::get_lowest_layer(stream).socket().set_option(Tcp::no_delay(true));
		if (listener)
			listener->Opened(*this);
		Read();
		Write();
	}

	void Read()
	{
		stream.async_read(buffer,
						  [self = Self()](Error error, std::size_t)
						  {
							  if (error)
								  return self->Fail(error == beast::error::timeout
														? DisconnectReason::Timeout
														: DisconnectReason::RemoteConnectionClose);
							  const auto data = self->buffer.cdata();
							  const auto *first = static_cast<const std::uint8_t *>(data.data());
							  if (self->listener)
								  self->listener->Received(*self, Bytes(first, first + data.size()));
							  self->buffer.consume(self->buffer.size());
							  self->Read();
						  });
	}

	void Write()
	{
		if (!isOpen || isWriting || waiting.empty())
			return;
		isWriting = true;
		stream.async_write(asio::buffer(waiting.front()),
						   [self = Self()](Error error, std::size_t)
						   {
							   self->isWriting = false;
							   if (error)
								   return self->Fail(DisconnectReason::RemoteConnectionClose);
							   self->waitingBytes -= self->waiting.front().size();
							   self->waiting.pop_front();
							   self->Write();
							   if (self->isClosing && !self->isWriting)
								   self->Finish();
						   });
	}

	void Finish()
	{
		if (!std::exchange(isFinished, true))
			stream.async_close(websocket::close_code::normal, [self = Self()](Error) {});
	}

	void Fail(DisconnectReason reason)
	{
		isClosing = true;
		if (Listener *told = std::exchange(listener, nullptr))
			told->Closed(*this, reason);
		beast::get_lowest_layer(stream).close();
	}

	Stream stream;
	Tcp::resolver resolver;
	std::string host;
	beast::flat_buffer buffer;
	std::deque<Bytes> waiting;
	std::size_t waitingBytes = 0;
	bool isOpen = false, isWriting = false, isClosing = false, isFinished = false;
};

class WebSocketTransport final : public Transport, private Listener
{
public:
	explicit WebSocketTransport(WebSocketSettings value) : settings(std::move(value)) {}
	~WebSocketTransport() override { Stop(); }

	bool Listen(int port, int maxLinks) override
	{
		Stop();
		limit = static_cast<std::size_t>(std::max(maxLinks, 1));
		try
		{
			if (settings.isSecure)
			{
				security.emplace(asio::ssl::context::tls_server);
				security->use_certificate_chain_file(settings.certificateFile);
				security->use_private_key_file(settings.keyFile, asio::ssl::context::pem);
			}
			acceptor.emplace(context, Tcp::endpoint(Tcp::v4(), static_cast<std::uint16_t>(port)));
			Accept();
			return true;
		}
		catch (const std::exception &error)
		{
			LogError("[WebSocketTransport] Port {} can't be served ({}): nobody can connect", port, error.what());
			acceptor.reset();
			return false;
		}
	}

	void Connect(const std::string &address, int port) override
	{
		Stop();
		try
		{
			if (settings.isSecure)
			{
				security.emplace(asio::ssl::context::tls_client);
				security->set_default_verify_paths();
				if (!settings.trustedFile.empty())
					security->load_verify_file(settings.trustedFile);
				security->set_verify_mode(asio::ssl::verify_peer);
			}
			connecting = Make(Tcp::socket(context));
			connecting->Connect(address, port);
		}
		catch (const std::exception &error)
		{
			LogError("[WebSocketTransport] {}: not connected", error.what());
			events.push_back({{.kind = Event::Kind::Disconnected, .reason = DisconnectReason::ConnectionFailed}, {}});
		}
	}

	int Port() const override
	{
		Error error;
		return acceptor ? acceptor->local_endpoint(error).port() : 0;
	}

	void Send(LinkId link, Channel, std::span<const std::uint8_t> packet) override
	{
		if (link < links.size() && links[link])
			links[link]->Send(packet);
	}

	void Flush() override
	{
		if (acceptor && !isAccepting)
			Accept();
		Work();
	}

	bool Poll(Event &event) override
	{
		// Once for each time that the caller empties the list.
		if (events.empty() && !std::exchange(hasWorked, true))
			Work();
		if (events.empty())
			return hasWorked = false;
		current = std::move(events.front());
		events.pop_front();
		event = current.event;
		event.data = current.bytes;
		return true;
	}

	void Disconnect(LinkId link) override
	{
		if (link >= links.size() || !links[link])
			return;
		std::erase_if(events, [&](const Queued &queued) { return queued.event.link == link; });
		const auto session = std::exchange(links[link], nullptr);
		session->listener = nullptr;
		session->Close();
	}

	void Stop() override
	{
		acceptor.reset();
		if (connecting)
		{
			connecting->listener = nullptr;
			connecting->Close();
			connecting = nullptr;
		}
		for (LinkId link = 0; link < links.size(); ++link)
			Disconnect(link);
		links.clear();
		events.clear();
		Work(); // lets the last messages and the farewell out
	}

private:
	struct Queued
	{
		Event event;
		Bytes bytes;
	};

	void Work()
	{
		context.restart();
		for (int i = 0; i < mostSteps && context.poll_one() > 0; ++i)
			;
	}

	std::shared_ptr<Session> Make(Tcp::socket socket)
	{
		std::shared_ptr<Session> session;
		if (settings.isSecure)
			session = std::make_shared<StreamSession<SecureStream>>(context, std::move(socket), *security);
		else
			session = std::make_shared<StreamSession<PlainStream>>(context, std::move(socket));
		session->listener = this;
		return session;
	}

	void Accept()
	{
		isAccepting = true;
		acceptor->async_accept(
			[this](Error error, Tcp::socket socket)
			{
				if (error == asio::error::operation_aborted || !acceptor)
					return; // stopped
				if (error)
				{
					// Too many open files, for example. The next frame tries again.
					isAccepting = false;
					if (std::exchange(acceptError, error) == error)
						return;
					Event event{.kind = Event::Kind::Error};
					event.error =
						"port " + std::to_string(Port()) + " socketErrorCode " + std::to_string(error.value());
					events.push_back({event, {}});
					return;
				}
				acceptError = {};
				Make(std::move(socket))->Accept();
				Accept();
			});
	}

	void Opened(Session &session) override
	{
		auto place = std::find(links.begin(), links.end(), nullptr);
		if (place == links.end())
		{
			if (acceptor && links.size() >= limit)
			{
				session.listener = nullptr;
				return session.Close();
			}
			place = links.insert(links.end(), nullptr);
		}
		*place = session.shared_from_this();
		session.link = static_cast<LinkId>(place - links.begin());
		connecting = nullptr;
		events.push_back({{.kind = Event::Kind::Connected, .link = session.link}, {}});
	}

	void Received(Session &session, Bytes message) override
	{
		events.push_back({{.kind = Event::Kind::Data, .link = session.link}, std::move(message)});
	}

	void Closed(Session &session, DisconnectReason reason) override
	{
		const bool wasOpen = session.link < links.size() && links[session.link].get() == &session;
		if (!wasOpen && acceptor)
			return; // a stranger who never got through
		if (wasOpen)
			links[session.link] = nullptr;
		connecting = nullptr;
		events.push_back({{.kind = Event::Kind::Disconnected, .link = session.link, .reason = reason}, {}});
	}

	WebSocketSettings settings;
	std::optional<asio::ssl::context> security;
	asio::io_context context{1};
	std::optional<Tcp::acceptor> acceptor;
	std::shared_ptr<Session> connecting;
	std::vector<std::shared_ptr<Session>> links;
	std::deque<Queued> events;
	Queued current;
	std::size_t limit = 0;
	bool hasWorked = false;
	bool isAccepting = false;
	Error acceptError; // told once
};

}

std::unique_ptr<Transport> MakeWebSocketTransport(const WebSocketSettings &settings)
{
	return std::make_unique<WebSocketTransport>(settings);
}

}
