#include <atomic>
#include <set>
#include <thread>

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/net/replication/NetworkObjects.h"
#include "engine/net/transport/ClientEndpoint.h"
#include "engine/net/transport/ThreadedTransport.h"
#include "tests/engine/net/replication/Hive.h"

// Clients that flood, idle or do not read.
namespace Talvaro
{
namespace
{

constexpr std::uint8_t takeFunction = 0, humFunction = 3; // Hive's: for the server, and relayed to everyone

void SendPaddedCall(TestWorld::Peer &from, ObjectId id, std::uint8_t function, std::size_t padding)
{
	NetWriter call;
	call.Value(id);
	call.Value(function);
	call.Value(std::int32_t{1});
	call.Append(std::vector<std::uint8_t>(padding));
	from.Manager().SendToServer(ToMessageId(ReplicationMessage::Call), call);
}

TEST(Abuse, OnlyClientsOverTheRateLimitsAreDisconnected)
{
	const struct
	{
		const char *what;
		std::uint8_t function;
		int callsPerTick, ticks; // ten ticks per second
		std::size_t padding;
		bool stays;
	} cases[] = {
		{"a busy player", takeFunction, 40, 60, 0, true},    {"the backlog of a stall", takeFunction, 1000, 1, 0, true},
		{"too many calls", takeFunction, 150, 60, 0, false}, {"too many relayed calls", humFunction, 20, 60, 0, false},
		{"some padding", humFunction, 1, 20, 20'000, true},  {"too many bytes", humFunction, 1, 20, 200'000, false},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		TestWorld world(HiveWorld());
		auto &sender = world.Join(), &watcher = world.Join();
		const ObjectId id = world.Host().Spawn("Hive", sender).Id();
		world.Run(0.2f);
		for (int tick = 0; tick < c.ticks; ++tick)
		{
			for (int i = 0; i < c.callsPerTick; ++i)
				SendPaddedCall(sender, id, c.function, c.padding);
			world.Run(0.1f, 0.05f);
		}
		world.Run(0.2f);
		ASSERT_EQ(sender.Manager().IsClientConnected(), c.stays);
		ASSERT_TRUE(watcher.Manager().IsClientConnected());
		EXPECT_LT(watcher.Manager().Client()->ReceivedBytes(), 5000u) << "padding is not relayed";
		if (c.stays && c.function == takeFunction)
			EXPECT_EQ(world.Host().Get<Hive>(id)->taken, c.callsPerTick * c.ticks);
	}
}

TEST(Abuse, AStallOfTheServerIsNotHeldAgainstAClient)
{
	TestWorld world(HiveWorld());
	auto &guest = world.Join();
	Hive &hive = *world.Host().Spawn("Hive", guest).Get<Hive>();
	world.Run(0.2f);
	for (int second = 0; second < 8; ++second)
	{
		for (int i = 0; i < 400; ++i)
			SendPaddedCall(guest, hive.GetObjectId(), takeFunction, 0);
		guest.Test().Frame(1.0);
	}
	world.Host().Test().Frame(8.0);
	world.Run(0.5f);
	ASSERT_TRUE(guest.Manager().IsClientConnected());
	EXPECT_EQ(hive.taken, 3200);
}

TEST(Abuse, IdlersLoseTheirPlaces)
{
	TestPeer peer(HiveWorld().files);
	const auto network = std::make_shared<LocalNetwork>();
	auto &manager = SceneObject::Make(*peer, "Manager").Add<NetworkGameManager>();
	manager.transportFactory = [&] { return network->MakeTransport(); };
	manager.maxConnections = 1;
	ASSERT_TRUE(manager.StartServer());

	// Links that never say hello do not keep a newcomer out.
	std::vector<std::unique_ptr<Transport>> mutes;
	for (int i = 0; i < 200; ++i)
	{
		mutes.emplace_back(network->MakeTransport())->Connect("", manager.Port());
		peer.Frame(0.001);
	}
	ClientEndpoint idler(*peer, network->MakeTransport());
	idler.Connect("", manager.Port());
	const auto run = [&](int seconds)
	{
		for (int i = 0; i < seconds; ++i)
		{
			idler.Update();
			peer.Frame(1.0);
		}
	};
	run(50);
	EXPECT_TRUE(idler.IsConnected()) << "a slow scene load";
	for (const auto &mute : mutes)
	{
		Transport::Event event;
		while (mute->Poll(event) && event.kind != Transport::Event::Kind::Disconnected)
			;
		ASSERT_EQ(event.kind, Transport::Event::Kind::Disconnected);
	}
	run(15);
	EXPECT_FALSE(idler.IsConnected()) << "it never became ready";
	EXPECT_TRUE(manager.Players().empty());
}

TEST(Abuse, AnonymousClientsKeepNobodyOut)
{
	class Server final : public Endpoint
	{
	public:
		using Endpoint::Endpoint;
		std::set<ConnectionId> members, arriving;

	private:
		void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &) override { members.erase(connection); }
		ClientStanding StandingOf(ConnectionId connection) const override
		{
			return members.contains(connection)    ? ClientStanding::Member
				   : arriving.contains(connection) ? ClientStanding::Arriving
												   : ClientStanding::Anonymous;
		}
	};
	const struct
	{
		int addresses;
		bool pretendToArrive;
	} cases[] = {{1, false}, {10, false}, {1, true}, {10, true}};
	for (const auto &[addresses, pretendToArrive] : cases)
	{
		SCOPED_TRACE(fmt::format("{} addresses{}", addresses, pretendToArrive ? ", pretending to arrive" : ""));
		TestPeer peer(HiveWorld().files);
		const auto network = std::make_shared<LocalNetwork>();
		Server server(*peer, network->MakeTransport());
		ASSERT_TRUE(server.Listen(0, 2));
		const auto connect = [&](const std::string &address)
		{
			auto client = std::make_unique<ClientEndpoint>(*peer, network->MakeTransport(address));
			client->Connect("", server.Port());
			for (int i = 0; i < 3; ++i)
				client->Update(), client->Flush(), server.Update(), server.Flush();
			return client;
		};
		const auto member = connect("10.0.0.1");
		server.members.insert(member->Id());
		std::unique_ptr<ClientEndpoint> newcomer;
		std::vector<std::unique_ptr<ClientEndpoint>> strangers;
		for (int i = 0; i < 1100; ++i)
		{
			strangers.push_back(connect(fmt::format("10.0.1.{}", i % addresses)));
			if (pretendToArrive)
				server.arriving.insert(strangers.back()->Id());
			if (i == 1050)
				newcomer = connect("10.0.0.2");
		}
		member->Update(), newcomer->Update();
		EXPECT_TRUE(member->IsConnected());
		EXPECT_TRUE(newcomer->IsConnected()) << "takes long to show who it is";
		EXPECT_TRUE(strangers.back()->IsConnected());
		EXPECT_LT(server.ConnectionCount(), 1050);

		server.members.insert(newcomer->Id());
		EXPECT_FALSE(connect("10.0.0.3")->IsConnected()) << "full";
	}
}

TEST(Abuse, AClientThatDoesNotAcknowledgeIsDropped)
{
	const auto server = MakeUdpTransport(60.0), client = MakeUdpTransport(60.0);
	ASSERT_TRUE(server->Listen(0, 1));
	client->Connect("127.0.0.1", server->Port());
	Transport::Event event;
	for (int i = 0; i < 1'000'000 && !server->Poll(event); ++i)
		for (Transport::Event ignored; client->Poll(ignored);)
			;
	ASSERT_EQ(event.kind, Transport::Event::Kind::Connected);

	const std::vector<std::uint8_t> packet(256 * 1024);
	int sent = 0;
	for (; sent < 100 && !server->Poll(event); ++sent)
		server->Send(event.link, Channel::Reliable, packet);
	EXPECT_EQ(event.kind, Transport::Event::Kind::Disconnected);
	EXPECT_NEAR(sent, 17, 1) << "at 4 MB";
}

// Sends a request for a new link, as a client does, and never answers.
void RequestLink(std::uint32_t fromAddress, int port, std::uint32_t connectId)
{
	NetWriter request;
	const auto big = [&](auto value)
	{
		for (int shift = static_cast<int>(sizeof value) * 8 - 8; shift >= 0; shift -= 8)
			request.Value(static_cast<std::uint8_t>(value >> shift));
	};
	big(std::uint16_t{0x8FFF}), big(std::uint16_t{0});              // no link yet, time
	big(std::uint32_t{0x82FF0001}), big(std::uint32_t{0x0000FFFF}); // connect, its sequence number, session
	for (const std::uint32_t value : {1400u, 32768u, 3u, 0u, 0u, 5000u, 2u, 2u, connectId, 0u})
		big(value);

	const int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
	sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(fromAddress)}, .sin_zero = {}};
	ASSERT_EQ(bind(socket, reinterpret_cast<sockaddr *>(&address), sizeof address), 0);
	address.sin_port = htons(static_cast<std::uint16_t>(port));
	address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
	sendto(socket, request.Bytes().data(), request.Size(), 0, reinterpret_cast<sockaddr *>(&address), sizeof address);
	close(socket);
}

