/*
 * Drives server and client endpoints through connecting, messaging, requests, refusals and
 * disconnects, over transports that range from in-process ones to secure web sockets.
 * TransportCases holds the transport factories and the certificate files, and Pair builds both
 * ends from one factory and updates them in turn until a condition holds. The endpoints record
 * their callbacks, and the tests compare these records after polling. Two clocks are in play: the
 * peer's frame time, which the tests advance by hand, and real time, which sockets, threads and
 * TLS need to make progress.
 */
#include "engine/net/transport/Endpoint.h"

#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include <gmock/gmock.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>
#include <unistd.h>

#include "engine/core/text/Log.h"
#include "engine/net/transport/ClientEndpoint.h"
#include "engine/net/transport/LocalTransport.h"
#include "engine/net/transport/ThreadedTransport.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{
namespace
{

using testing::ElementsAre;
using testing::HasSubstr;

class Server final : public Endpoint
{
public:
	using Endpoint::Endpoint;
	std::vector<ConnectionId> connected;
	std::vector<std::pair<ConnectionId, DisconnectReason>> disconnected;

private:
	void OnPeerConnected(ConnectionId connection) override { connected.push_back(connection); }
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override
	{
		disconnected.emplace_back(connection, info.reason);
	}
};

// Keeps the latest disconnect, and nothing clears it on a later Connect. A loop that waits for it
// to be set, such as AwaitOutcome, therefore ends at once if the client has already lost a
// connection.
class Client final : public ClientEndpoint
{
public:
	using ClientEndpoint::ClientEndpoint;
	std::optional<DisconnectInfo> disconnect;

private:
	void OnDisconnected(const DisconnectInfo &info) override { disconnect = info; }
};

// Writes a self-signed certificate for "localhost".
void WriteCertificate(const std::string &certificateFile, const std::string &keyFile, int secondsLeft = 3600)
{
	EVP_PKEY *key = EVP_RSA_gen(2048);
	X509 *certificate = X509_new();
	ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1);
	// Offsets are in seconds from now: the certificate became valid an hour ago, and a secondsLeft
	// of -1 makes one that has already expired.
	X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
	X509_gmtime_adj(X509_getm_notAfter(certificate), secondsLeft);
	X509_set_pubkey(certificate, key);
	X509_NAME *name = X509_get_subject_name(certificate);
	X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char *>("localhost"), -1, -1,
							   0);
	X509_set_issuer_name(certificate, name);
	X509_EXTENSION *names = X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "DNS:localhost");
	X509_add_ext(certificate, names, -1);
	// The signature covers the fields set above, so it has to come after the last change to them.
	X509_sign(certificate, key, EVP_sha256());
	BIO *file = BIO_new_file(certificateFile.c_str(), "w");
	PEM_write_bio_X509(file, certificate);
	BIO_free(file);
	file = BIO_new_file(keyFile.c_str(), "w");
	PEM_write_bio_PrivateKey(file, key, nullptr, nullptr, 0, nullptr, nullptr);
	BIO_free(file);
	X509_EXTENSION_free(names);
	X509_free(certificate);
	EVP_PKEY_free(key);
}

// Gives up after 3000 rounds of at least a millisecond without telling so; callers have to check
// the client's state themselves.
void AwaitOutcome(Server &server, Client &client)
{
	for (int i = 0; i < 3000 && !client.disconnect && !client.IsConnected(); ++i)
	{
		server.Update();
		server.Flush();
		client.Update();
		client.Flush();
		std::this_thread::sleep_for(std::chrono::milliseconds(1));
	}
}

struct TransportCase
{
	const char *what;
	TransportFactory make;
	// True if updates alone move the messages, so that RunUntil needn't wait in real time for
	// sockets or threads.
	bool isLocal = false;
};

