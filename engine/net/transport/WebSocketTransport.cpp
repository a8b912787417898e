/*
 * Carries packets as binary WebSocket messages, over TLS or plain TCP, for a server with many
 * links or a client with one. Beast's WebSocket stream runs on ByteStream, Session takes one
 * connection from handshake to close, and WebSocketTransport turns its callbacks into queued
 * events that Poll hands out one at a time. Completion handlers run only while Poll, Flush or Stop
 * runs the io_context, so the state they share needs no lock. A session enters the link table once
 * its HTTP upgrade succeeds, and its index there is its link id.
 */
#include <utility> // must come first: Asio 1.74 uses std::exchange without including it

#include <algorithm>
#include <array>
#include <chrono>
#include <deque>
#include <optional>
#include <vector>

#include <boost/asio/connect.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/websocket/stream.hpp>
#include <sys/epoll.h>
#include <unistd.h>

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
using Executor = asio::io_context::executor_type;
using Socket = asio::basic_stream_socket<Tcp, Executor>;

// Limits incoming messages only: a larger one fails the read, which ends the session.
constexpr std::size_t maxMessageSize = 4 * 1024 * 1024;
// Keeps a peer that sends continuously from stalling the frame.
constexpr int maxHandlersPerPoll = 4096;
// A slow receiver is disconnected when its send queue exceeds this many bytes.
constexpr std::size_t maxQueuedBytes = 32 * 1024 * 1024;
// The handshake limit applies twice, first to TCP and TLS together and then to the HTTP upgrade,
// so a connection over TLS may take about 20 seconds after its name is resolved.
constexpr std::chrono::seconds handshakeTimeout{10}, idleTimeout{10};
constexpr int timerInterval = 250; // milliseconds: how late the timers of an idle transport may be

// A type-erased completion handler. Unlike std::function, it accepts Beast's move-only handlers.
class Completion
{
public:
	// Moves the handler to the heap. The two lambdas capture nothing, so they convert to plain
	// function pointers that still know the handler's real type.
	template <class Handler> static Completion Wrap(Handler handler)
	{
		Completion completion;
		completion.target = {new Handler(std::move(handler)),
							 [](void *stored) { delete static_cast<Handler *>(stored); }};
		completion.invoke = [](void *stored, Error error, std::size_t size)
		{
			// Drops the size for handlers that take only an error. A session's read callback, for
			// example, is called with (error, 120) and receives just the error.
			if constexpr (std::is_invocable_v<Handler &, Error, std::size_t>)
				(*static_cast<Handler *>(stored))(error, size);
			else
				(*static_cast<Handler *>(stored))(error);
		};
		return completion;
	}

	void operator()(Error error, std::size_t size = 0) { invoke(target.get(), error, size); }

private:
	std::unique_ptr<void, void (*)(void *)> target{nullptr, nullptr};
	void (*invoke)(void *, Error, std::size_t) = nullptr;
};

// A TCP stream with optional TLS that models Asio's AsyncStream. It erases the handler and buffer types, so the
// WebSocket layer is instantiated once for both modes, and the socket and TLS layers once instead of once per WebSocket
// operation. Those instantiations would otherwise dominate the build time.
class ByteStream
{
public:
	using executor_type = Executor;

	ByteStream(Socket tcpSocket, asio::ssl::context *tlsContext) : socket(std::move(tcpSocket))
	{
		if (tlsContext)
			tls.emplace(socket, *tlsContext);
	}
	// The TLS stream refers to the socket member, so the object must stay at one address. Deleting
	// the copy also suppresses the move.
	ByteStream(const ByteStream &) = delete;

	// Declared before the TLS stream, which refers to it and so must be destroyed first.
	Socket socket;
	std::optional<asio::ssl::stream<Socket &>> tls;

	// Asio and Beast prescribe the names below.
	Executor get_executor() { return socket.get_executor(); }