TEST(Abuse, HalfOpenLinksKeepNobodyOut)
{
	constexpr std::uint32_t loopback = 0x7F000000;
	const auto server = MakeUdpTransport(60.0);
	ASSERT_TRUE(server->Listen(0, 32));
	for (const std::uint32_t addresses : {1u, 100u})
	{
		const auto client = MakeUdpTransport(60.0);
		Transport::Event event;
		bool isOpen = false;
		for (std::uint32_t i = 0; i < 2000 && !isOpen; ++i)
		{
			RequestLink(loopback + 2 + i % addresses, server->Port(), i + 1);
			if (i == 100)
				client->Connect("127.0.0.1", server->Port());
			while (server->Poll(event))
				isOpen = isOpen || event.kind == Transport::Event::Kind::Connected;
			while (client->Poll(event))
				;
			std::this_thread::sleep_for(std::chrono::milliseconds(1));
		}
		EXPECT_TRUE(isOpen) << addresses;
	}
}

// Yields the events of a script, then floods from link 0 if asked to.
class ScriptedTransport final : public Transport
{
public:
	bool Listen(int, int) override { return true; }
	void Connect(const std::string &, int) override {}
	int Port() const override { return 1; }
	void Send(LinkId, Channel, std::span<const std::uint8_t>) override {}
	void Flush() override { ++flushes; }
	void Disconnect(LinkId) override {}
	void Drop(LinkId) override { ++drops; }
	void Stop() override {}
	bool Poll(Event &event) override
	{
		const std::size_t index = polls++;
		event = index < script.size() ? script[index] : Event{.data = flood};
		return index < script.size() || !flood.empty();
	}