// One case per transport.
class TransportCases
{
public:
	TransportCases()
	{
		folder = std::filesystem::temp_directory_path() / ("talvaro-net-" + std::to_string(getpid()));
		std::filesystem::create_directories(folder);
		const std::string certificate = folder / "certificate.pem", key = folder / "key.pem";
		WriteCertificate(certificate, key);
		// Both ends of a Pair are made from the same settings, so the certificate is named twice:
		// as the one the server shows and, being self-signed, as the authority the client trusts.
		const WebSocketSettings secure{true, certificate, key, certificate};
		// The in-process factory holds a share of the network, so its transports meet on the same
		// one. The udp timeout of 3 seconds is shorter than RunUntil's 5000 rounds of a
		// millisecond or more, which lets a failed connection show up within them. The secure web
		// socket has to stay last, because another test picks it with all.back().
		all = {
			{"in process", [network = network] { return network->MakeTransport(); }, true},
			{"udp", [] { return MakeUdpTransport(3.0); }},
			{"udp on a thread", [] { return MakeThreadedTransport(MakeUdpTransport(3.0)); }},
			{"web socket", [] { return MakeWebSocketTransport(); }},
			{"web socket on a thread", [] { return MakeThreadedTransport(MakeWebSocketTransport()); }},
			{"secure web socket", [secure] { return MakeWebSocketTransport(secure); }},
		};
	}
	~TransportCases() { std::filesystem::remove_all(folder); }

	std::vector<TransportCase> all;
	std::shared_ptr<LocalNetwork> network = std::make_shared<LocalNetwork>();
	std::filesystem::path folder;
};

struct Pair
{
	explicit Pair(const TransportCase &transportCase, int limit = 4)
		: server(*peer, transportCase.make()), client(*peer, transportCase.make()), isLocal(transportCase.isLocal)
	{
		EXPECT_TRUE(server.Listen(0, limit));
	}

	// Advances the frame time by a millisecond a round, updates the server, the client and then
	// the optional third endpoint, and checks the condition after each round. It gives up after
	// 5000 rounds: 5 seconds of frame time and, unless the transport is local, at least as much
	// real time.
	template <class F> bool RunUntil(F condition, Client *other = nullptr)
	{
		for (int i = 0; i < 5000; ++i)
		{
			peer.Frame(0.001);
			for (Endpoint *endpoint :
				 {static_cast<Endpoint *>(&server), static_cast<Endpoint *>(&client), static_cast<Endpoint *>(other)})
				if (endpoint)
				{
					endpoint->Update();
					endpoint->Flush();
				}
			if (condition())
				return true;
			if (!isLocal)
				std::this_thread::sleep_for(std::chrono::milliseconds(1));
		}
		return false;
	}

	bool Join()
	{
		client.Connect("localhost", server.Port());
		return RunUntil([&] { return client.IsConnected() && server.ConnectionCount() == 1; });
	}

	TestPeer peer;
	Server server;
	Client client;
	bool isLocal;
};