	template <class Buffers, class Handler> void async_read_some(const Buffers &buffers, Handler &&handler)
	{
		Read(Gather<asio::mutable_buffer, 1>(buffers)[0], Completion::Wrap(std::forward<Handler>(handler)));
	}

	template <class Buffers, class Handler> void async_write_some(const Buffers &buffers, Handler &&handler)
	{
		Write(Gather<asio::const_buffer, maxWriteBuffers>(buffers), Completion::Wrap(std::forward<Handler>(handler)));
	}

	// Beast finds this function and the next by argument-dependent lookup, when it ends a
	// connection or one times out.
	template <class Handler> friend void async_teardown(beast::role_type role, ByteStream &stream, Handler &&handler)
	{
		stream.Shutdown(role, Completion::Wrap(std::forward<Handler>(handler)));
	}

	friend void beast_close_socket(ByteStream &stream)
	{
		Error ignored;
		stream.socket.close(ignored);
	}

private:
	static constexpr std::size_t maxWriteBuffers = 16; // enough to send the HTTP upgrade in one write

	// The first non-empty buffers of a sequence. Callers of read_some and write_some handle a partial transfer.
	template <class Buffer, std::size_t count, class Buffers>
	static std::array<Buffer, count> Gather(const Buffers &all)
	{
		// Unused places stay empty buffers, which transfer nothing. Sizes 0, 5, 0, 7 become 5, 7
		// and fourteen empty buffers for a write, and just 5 for a read.
		std::array<Buffer, count> gathered;
		std::size_t used = 0;
		const auto end = asio::buffer_sequence_end(all);
		for (auto it = asio::buffer_sequence_begin(all); it != end && used < count; ++it)
			if (const Buffer buffer = *it; buffer.size() > 0)
				gathered[used++] = buffer;
		return gathered;
	}

	void Read(asio::mutable_buffer buffer, Completion completion)
	{
		if (tls)
			tls->async_read_some(buffer, std::move(completion));
		else
			socket.async_read_some(buffer, std::move(completion));
	}

	void Write(const std::array<asio::const_buffer, maxWriteBuffers> &buffers, Completion completion)
	{
		if (tls)
			tls->async_write_some(buffers, std::move(completion));
		else
			socket.async_write_some(buffers, std::move(completion));
	}

	void Shutdown(beast::role_type role, Completion completion)
	{
		// TLS ends with its own closing exchange. The role matters only for plain TCP, where Beast
		// uses it to choose the order of the shutdown.
		if (tls)
			tls->async_shutdown(std::move(completion));
		else
			websocket::async_teardown(role, socket, std::move(completion));
	}
};

class Session;

// Receives a session's events. A closing session may outlive its listener.
struct SessionListener
{
	virtual ~SessionListener() = default;
	// Comes before any OnReceived. OnClosed can come without it, when a handshake fails, and comes
	// at most once.
	virtual void OnOpened(Session &session) = 0;
	virtual void OnReceived(Session &session, Bytes message) = 0;
	virtual void OnClosed(Session &session, DisconnectReason reason) = 0;
};

// One WebSocket connection. Its pending operations keep it alive.
class Session : public std::enable_shared_from_this<Session>
{
public:
	Session(Socket socket, asio::ssl::context *tlsContext)
		: stream(std::move(socket), tlsContext), resolver(stream.get_executor()), deadline(stream.get_executor())
	{
		// Beast's default is text, which has to be valid UTF-8.
		stream.binary(true);
		stream.read_message_max(maxMessageSize);
	}

	SessionListener *listener = nullptr; // null once it is detached from the transport
	// Assigned in OnOpened. It is 0 before that, so it doesn't prove that the session owns link 0.
	LinkId link = 0;

