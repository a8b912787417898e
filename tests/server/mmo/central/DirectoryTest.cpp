/*
 * Checks that the servers of a cluster find each other again after one of them dies, and that an
 * outsider can neither join them nor upset them. Each test builds its own TestCluster, moves it
 * forward with Run and RunUntil, and then reads the state of the central, chat and map servers
 * directly. Where a test changes a server from outside, it does so inside that server's Do.
 */
#include <random>

#include <gmock/gmock.h>

#include "server/mmo/protocol/Ports.h"
#include "tests/support/TestCluster.h"

namespace Talvaro::MMO
{

// With the timeouts of UDP, so a map's successor finds its place still taken.
TEST(ClusterDirectory, ForgetsAKilledServerAndTakesItsSuccessor)
{
	TestCluster cluster({.silenceTimeout = 9.0, .clusterKey = "honey"});
	auto &ada = cluster.Join("Ada");
	// The servers are looked up anew on each call, because the test replaces them and an old
	// pointer would dangle. IsReady has to come first: it guards the dereferences behind it.
	const auto isBack = [&]
	{
		const auto *central = cluster.CentralServer(), *chat = cluster.ChatServer();
		return cluster.IsReady() && central->Central().MapContainsUser(ada.userId) &&
			   chat->Chat().TryGetMapUser(ada.characterId);
	};
	ASSERT_TRUE(cluster.RunUntil(isBack));

	cluster.Kill(*cluster.MapServer("Island"));
	// The test starts no map itself, yet a successor must be running after these 15 seconds,
	// though not registered. The wait below grants it up to 15 more. The central and chat servers,
	// in contrast, are started by hand.
	cluster.Run(15.0f, 0.1f);
	ASSERT_TRUE(cluster.MapServer("Island"));
	EXPECT_FALSE(cluster.MapServer("Island")->Map().CentralLink().IsRegisteredToCentralServer());
	EXPECT_TRUE(cluster.RunUntil(isBack, 15.0f, 0.1f));

	cluster.Kill(*cluster.CentralServer());
	cluster.StartCentral();
	EXPECT_TRUE(cluster.RunUntil(isBack, 30.0f, 0.1f));

	cluster.Kill(*cluster.ChatServer());
	cluster.StartChat();
	EXPECT_TRUE(cluster.RunUntil(isBack, 30.0f, 0.1f));

	EXPECT_TRUE(ada.Player());
	EXPECT_EQ(cluster.Servers().size(), 5u);
}

TEST(ClusterDirectory, TheChatLinkComesBackWithoutTheCentralServer)
{
	TestCluster cluster({.maps = {"Field"}});
	const auto &ada = cluster.Join("Ada");
	// The central server stays down to the end, so the new chat server can learn of Ada only from
	// the map server.
	cluster.Kill(*cluster.CentralServer());
	cluster.Kill(*cluster.ChatServer());
	cluster.Run(7.0f, 0.1f);
	const ChatNetworkManager &chat = cluster.StartChat().Chat();
	EXPECT_TRUE(cluster.RunUntil([&] { return chat.TryGetMapUser(ada.characterId); }, 6.0f, 0.1f));

	TestCluster::Server &field = *cluster.MapServer("Field");
	field.Do([&] { field.Map().StopServer(); });
	cluster.Run(6.0f, 0.1f);
	EXPECT_EQ(chat.MapServerCount(), 0);
}

// Behind a router, a machine may not reach itself at the address that it has for others.
TEST(ClusterDirectory, AMapServerFindsTheChatServerOfItsOwnMachineThere)
{
	TestCluster cluster({.maps = {"Field"}});
	const struct
	{
		const char *what;
		std::string loopbackId, address;
	} cases[] = {
		{"same machine", LoopbackId(), "127.0.0.1"},
		{"another one behind the same router", "b2", "203.0.113.7"},
		{"unknown", "", "203.0.113.7"},
	};
	TestCluster::Server &central = *cluster.CentralServer();
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		central.Do(
			[&]
			{
				// The central server sends this answer to its first map peer, so Field must be
				// registered by now. Only the row with the map's own LoopbackId may turn the
				// announced address into the loopback one.
				Answer(*central.Central().Server(), central.Central().mapServerPeers.begin()->first,
					   MMOMessageTypes::ResponseAppServerAddress, 0,
					   ResponseAppServerAddressMessage{
						   .peerInfo = {0, CentralServerPeerType::Chat, "203.0.113.7", 6003, c.loopbackId}});
			});
		cluster.Run(0.2f);
		EXPECT_EQ(cluster.MapServer("Field")->Map().ChatLink().networkAddress, c.address);
	}
}