	std::vector<Event> script;
	std::vector<std::uint8_t> flood;
	std::atomic<std::size_t> polls = 0, flushes = 0, drops = 0;
};

template <class F> bool WaitFor(F condition)
{
	for (int i = 0; i < 60'000 && !condition(); ++i)
		std::this_thread::sleep_for(std::chrono::milliseconds(1));
	return condition();
}

// Returns once the thread has made a whole round.
void RunRound(Transport &threaded, ScriptedTransport &inner)
{
	for (int i = 0; i < 2; ++i)
	{
		const std::size_t flushes = inner.flushes;
		threaded.Send(0, Channel::Reliable, {});
		threaded.Flush();
		ASSERT_TRUE(WaitFor([&] { return inner.flushes > flushes; }));
	}
}

TEST(Abuse, TheTransportThreadDropsTheFlooderAndNotItsSuccessor)
{
	using Kind = Transport::Event::Kind;
	for (const bool hasSuccessor : {false, true}) // on the same link, before the main thread has seen the flood
	{
		SCOPED_TRACE(hasSuccessor);
		auto owned = std::make_unique<ScriptedTransport>();
		ScriptedTransport &inner = *owned;
		inner.script = {{.kind = Kind::Connected}, {.kind = Kind::Disconnected}};
		if (hasSuccessor)
			inner.script.push_back({.kind = Kind::Connected});
		const auto threaded = MakeThreadedTransport(std::move(owned), 600.0);
		threaded->Listen(0, 1);
		Transport::Event event;
		for (int i = 0; i < 60'000 && !threaded->Poll(event); ++i)
			std::this_thread::sleep_for(std::chrono::milliseconds(1));
		threaded->Drop(0);
		threaded->Flush();
		std::vector<Kind> later;
		EXPECT_TRUE(WaitFor(
			[&]
			{
				while (threaded->Poll(event))
					later.push_back(event.kind);
				return later == std::vector<Kind>(hasSuccessor, Kind::Connected);
			}));
		threaded->Stop();
		EXPECT_EQ(inner.drops, hasSuccessor ? 0u : 1u);
	}
}

TEST(Abuse, TheTransportThreadStopsReadingWhileTheMainThreadStalls)
{
	const struct
	{
		const char *what;
		std::size_t packetSize;
		double maxStall;
		std::size_t maxPolls;
	} cases[] = {
		{"many packets", 1, 600.0, 2'000'000},
		{"large packets", 1024 * 1024, 600.0, 40},
		{"a hung server falls silent", 0, 0.05, 1000},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		auto owned = std::make_unique<ScriptedTransport>();
		ScriptedTransport &inner = *owned;
		inner.script = {{.kind = Transport::Event::Kind::Connected}};
		inner.flood.resize(c.packetSize);
		const auto threaded = MakeThreadedTransport(std::move(owned), c.maxStall);
		threaded->Listen(0, 1);
		Transport::Event event;
		for (int i = 0; i < 60'000 && !threaded->Poll(event); ++i)
			std::this_thread::sleep_for(std::chrono::milliseconds(1));

		const std::size_t before = inner.polls;
		std::size_t polls = 0;
		for (int i = 0; i < 500 && polls != inner.polls; ++i)
		{
			polls = inner.polls;
			RunRound(*threaded, inner);
			std::this_thread::sleep_for(std::chrono::milliseconds(1));
		}
		EXPECT_EQ(inner.polls, polls);
		EXPECT_LT(polls - before, c.maxPolls);
		for (int round = 0; round < 2; ++round)
			while (threaded->Poll(event))
				;
		EXPECT_TRUE(WaitFor([&] { return inner.polls > polls; })) << "it reads again";
	}
}
}
}