	// The session must already be owned by a shared_ptr, as its handlers capture
	// shared_from_this(). This holds for Connect too.
	void Accept()
	{
		if (!Layer().tls)
			return AcceptUpgrade();
		// Without a deadline, a client that connects and then sends nothing would hold its socket
		// forever.
		StartDeadline();
		HandshakeTls(
			asio::ssl::stream_base::server,
			Completion::Wrap([self = shared_from_this()](Error error)
							 { error ? self->Fail(DisconnectReason::ConnectionFailed) : self->AcceptUpgrade(); }));
	}

	// The server's certificate must bear `name`.
	void Connect(const std::string &address, int port, const std::string &name)
	{
		host = name;
		resolver.async_resolve(address, std::to_string(port),
							   [self = shared_from_this()](Error error, const Tcp::resolver::results_type &endpoints)
							   {
								   if (error)
									   return self->Fail(DisconnectReason::HostUnreachable);
								   // Started after the lookup, so a slow name server doesn't use
								   // up the time. One deadline covers the attempts at all the
								   // resolved addresses.
								   self->StartDeadline();
								   asio::async_connect(self->Layer().socket, endpoints,
													   [self](Error connectError, const Tcp::endpoint &)
													   { self->OnConnected(connectError); });
							   });
	}

	void Send(std::span<const std::uint8_t> message)
	{
		if (isClosing)
			return;
		queuedBytes += message.size();
		sendQueue.emplace_back(message.begin(), message.end());
		// The new message is already counted: exactly 32 MiB may wait, one byte more disconnects.
		// Fail can release the transport's reference, so nothing of the session is used
		// afterwards.
		if (queuedBytes > maxQueuedBytes)
			return Fail(DisconnectReason::Timeout);
		Write();
	}

	// A message stays in the queue until it is fully written, so this is also true during the last
	// write.
	bool IsSending() const { return !sendQueue.empty(); }
	int NativeSocket() { return Layer().socket.native_handle(); }
	std::string RemoteAddress()
	{
		Error error;
		const Tcp::endpoint remote = Layer().socket.remote_endpoint(error);
		return error ? std::string() : remote.address().to_string();
	}

	// Closes gracefully, after the send queue has drained.
	void Close()
	{
		// Set first, so that Send drops new messages. Before the upgrade, cancelling makes the
		// pending socket operation fail, which leads to Fail. During a write, OnWritten sends the
		// close frame once the queue is empty.
		isClosing = true;
		if (Error ignored; !isOpen)
			Layer().socket.cancel(ignored);
		else if (!isWriting)
			SendCloseFrame();
	}

private:
	ByteStream &Layer() { return stream.next_layer(); }

	// Limits the TCP and TLS handshakes. Closing the socket aborts whichever is pending.
	void StartDeadline()
	{
		deadline.expires_after(handshakeTimeout);
		// A weak reference, so that the timer doesn't keep a failed session alive for the rest of
		// the ten seconds. Cancelling the timer calls this with an error, which leaves the socket
		// open.
		deadline.async_wait(
			[weak = weak_from_this()](Error error)
			{
				if (const auto self = weak.lock(); self && !error)
					beast_close_socket(self->Layer());
			});
	}

	// From the HTTP upgrade on, Beast applies the timeouts and sends keep-alive pings.
	void UseWebSocketTimeouts()
	{
		// Otherwise the deadline would close a working connection ten seconds after it was
		// started.
		deadline.cancel();
		// The last value turns on pings, which go out after half the idle timeout, 5 seconds. A
		// quiet peer that answers them stays connected.
		stream.set_option(websocket::stream_base::timeout{handshakeTimeout, idleTimeout, true});
	}

	void HandshakeTls(asio::ssl::stream_base::handshake_type role, Completion completion)
	{
		Layer().tls->async_handshake(role, std::move(completion));
	}