TEST(ClusterDirectory, AStrangerGetsNoMapAndStartsNone)
{
	TestCluster cluster({.maps = {"Field"}, .clusterKey = "honey"});
	auto &stranger = cluster.AddClient();
	CentralNetworkManager &link = stranger.Central();
	ASSERT_TRUE(cluster.ConnectToCentral(stranger));

	for (const auto type : {CentralServerPeerType::MapServer, CentralServerPeerType::Chat})
	{
		const auto [code, response] = cluster.Await<ResponseAppServerRegisterMessage>(
			stranger,
			[&](auto done) {
				link.RequestAppServerRegister({0, type, "evil", 1, "Island"}, done);
			});
		EXPECT_EQ(response.error, ResponseAppServerRegisterMessage::Error::InvalidHash);
	}
	// Comes before the request, so that the client can take in the answer.
	link.Client()->HandleResponses(MMOMessageTypes::ResponseSpawnMap);
	const auto [code, response] = cluster.Await<ResponseSpawnMapMessage>(
		stranger,
		[&](auto done)
		{
			link.Client()->Request<ResponseSpawnMapMessage>(MMOMessageTypes::RequestSpawnMap,
															RequestSpawnMapMessage{"Cave", "a1"}, done);
		});
	EXPECT_EQ(response.error, ResponseSpawnMapMessage::Error::Unauthorized);

	// Every message, with bytes that are mostly zero, so that the counts in them often fit.
	std::mt19937 random(1);
	for (const int port : {TestCluster::centralPort, TestCluster::chatPort})
		for (int round = 0; round < 60; ++round)
		{
			// Round 0 connects because the port has changed; later rounds reconnect only if the
			// server has dropped the link.
			if (!link.IsClientConnected() || round == 0)
				stranger.Do([&] { link.StartClient("", port); });
			ASSERT_TRUE(cluster.RunUntil([&] { return link.IsClientConnected(); }));
			// The test precedes the decrement, so the body sees UpdateGuild down to 0 and the
			// unsigned id never wraps inside it.
			for (std::uint16_t id = MMOMessageTypes::UpdateGuild + 1; id-- > 0;)
			{
				std::vector<std::uint8_t> bytes(random() % 48);
				// One byte in eight is drawn from 0 to 4, so about one in ten ends up other than
				// zero.
				std::ranges::generate(bytes, [&] { return random() % 8 == 0 ? random() % 5 : 0; });
				if (id != MMOMessageTypes::RequestUserLogin &&
					id != MMOMessageTypes::RequestUserRegister) // slow by design
					link.Client()->SendBytes(id, bytes);
			}
			cluster.Run(0.2f, 0.1f);
		}

	// The flood must leave no trace: no user, no additional server or chat peer, and no map made
	// known to Field.
	EXPECT_TRUE(cluster.IsReady());
	EXPECT_EQ(cluster.ChatServer()->Chat().MapUserCount(), 0);
	EXPECT_EQ(cluster.Servers().size(), 4u);
	EXPECT_EQ(cluster.CentralServer()->Central().chatServerPeers.size(), 1u);
	EXPECT_THAT(cluster.MapServer("Field")->Map().mapServerConnectionIdsBySceneName, testing::IsEmpty());
}

}
