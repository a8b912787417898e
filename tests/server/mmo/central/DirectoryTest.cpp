#include <gmock/gmock.h>

#include "tests/support/TestCluster.h"

namespace Talvaro::MMO
{

// With the timeouts of UDP, so a map's successor finds its place still taken.
TEST(ClusterDirectory, ForgetsAKilledServerAndTakesItsSuccessor)
{
	TestCluster cluster({.silenceTimeout = 9.0, .clusterKey = "honey"});
	auto &ada = cluster.Join("Ada");
	const auto isBack = [&]
	{
		const auto *central = cluster.CentralServer(), *chat = cluster.ChatServer();
		return cluster.IsReady() && central->Central().MapContainsUser(ada.userId) &&
			   chat->Chat().TryGetMapUser(ada.characterId);
	};
	ASSERT_TRUE(cluster.RunUntil(isBack));

	cluster.Kill(*cluster.MapServer("Island"));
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
	link.Client()->HandleResponses(MMOMessageTypes::ResponseSpawnMap);
	const auto [code, response] = cluster.Await<ResponseSpawnMapMessage>(
		stranger,
		[&](auto done)
		{
			link.Client()->Request<ResponseSpawnMapMessage>(MMOMessageTypes::RequestSpawnMap,
															RequestSpawnMapMessage{"Cave", "a1"}, done);
		});
	EXPECT_EQ(response.error, ResponseSpawnMapMessage::Error::Unauthorized);

	cluster.Run(1.0f);
	EXPECT_EQ(cluster.Servers().size(), 4u);
	EXPECT_EQ(cluster.CentralServer()->Central().chatServerPeers.size(), 1u);
	EXPECT_THAT(cluster.MapServer("Field")->Map().mapServerConnectionIdsBySceneName, testing::IsEmpty());
}

}