	void OnConnected(Error error)
	{
		if (error == asio::error::host_unreachable || error == asio::error::network_unreachable)
			return Fail(DisconnectReason::HostUnreachable);
		if (error)
			return Fail(DisconnectReason::ConnectionFailed);
		auto &tls = Layer().tls;
		if (!tls)
			return RequestUpgrade();
		// Must precede the handshake, because a server with several names chooses its certificate
		// by this one.
		SSL_set_tlsext_host_name(tls->native_handle(), host.c_str());
		// Adds the name check to OpenSSL's check of the certificate chain. It takes effect because
		// the transport sets verify_peer on the context.
		tls->set_verify_callback(asio::ssl::host_name_verification(host));
		const auto onHandshake = [self = shared_from_this()](Error tlsError)
		{
			if (!tlsError)
				return self->RequestUpgrade();
			LogWarning("[WebSocketTransport] TLS handshake with {} failed ({}): not connected", self->host,
					   tlsError.message());
			self->Fail(DisconnectReason::ConnectionFailed);
		};
		HandshakeTls(asio::ssl::stream_base::client, Completion::Wrap(onHandshake));
	}

	void AcceptUpgrade()
	{
		UseWebSocketTimeouts();
		stream.async_accept(Completion::Wrap([self = shared_from_this()](Error error) { self->OnUpgraded(error); }));
	}

	void RequestUpgrade()
	{
		UseWebSocketTimeouts();
		stream.async_handshake(host, "/",
							   Completion::Wrap([self = shared_from_this()](Error error) { self->OnUpgraded(error); }));
	}

	void OnUpgraded(Error error)
	{
		// Close may have been called when the upgrade had already succeeded but its handler had
		// not run yet.
		if (error || isClosing)
			return Fail(DisconnectReason::ConnectionFailed);
		// Set before OnOpened, where the listener may refuse the session: Close then sends a close
		// frame instead of cancelling.
		isOpen = true;
		Layer().socket.set_option(Tcp::no_delay(true));
		if (listener)
			listener->OnOpened(*this);
		// Each read holds a reference to the session and starts the next one, until a read fails
		// and Fail closes the socket.
		Read();
		Write();
	}

	void Read()
	{
		stream.async_read(buffer, Completion::Wrap([self = shared_from_this()](Error error) { self->OnRead(error); }));
	}

	void OnRead(Error error)
	{
		if (error)
			return Fail(error == beast::error::timeout ? DisconnectReason::Timeout
													   : DisconnectReason::RemoteConnectionClose);
		// A flat_buffer is contiguous, so one range covers the whole message. It is copied because
		// the buffer is reused for the next read.
		const auto *first = static_cast<const std::uint8_t *>(buffer.cdata().data());
		if (listener)
			listener->OnReceived(*this, Bytes(first, first + buffer.size()));
		// Otherwise the next message would be appended: 10 bytes followed by 5 would arrive as 10
		// and then 15.
		buffer.consume(buffer.size());
		Read();
	}

	void Write()
	{
		// Beast allows one write at a time. Messages that arrive meanwhile wait in the queue, and
		// OnWritten calls this again for the next.
		if (!isOpen || isWriting || sendQueue.empty())
			return;
		isWriting = true;
		// The buffer refers to the queued bytes, so the message must stay at the front until
		// OnWritten. Appending to a deque doesn't move its elements.
		stream.async_write(asio::buffer(sendQueue.front()),
						   Completion::Wrap([self = shared_from_this()](Error error) { self->OnWritten(error); }));
	}

	void OnWritten(Error error)
	{
		isWriting = false;
		if (error)
			return Fail(DisconnectReason::RemoteConnectionClose);
		queuedBytes -= sendQueue.front().size();
		sendQueue.pop_front();
		Write();
		// If Write started nothing, the queue has drained and a postponed close can go ahead.
		if (isClosing && !isWriting)
			SendCloseFrame();
	}

	void SendCloseFrame()
	{
		// Both Close and OnWritten can get here, but the frame may be sent only once. The empty
		// handler keeps the session alive until closing has finished.
		if (!std::exchange(isCloseFrameSent, true))
			stream.async_close(websocket::close_code::normal, Completion::Wrap([self = shared_from_this()](Error) {}));
	}

