#include <gtest/gtest.h>

#include "engine/net/replication/NetworkObjects.h"
#include "engine/net/transport/ClientEndpoint.h"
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

}
}