TEST(Endpoint, CarriesMessagesOverEveryTransport)
{
	TransportCases transportCases;
	for (const TransportCase &transportCase : transportCases.all)
	{
		SCOPED_TRACE(transportCase.what);
		Pair pair(transportCase);
		std::vector<std::string> received;
		pair.server.Handle(7, [&](ConnectionId from, NetReader &message)
						   { pair.server.Send(from, 8, message.Read<std::string>() + "!"); });
		pair.client.Handle(8,
						   [&](ConnectionId, NetReader &message) { received.push_back(message.Read<std::string>()); });
		ASSERT_TRUE(pair.Join());
		EXPECT_EQ(pair.client.Id(), pair.server.connected.at(0));

		// Large messages are fragmented and reassembled, in order.
		const std::string large(300'000, 'x');
		pair.client.Send(7, std::string("first"));
		// No handler takes id 99. The message has to be skipped without disturbing those behind
		// it, so four messages yield three replies.
		pair.client.Send(99, std::string("nobody handles this"));
		pair.client.Send(7, large);
		pair.client.Send(7, std::string("last"));
		EXPECT_TRUE(received.empty()) << "messages arrive at a poll only";
		ASSERT_TRUE(pair.RunUntil([&] { return received.size() == 3; }));
		EXPECT_EQ(received, (std::vector<std::string>{"first!", large + "!", "last!"}));
		pair.client.Send(7, std::string("quick"), Channel::Unreliable);
		pair.client.Send(7, std::string("newest"), Channel::Sequenced);
		EXPECT_TRUE(pair.RunUntil([&] { return received.size() == 5; }));

		// Both sides are notified of a disconnect.
		const std::uint8_t extraData[] = {1, 2};
		pair.server.Disconnect(pair.server.connected.at(0), extraData);
		// Disconnect doesn't call back from inside the call; the server hears of it in a later
		// update, like the client.
		EXPECT_TRUE(pair.server.disconnected.empty());
		ASSERT_TRUE(pair.RunUntil([&] { return pair.client.disconnect && !pair.server.disconnected.empty(); }));
		EXPECT_EQ(pair.client.disconnect->reason, DisconnectReason::DisconnectPeerCalled);
		EXPECT_EQ(pair.client.disconnect->extraData,
				  std::vector<std::uint8_t>(std::begin(extraData), std::end(extraData)));

		// The link is reused, the connection id is not.
		ASSERT_TRUE(pair.Join());
		EXPECT_NE(pair.server.connected.at(0), pair.server.connected.at(1));
		pair.client.Stop();
		ASSERT_TRUE(pair.RunUntil([&] { return pair.server.disconnected.size() == 2; }));
		EXPECT_EQ(pair.server.disconnected[1],
				  std::pair(pair.server.connected[1], DisconnectReason::RemoteConnectionClose));
	}
}

TEST(Endpoint, ReportsDisconnectReasons)
{
	TransportCases transportCases;
	for (const TransportCase &transportCase : transportCases.all)
	{
		SCOPED_TRACE(transportCase.what);
		Pair full(transportCase, 1);
		ASSERT_TRUE(full.Join());
		Client second(*full.peer, transportCase.make());
		second.Connect("localhost", full.server.Port());
		ASSERT_TRUE(full.RunUntil([&] { return second.disconnect.has_value(); }, &second));
		EXPECT_EQ(second.disconnect->reason, DisconnectReason::ConnectionRejected);
		EXPECT_EQ(full.server.ConnectionCount(), 1);

		const int port = full.server.Port();
		full.server.Stop();
		ASSERT_TRUE(full.RunUntil([&] { return full.client.disconnect.has_value(); }));
		EXPECT_EQ(full.client.disconnect->reason, DisconnectReason::RemoteConnectionClose);
		EXPECT_TRUE(full.server.disconnected.empty()) << "Stop raises no local callback";

		Client late(*full.peer, transportCase.make());
		late.Connect("localhost", port);
		ASSERT_TRUE(full.RunUntil([&] { return late.disconnect.has_value(); }, &late));
		EXPECT_EQ(late.disconnect->reason, DisconnectReason::ConnectionFailed);
	}
}

TEST(Endpoint, ChecksCertificates)
{
	TransportCases transportCases;
	const std::string certificate = transportCases.folder / "certificate.pem", key = transportCases.folder / "key.pem";
	TestPeer peer;
	Server server(*peer, MakeWebSocketTransport({true, certificate, key, {}}));
	ASSERT_TRUE(server.Listen(0, 4));
	const struct
	{
		const char *what, *address;
		WebSocketSettings settings;
		bool isAccepted;
	} cases[] = {
		{"unknown authority", "localhost", {.isSecure = true}, false},
		{"another host's name", "127.0.0.1", {.isSecure = true, .trustedFile = certificate}, false},
		{"this machine's name",
		 "127.0.0.1",
		 {.isSecure = true, .trustedFile = certificate, .localName = "localhost"},
		 true},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		Client client(*peer, MakeWebSocketTransport(c.settings));
		client.Connect(c.address, server.Port());
		AwaitOutcome(server, client);
		EXPECT_EQ(client.IsConnected(), c.isAccepted);
		// The bool compares as 0 or 1 connections. This works because the accepted case comes
		// last, so no earlier client is still being counted.
		EXPECT_EQ(server.ConnectionCount(), c.isAccepted);
		if (!c.isAccepted)
			EXPECT_TRUE(client.disconnect && client.disconnect->reason == DisconnectReason::ConnectionFailed);
	}
}

TEST(Endpoint, UsesARenewedCertificateOnceItIsWhole)
{
	const TransportCases files;
	const std::string certificate = files.folder / "certificate.pem", key = files.folder / "key.pem",
					  spare = files.folder / "spare.pem";
	std::vector<std::string> lines;
	const LogListener listener(
		[&](LogLevel, const std::string &line)
		{
			if (line.find(certificate) != line.npos)
				lines.push_back(line);
		});
	TestPeer peer;
	Server server(*peer, MakeWebSocketTransport({.isSecure = true,
												 .certificateFile = certificate,
												 .keyFile = key,
												 .certificateReloadInterval = std::chrono::milliseconds(20)}));
	ASSERT_TRUE(server.Listen(0, 4));
	const auto isShown = [&](const std::string &trusted)
	{
		Client client(*peer, MakeWebSocketTransport({.isSecure = true, .trustedFile = trusted}));
		client.Connect("localhost", server.Port());
		AwaitOutcome(server, client);
		return client.IsConnected();
	};
	// The pause of 30 ms outlasts the reload interval of 20 ms, so the next Update is due to look
	// at the files again.
	const auto reload = [&]
	{
		std::this_thread::sleep_for(std::chrono::milliseconds(30));
		server.Update();
	};

	std::filesystem::copy(certificate, spare);
	// The new certificate is in place but key.pem still holds the old key, so the two don't match.
	// The server has to go on with the old pair, and to log the problem once although it checks
	// repeatedly.
	WriteCertificate(certificate, files.folder / "newKey.pem");
	reload();
	reload();
	EXPECT_TRUE(isShown(spare));
	EXPECT_THAT(lines, ElementsAre(HasSubstr("can't be renewed")));

	std::filesystem::rename(files.folder / "newKey.pem", key);
	reload();
	EXPECT_TRUE(isShown(certificate));
	EXPECT_FALSE(isShown(spare));
	EXPECT_THAT(lines, ElementsAre(HasSubstr("can't be renewed"), HasSubstr("now uses")));

	lines.clear();
	// This pair matches but ended a second ago. Two reloads have to yield one line about the
	// expiry and none that says the certificate is in use.
	WriteCertificate(certificate, key, -1);
	reload();
	reload();
	EXPECT_THAT(lines, ElementsAre(HasSubstr("has expired")));
}

TEST(Endpoint, KeepsATlsConnectionPastTheHandshakeTimeout)
{
	TransportCases transportCases;
	Pair pair(transportCases.all.back());
	ASSERT_TRUE(pair.Join());
	const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(10300);
	// RunUntil may give up after little more than 5 seconds, so the loop repeats it until 10.3
	// seconds of real time have gone by. The test sends no messages meanwhile, yet the connection
	// must still stand.
	while (std::chrono::steady_clock::now() < end)
		pair.RunUntil([&] { return std::chrono::steady_clock::now() >= end; });
	EXPECT_EQ(pair.server.ConnectionCount(), 1);
	EXPECT_TRUE(pair.client.IsConnected());
}

TEST(Endpoint, ConnectsAfterAStallDuringTheHandshake)
{
	const auto server = MakeUdpTransport(), client = MakeUdpTransport();
	ASSERT_TRUE(server->Listen(0, 4));
	client->Connect("127.0.0.1", server->Port());
	Transport::Event event, serverEvent;
	// After this one poll the client stalls: in the loop below, short-circuiting keeps
	// client->Poll from being called until 5.5 seconds have passed, while the server is polled all
	// along. The first event after the stall has to be Connected, not a disconnect.
	ASSERT_FALSE(client->Poll(event));
	const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(5500);
	do
	{
		server->Poll(serverEvent);
		std::this_thread::sleep_for(std::chrono::milliseconds(10));
	} while (std::chrono::steady_clock::now() < end || !client->Poll(event));
	ASSERT_EQ(event.kind, Transport::Event::Kind::Connected);
	while (!client->Poll(event) && !server->Poll(serverEvent))
		std::this_thread::sleep_for(std::chrono::milliseconds(1));
	EXPECT_EQ(serverEvent.kind, Transport::Event::Kind::Connected);
}

TEST(Endpoint, AwaitsTheHelloOfAClientInALongFrame)
{
	const auto network = std::make_shared<LocalNetwork>();
	Pair pair({"in process", [&] { return network->MakeTransport(); }, true});
	pair.client.Connect("", pair.server.Port());
	// The client isn't updated for 25 seconds of frame time, while the server keeps updating. The
	// server must not drop it for its silence, and the connection completes once RunUntil updates
	// both.
	for (int second = 0; second < 25; ++second)
	{
		pair.peer.Frame(1.0);
		pair.server.Update();
	}
	EXPECT_TRUE(pair.RunUntil([&] { return pair.client.IsConnected(); }));
}

TEST(Endpoint, KeepsAThreadedClientThroughALongFrame)
{
	constexpr double timeout = 1.5; // a server waits twice as long
	const auto server = MakeUdpTransport(timeout), client = MakeThreadedTransport(MakeUdpTransport(timeout));
	ASSERT_TRUE(server->Listen(0, 4));
	client->Connect("127.0.0.1", server->Port());
	Transport::Event event;
	const auto serve = [&](std::chrono::milliseconds duration)
	{
		int events = 0;
		for (const auto end = std::chrono::steady_clock::now() + duration; std::chrono::steady_clock::now() < end;)
		{
			events += server->Poll(event);
			std::this_thread::sleep_for(std::chrono::milliseconds(1));
		}
		return events;
	};
	while (!client->Poll(event))
		server->Poll(event);
	// Takes up leftover events, such as the server's own Connected, before the count that matters.
	// The 4 seconds after it exceed the server's limit of 2 * 1.5 = 3 seconds, so a client that
	// fell silent would show up as a disconnect event.
	serve(std::chrono::milliseconds(100));
	EXPECT_EQ(serve(std::chrono::milliseconds(4000)), 0) << "it times out";
}

TEST(Endpoint, CompletesEachRequestOnce)
{
	auto network = std::make_shared<LocalNetwork>();
	Pair pair({"in process", [network] { return network->MakeTransport(); }, true});
	pair.server.Handle(4,
					   [&](ConnectionId from, NetReader &message)
					   {
						   const auto header = message.Read<BaseAckMessage>();
						   const auto name = message.Read<std::string>();
						   if (name.empty())
							   return; // no response
						   const auto code = name == "bad" ? AckResponseCode::Error : AckResponseCode::Success;
						   pair.server.Respond(from, 5, header.ackId, code, "Hello " + name);
						   // The first response has settled this request, so the client has to
						   // ignore the second.
						   pair.server.Respond(from, 5, header.ackId, code, std::string("again"));
					   });
	pair.client.HandleResponses(5);
	ASSERT_TRUE(pair.Join());

	std::vector<std::pair<AckResponseCode, std::string>> responses;
	const auto onResponse = [&](AckResponseCode code, const std::string &text) { responses.emplace_back(code, text); };
	for (const char *name : {"Ann", "bad", ""})
		pair.client.Request<std::string>(4, std::string(name), onResponse);
	EXPECT_EQ(pair.client.PendingRequests(), 3);
	pair.RunUntil([&] { return responses.size() == 2; });
	// The request with the empty name gets no answer. After 29 seconds and the short time spent in
	// RunUntil it's still pending; one more second takes it past 30, and it completes with Timeout
	// and an empty text.
	pair.peer.Frame(29.0);
	pair.client.Update();
	EXPECT_EQ(responses.size(), 2u);
	pair.peer.Frame(1.0);
	pair.client.Update();
	const std::vector<std::pair<AckResponseCode, std::string>> expected{
		{AckResponseCode::Success, "Hello Ann"}, {AckResponseCode::Error, "Hello bad"}, {AckResponseCode::Timeout, ""}};
	EXPECT_EQ(responses, expected);
	EXPECT_EQ(pair.client.PendingRequests(), 0);
}

}
}