	void Fail(DisconnectReason reason)
	{
		const auto self = shared_from_this(); // the listener drops its reference
		isClosing = true;
		// Detached before the call, so the close is reported once, although closing the socket
		// makes other pending operations fail and call this again.
		if (SessionListener *detached = std::exchange(listener, nullptr))
			detached->OnClosed(*this, reason);
		beast_close_socket(Layer());
	}

	// Declared before the resolver and the timer, which are constructed with its executor.
	websocket::stream<ByteStream, false> stream; // no permessage-deflate: packets are small and binary
	asio::ip::basic_resolver<Tcp, Executor> resolver;
	asio::steady_timer deadline;
	std::string host;
	beast::flat_buffer buffer;
	std::deque<Bytes> sendQueue;
	std::size_t queuedBytes = 0;
	// isOpen is never reset. After a failure, isClosing is what makes Send ignore messages.
	bool isOpen = false, isWriting = false, isClosing = false, isCloseFrameSent = false;
};

class WebSocketTransport final : public Transport, private SessionListener
{
public:
	explicit WebSocketTransport(WebSocketSettings value) : settings(std::move(value)) {}
	~WebSocketTransport() override
	{
		Stop();
		close(sockets);
	}

	bool Listen(int port, int maxLinks) override
	{
		Stop();
		linkLimit = static_cast<std::size_t>(std::max(maxLinks, 1));
		try
		{
			// Loaded before the port is opened, so a bad certificate leaves nothing listening.
			if (settings.isSecure)
				tlsContext = LoadCertificate();
			acceptor.emplace(context, Tcp::endpoint(Tcp::v4(), static_cast<std::uint16_t>(port)));
			Watch(acceptor->native_handle());
			Accept();
			return true;
		}
		catch (const std::exception &error)
		{
			LogError("[WebSocketTransport] Cannot listen on port {} ({}): not listening", port, error.what());
			acceptor.reset();
			return false;
		}
	}

	// The outcome arrives through Poll as a Connected or Disconnected event, also when the setup
	// throws.
	void Connect(const std::string &address, int port) override
	{
		Stop();
		try
		{
			if (settings.isSecure)
			{
				tlsContext.emplace(asio::ssl::context::tls_client);
				tlsContext->set_default_verify_paths();
				// Adds to the system's certificates rather than replacing them.
				if (!settings.trustedFile.empty())
					tlsContext->load_verify_file(settings.trustedFile);
				tlsContext->set_verify_mode(asio::ssl::verify_peer);
			}
			connecting = MakeSession(Socket(context));
			// The loopback address is still the one connected to, but the certificate is checked
			// against settings.localName.
			connecting->Connect(address, port, address == "127.0.0.1" ? settings.localName : address);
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

	// The channel is ignored: a WebSocket delivers everything reliably and in order.
	void Send(LinkId link, Channel, std::span<const std::uint8_t> packet) override
	{
		if (link < links.size() && links[link])
			links[link]->Send(packet);
	}

	void Flush() override { RunHandlers(); }

	bool Poll(Event &event) override
	{
		// Runs the I/O once per polling loop of the caller.
		if (events.empty() && !std::exchange(hasRunHandlers, true))
			RunHandlers();
		// Also ends the caller's loop. If the first Poll finds nothing and its I/O yields three
		// events, three calls return true, the fourth returns false without more I/O, and the
		// fifth runs it again.
		if (events.empty())
			return hasRunHandlers = false;
		current = std::move(events.front());
		events.pop_front();
		event = current.event;
		event.data = current.bytes;
		return true;
	}

	IdleWait GetIdleWait() const override
	{
		// The epoll set reports only incoming data, so it wouldn't wake the caller for a socket
		// that becomes writable, a connection still being set up or handlers left over. An empty
		// wait is returned for these.
		const bool isBusy =
			connecting || hasMoreHandlers ||
			std::ranges::any_of(links, [](const auto &session) { return session && session->IsSending(); });
		return isBusy ? IdleWait{} : IdleWait{sockets, timerInterval};
	}

	void Disconnect(LinkId link) override
	{
		if (link >= links.size() || !links[link])
			return;
		// The id can be reused at once, so events of the old connection must not be taken for
		// those of a new one.
		std::erase_if(events, [&](const QueuedEvent &queued) { return queued.event.link == link; });
		const auto session = std::exchange(links[link], nullptr);
		// The session may live on to drain its queue, but it can no longer reach the transport.
		session->listener = nullptr;
		session->Close();
	}

	void Stop() override
	{
		// Reset first, so that an accept that has already succeeded finds no acceptor when its
		// handler runs below, and is dropped.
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
		RunHandlers(); // sends the remaining messages and the close frames
	}

private:
	struct QueuedEvent
	{
		Event event;
		Bytes bytes;
	};

	void RunHandlers()
	{
		// An io_context that ran out of work is stopped, and poll_one would then do nothing.
		context.restart();
		if (acceptor && settings.isSecure && std::chrono::steady_clock::now() >= nextCertificateReload)
			ReloadCertificate();
		if (acceptor && !isAccepting)
			Accept();
		int count = 0;
		while (count < maxHandlersPerPoll && context.poll_one() > 0)
			++count;
		// May be true with nothing left, when exactly 4096 handlers were ready. That costs one
		// more poll without waiting.
		hasMoreHandlers = count == maxHandlersPerPoll;
	}

	asio::ssl::context LoadCertificate() const
	{
		asio::ssl::context loaded(asio::ssl::context::tls_server);
		loaded.use_certificate_chain_file(settings.certificateFile);
		loaded.use_private_key_file(settings.keyFile, asio::ssl::context::pem);
		// Setting them compares keys of the same type only.
		if (!SSL_CTX_check_private_key(loaded.native_handle()))
			throw std::runtime_error("use_private_key_file: key values mismatch");
		return loaded;
	}

	void ReloadCertificate()
	{
		// Set before the attempt, so a failing load is retried after the interval and not on every
		// run.
		nextCertificateReload = std::chrono::steady_clock::now() + settings.certificateReloadInterval;
		const bool hadProblem = hasCertificateExpired || !certificateProblem.empty();
		std::string problem;
		try
		{
			// If loading throws, the old context stays. Existing connections keep theirs in any
			// case, as OpenSSL counts the references.
			tlsContext = LoadCertificate();
		}
		catch (const std::exception &error)
		{
			problem = error.what();
		}
		if (!problem.empty() && problem != certificateProblem)
			LogError("[WebSocketTransport] {} can't be renewed ({}): port {} keeps the old certificate",
					 settings.certificateFile, problem, Port());
		certificateProblem = problem;

		const X509 *certificate = SSL_CTX_get0_certificate(tlsContext->native_handle());
		// Negative means the end date has passed. Zero means that the date can't be read, which
		// doesn't count as expired.
		const bool isExpired = X509_cmp_current_time(X509_get0_notAfter(certificate)) < 0;
		if (isExpired && !hasCertificateExpired)
			LogError("[WebSocketTransport] The certificate {} has expired: nobody can connect to port {}",
					 settings.certificateFile, Port());
		hasCertificateExpired = isExpired;
		if (hadProblem && !isExpired && problem.empty())
			LogInfo("[WebSocketTransport] Port {} now uses {}", Port(), settings.certificateFile);
	}

	// Until the socket is closed.
	void Watch(int socket)
	{
		// The data stays empty because only the readability of the whole set matters, not which
		// socket caused it.
		epoll_event event{.events = EPOLLIN, .data = {}};
		epoll_ctl(sockets, EPOLL_CTL_ADD, socket, &event);
	}

	std::shared_ptr<Session> MakeSession(Socket socket)
	{
		auto session = std::make_shared<Session>(std::move(socket), tlsContext ? &*tlsContext : nullptr);
		session->listener = this;
		return session;
	}

	void Accept()
	{
		isAccepting = true;
		acceptor->async_accept(
			[this](Error error, Socket socket)
			{
				// Resetting the acceptor aborts the pending accept, but one that had already
				// completed arrives without an error.
				if (error == asio::error::operation_aborted || !acceptor)
					return; // stopped
				if (error)
				{
					// Too many open files, for example. The next Poll or Flush retries.
					isAccepting = false;
					// A retry that fails in the same way adds no event, or each Poll would report
					// it again.
					if (std::exchange(acceptError, error) == error)
						return;
					Event event{.kind = Event::Kind::Error};
					event.error =
						"port " + std::to_string(Port()) + " socketErrorCode " + std::to_string(error.value());
					events.push_back({event, {}});
					return;
				}
				acceptError = {};
				Watch(socket.native_handle());
				// Nothing here keeps the session: its own pending operations do, until OnOpened
				// puts it in a slot.
				MakeSession(std::move(socket))->Accept();
				Accept();
			});
	}

	void OnOpened(Session &session) override
	{
		// Reuses the lowest free slot: with links {A, none, C} the newcomer becomes link 1. With
		// {A, B} and a limit of 2 it is closed without an event.
		auto slot = std::find(links.begin(), links.end(), nullptr);
		if (slot == links.end())
		{
			if (acceptor && links.size() >= linkLimit)
			{
				session.listener = nullptr;
				return session.Close();
			}
			slot = links.insert(links.end(), nullptr);
		}
		// Accepted sockets are watched from the start. An outgoing one is added only now, since
		// connecting to several addresses may reopen it under another descriptor.
		if (connecting)
			Watch(session.NativeSocket());
		*slot = session.shared_from_this();
		session.link = static_cast<LinkId>(slot - links.begin());
		connecting = nullptr;
		events.push_back(
			{{.kind = Event::Kind::Connected, .link = session.link, .address = session.RemoteAddress()}, {}});
	}

	void OnReceived(Session &session, Bytes message) override
	{
		events.push_back({{.kind = Event::Kind::Data, .link = session.link}, std::move(message)});
	}

	void OnClosed(Session &session, DisconnectReason reason) override
	{
		// The pointer is compared because a session that never opened has link 0 too, and must not
		// free the slot of the real link 0.
		const bool wasOpen = session.link < links.size() && links[session.link].get() == &session;
		if (!wasOpen && acceptor)
			return; // an incoming connection that never completed its handshake
		if (wasOpen)
			links[session.link] = nullptr;
		connecting = nullptr;
		events.push_back({{.kind = Event::Kind::Disconnected, .link = session.link, .reason = reason}, {}});
	}

	WebSocketSettings settings;
	const int sockets = epoll_create1(EPOLL_CLOEXEC); // readable while any of them is
	std::optional<asio::ssl::context> tlsContext;
	// Starts at the clock's epoch, so the first run of the handlers reloads the certificate and
	// notices if it has expired.
	std::chrono::steady_clock::time_point nextCertificateReload;
	std::string certificateProblem; // the last ones, to log them only once
	bool hasCertificateExpired = false;
	// Declared before the acceptor and the sessions, so it is destroyed after them. The 1 tells
	// Asio that a single thread runs it.
	asio::io_context context{1};
	std::optional<asio::basic_socket_acceptor<Tcp, Executor>> acceptor;
	std::shared_ptr<Session> connecting;
	std::vector<std::shared_ptr<Session>> links;
	std::deque<QueuedEvent> events;
	QueuedEvent current;
	std::size_t linkLimit = 0;
	bool hasRunHandlers = false;
	bool hasMoreHandlers = false; // ready ones, left for the next Poll
	bool isAccepting = false;
	Error acceptError; // the last one, to report it only once
};

}

std::unique_ptr<Transport> MakeWebSocketTransport(const WebSocketSettings &settings)
{
	return std::make_unique<WebSocketTransport>(settings);
}

}
