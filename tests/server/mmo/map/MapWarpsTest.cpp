/*
 * Sends characters between map servers and into instances, and checks where they arrive, what is
 * stored and who stays behind. A warp is asked for on the server that holds the character, then
 * the cluster runs until that character's new server and the client agree. Tests that stop or kill
 * a server let time pass, so that the others notice before the next warp or the limits take
 * effect. The instance tests count running instances to see that limits hold and that empty ones
 * end.
 */
#include <gtest/gtest.h>

#include "core/maps/MapInfo.h"
#include "core/maps/WarpPortalDatabase.h"
#include "server/mmo/map/MapWarps.h"
#include "session/social/ChatRouter.h"
#include "session/social/PartyService.h"
#include "tests/support/TestCluster.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro::MMO
{

namespace
{

// Only the field and the island run from the start. The cave has no server until a test starts one
// or an instance is opened for it.
class MapWarpsTest : public testing::Test
{
protected:
	using Client = TestCluster::Client;

	// As a portal does it.
	void Warp(Client &client, const std::string &mapId, Vector3 position = {},
			  WarpPortalType type = WarpPortalType::Default)
	{
		auto &server = *cluster.ServerOf(client);
		server.Do([&] { server.Map().WarpCharacter(type, *cluster.OnServer(client), mapId, position); });
	}
	// The position does not decide where players land: the party test expects them at the start
	// position of the map, near z = 40.
	void EnterCave(Client &client) { Warp(client, "Cave", {50, 0, 50}, WarpPortalType::EnterInstance); }

	// Takes a function because the target may not exist yet and is looked up anew at each step.
	// Comparing the connection ids makes sure that the client's player belongs to the connection
	// the new server knows, not to the one it is leaving.
	bool Arrives(Client &client, const std::function<TestCluster::Server *()> &server)
	{
		return cluster.RunUntil(
			[&]
			{
				return server() && cluster.ServerOf(client) == server() && client.Player() &&
					   client.Map().Client()->Id() == cluster.OnServer(client)->GetConnectionId();
			});
	}
	bool ArrivesOn(Client &client, const std::string &mapId)
	{
		return Arrives(client, [&] { return cluster.MapServer(mapId); });
	}
	bool ArrivesInInstance(Client &client)
	{
		// Considers only the first instance. While there is none the result is null, which Arrives
		// takes as not there yet.
		return Arrives(client, [&] { return cluster.Instances().empty() ? nullptr : cluster.Instances().front(); });
	}

	// Members are added directly on the leader's server, without invitations, so they must all be
	// on it. A failed assertion leaves only this helper, not the calling test.
	void FormParty(Client &leader, std::initializer_list<Client *> members)
	{
		leader.Do([&] { leader.Player()->Social().RequestCreateParty(false, false); });
		ASSERT_TRUE(cluster.RunUntil([&] { return leader.Player()->PartyId() > 0; }));
		auto &server = *cluster.ServerOf(leader);
		for (Client *member : members)
			server.Do(
				[&] { server.Map().Parties().AddPartyMember(*cluster.OnServer(leader), *cluster.OnServer(*member)); });
	}

	std::vector<std::string> storedAtWarp, scenes, lines; // outlive the cluster's events
	std::vector<GameMessage> messages;
	TestCluster cluster{{.maps = {"Field", "Island"}}};
};

TEST_F(MapWarpsTest, SavesBeforeItSendsTheClientOn)
{
	Client &ada = cluster.Join("Ada");
	// Reads the database at the moment the client is told to warp. Finding the island there
	// already proves that the save came first.
	ada.Map().onClientWarp.Add(&ada.Map(),
							   [&] { storedAtWarp.push_back(cluster.StoredCharacter(ada)->currentMapName); });
	ada.Map().onLoadSceneStart.Add(&ada.Map(), [&](const std::string &name, bool, float) { scenes.push_back(name); });

	// A warp within the same map just moves the character, so it adds nothing to the lists checked
	// below.
	Warp(ada, "Field", {7, 0, 0});
	Warp(ada, "Cave"); // no server runs it
	cluster.Run(0.5f);
	EXPECT_NEAR(cluster.OnServer(ada)->Position().x, 7, 0.1);
	EXPECT_FALSE(cluster.OnServer(ada)->IsWarping());

	Warp(ada, "Island", {3, 0, 4});
	// Asked for while the first warp is still under way and therefore ignored: Ada arrives at x =
	// 3, with one save and one scene load.
	Warp(ada, "Island", {9, 0, 9});
	ASSERT_TRUE(ArrivesOn(ada, "Island"));
	EXPECT_NEAR(ada.Player()->Position().x, 3, 0.1);
	EXPECT_EQ(storedAtWarp, std::vector<std::string>{"Island"});
	EXPECT_EQ(scenes, std::vector<std::string>{"IslandScene"});
	EXPECT_TRUE(ada.dialogs.empty());
}

// Closes the island while the central server is running and the cave while it is away. In both
// cases the field must forget the closed map and refuse the warp.
TEST_F(MapWarpsTest, NobodyIsSentToAMapThatHasClosed)
{
	Client &ada = cluster.Join("Ada");
	ada.Map().onClientReceiveGameMessage.Add(&ada.Map(), [&](GameMessage message) { messages.push_back(message); });
	cluster.Start({"-startMapServer", "-mapId", "Cave", "-mapPort", "7000"});
	const auto &known = cluster.MapServer("Field")->Map().mapServerConnectionIdsBySceneName;
	// Both other maps have to be known first, or the refusal would prove nothing about forgetting
	// them.
	ASSERT_TRUE(cluster.RunUntil([&] { return known.size() == 2; }));
	for (const std::string mapId : {"Island", "Cave"})
	{
		SCOPED_TRACE(mapId);
		messages.clear();
		const bool isCentralServerAway = mapId == "Cave";
		// The central server is gone while the cave closes and only comes back afterwards, so it
		// cannot pass on the closing as it happens.
		if (isCentralServerAway)
			cluster.Kill(*cluster.CentralServer());
		auto &closing = *cluster.MapServer(mapId);
		closing.Do([&] { closing.Map().StopServer(); });
		if (isCentralServerAway)
			cluster.StartCentral();
		cluster.Run(10.0f);
		Warp(ada, mapId);
		cluster.Run(0.5f);
		EXPECT_EQ(cluster.ServerOf(ada), cluster.MapServer("Field"));
		EXPECT_FALSE(cluster.OnServer(ada)->IsWarping());
		EXPECT_EQ(messages, std::vector{GameMessage::ServiceNotAvailable});
	}
}

TEST_F(MapWarpsTest, ALineThatIsLateAtTheNextServerIsNotReadAgain)
{
	Client &ada = cluster.Join("Ada");
	ada.Map().onClientReceiveChat.Add(&ada.Map(), [&](const ChatMessage &line) { lines.push_back(line.message); });
	cluster.Run(0.5f);
	// The island's chat link stalls.
	auto &island = *cluster.MapServer("Island");
	// Empty handlers replace the real ones, so neither the line nor changes to the users reach the
	// island through the link.
	for (const std::uint16_t messageId : {MMOMessageTypes::Chat, MMOMessageTypes::UpdateMapUser})
		island.Map().ChatLink().Client()->Handle(messageId, [](ConnectionId, NetReader &) {});

	ada.Do([&] { ada.Map().Chat().EnterChat(ChatChannel::Global, "Farewell", "Ada", {}); });
	// The line must have been read on the field before the warp, otherwise the late copy would be
	// the first one.
	ASSERT_TRUE(cluster.RunUntil([&] { return !lines.empty(); }));
	Warp(ada, "Island");
	cluster.Run(2.0f);
	island.Do(
		[&]
		{
			// Hands over by hand what the link held back: the line Ada has already read, then the
			// removal that belongs to her leaving the field. She must see the line only once and
			// stay on the island.
			island.Map().OnChatMessageReceive({ChatChannel::Global, "Farewell", "Ada", {}});
			island.Map().OnUpdateMapUser({UpdateUserCharacterMessage::UpdateType::Remove, {.id = ada.characterId}});
		});
	cluster.Run(0.5f);
	EXPECT_EQ(cluster.ServerOf(ada), &island);
	EXPECT_EQ(lines.size(), 1u);
}

// The leader stands at 5, so Near is 10 away and Far 35. Dead and Enemy are close and in the party
// but must stay because of their state and faction, and Stranger because of not being a member.
TEST_F(MapWarpsTest, LeaderTakesLivingMembersWithinReachIntoAnInstance)
{
	// The return type is spelled out because a lambda would otherwise return a copy of the client.
	const auto joinAt = [&](const char *name, float x) -> Client & {
		return cluster.Enter(cluster.Add(name, "Field",
										 [&](auto &character) {
											 character.currentPosition = {x, 0, 0};
										 }));
	};
	Client &leader = joinAt("Leader", 5), &near = joinAt("Near", 15), &far = joinAt("Far", 40),
		   &dead = joinAt("Dead", 8), &stranger = joinAt("Stranger", 2), &enemy = joinAt("Enemy", 4);
	FormParty(leader, {&near, &far, &dead, &enemy});
	auto &field = *cluster.MapServer("Field");
	field.Do(
		[&]
		{
			cluster.OnServer(dead)->SetCurrentHp(0);
			for (Client *ally : {&leader, &near, &far, &dead})
				cluster.OnServer(*ally)->SetFactionId(1);
			cluster.OnServer(enemy)->SetFactionId(2);
			// The factions are set after the party was formed, and this mode is what turns the
			// member of faction 2 into an enemy.
			dynamic_cast<MapInfo &>(*MapNetworkManager::CurrentMapInfo()).pvpMode = PvpMode::FactionPvp;
		});

	EnterCave(near);
	cluster.Run(1.0f);
	EXPECT_TRUE(cluster.Instances().empty()) << "only the leader may ask";
	EXPECT_FALSE(cluster.OnServer(near)->IsWarping());

	EnterCave(leader);
	ASSERT_TRUE(ArrivesInInstance(leader) && ArrivesInInstance(near));
	for (Client *left : {&far, &dead, &stranger, &enemy})
	{
		ASSERT_EQ(cluster.ServerOf(*left), &field) << left->username;
		EXPECT_FALSE(cluster.OnServer(*left)->IsWarping()) << left->username;
	}
	EXPECT_NEAR(leader.Player()->Position().z, 40, 1.0) << "the map's start position";
	cluster.Run(3.0f);
	// Those left behind still belong to the party: the leader and four members make five.
	EXPECT_EQ(near.Map().Parties().clientParty->CountMember(), 5);
	// Time spent in the instance is not stored as a place. The character keeps the field and its
	// old position, even after three seconds in which it could have been saved.
	EXPECT_EQ(cluster.StoredCharacter(near)->currentMapName, "Field");
	EXPECT_NEAR(cluster.StoredCharacter(near)->currentPosition.x, 15, 0.1);

	Warp(leader, "Island");
	EXPECT_TRUE(ArrivesOn(leader, "Island"));
}

TEST_F(MapWarpsTest, AnInstanceAdmitsOnlyThoseWhoWereSentThere)
{
	Client &ada = cluster.Join("Ada"), &guest = cluster.Add("Guest");
	EnterCave(ada);
	ASSERT_TRUE(ArrivesInInstance(ada));
	// The guest connects straight to the instance without having been sent there, so beginning to
	// enter works but the server must end the connection.
	ASSERT_TRUE(cluster.BeginEnter(guest, cluster.Instances().front()));
	EXPECT_TRUE(cluster.RunUntil([&] { return !guest.Map().IsClient(); })) << "still connected";
	EXPECT_EQ(cluster.ServerOf(guest), nullptr);
}

TEST_F(MapWarpsTest, OnePlayerCannotUseUpTheInstances)
{
	cluster.Add("Ada");
	cluster.MapServer("Field")->Map().maxInstancesOfAddress = 3;
	for (int i = 0; i < 5; ++i)
	{
		Client &ada = cluster.Enter(cluster.AddAgain("Ada"));
		EnterCave(ada);
		// Ada leaves 0.2 seconds after asking, and the instance she asked for still counts. Of
		// five attempts only three get one.
		cluster.Run(0.2f);
		cluster.Quit(ada);
	}
	EXPECT_EQ(cluster.Instances().size(), 3u);
}

TEST_F(MapWarpsTest, IdlePlayersOfOneAddressCannotUseUpTheInstances)
{
	cluster.MapServer("Field")->Map().maxInstancesOfAddress = 4;
	std::vector<Client *> crowd;
	for (int i = 0; i < 4; ++i)
	{
		crowd.push_back(&cluster.Join(fmt::format("Idler{}", i)));
		EnterCave(*crowd.back());
	}
	const auto instances = [&] { return cluster.Instances().size(); };
	ASSERT_TRUE(cluster.RunUntil([&] { return instances() == crowd.size(); }));
	// Waits past the timeout to show that instances with idle players keep counting against the
	// limit.
	cluster.Run(MapWarps::InstanceTimeout + 5);

	Client &late = cluster.Join("Late");
	EnterCave(late);
	EXPECT_FALSE(cluster.OnServer(late)->IsWarping());
	// One departure frees one place, so the same request is accepted a second later.
	cluster.Quit(*crowd.front());
	cluster.Run(1.0f);
	EnterCave(late);
	EXPECT_TRUE(cluster.OnServer(late)->IsWarping());
}

TEST_F(MapWarpsTest, AnInstanceEndsWithItsPlayersWhoeverElseConnects)
{
	Client &ada = cluster.Join("Ada"), &idler = cluster.AddClient();
	EnterCave(ada);
	ASSERT_TRUE(ArrivesInInstance(ada));
	// The port is read now because the instance may be gone once Ada has quit.
	const int instancePort = cluster.Instances().front()->Map().Port();
	cluster.Quit(ada);
	// Kept outside the loop so that a link lives on between the seconds. A fresh one replaces it
	// at seconds 0, 25, 50 and 75, and none of them ever enters with a character, so they must not
	// keep the instance alive.
	std::unique_ptr<ClientEndpoint> link;
	for (int second = 0; second < 95 && !cluster.Instances().empty(); ++second)
	{
		idler.Do(
			[&]
			{
				if (second % 25 == 0)
				{
					link = std::make_unique<ClientEndpoint>(idler.App(), cluster.MakeTransport(idler));
					link->Connect("127.0.0.1", instancePort);
				}
				link->Update();
				link->Flush();
			});
		cluster.Run(1.0f);
	}
	EXPECT_TRUE(cluster.Instances().empty());
}

TEST_F(MapWarpsTest, ReleasesThoseWhoWaitInVain)
{
	Client &ada = cluster.Join("Ada");
	const auto isReleased = [&] { return !cluster.OnServer(ada)->IsWarping(); };

	EnterCave(ada);
	ASSERT_TRUE(cluster.RunUntil([&] { return !cluster.Instances().empty(); }));
	cluster.Kill(*cluster.Instances().front()); // before it has registered
	// Ada must stay held until shortly before the timeout, in case the instance still comes up.
	// The next wait ends one second after it: -5 + 6 = 1.
	EXPECT_FALSE(cluster.RunUntil(isReleased, MapWarps::InstanceTimeout - 5, 0.25f));
	EXPECT_TRUE(cluster.RunUntil(isReleased, 6.0f, 0.25f));

	// Without the central server no instance can be provided, and the request has to end by itself
	// within 31 seconds.
	cluster.Quit(*cluster.CentralServer());
	cluster.Run(1.0f);
	EnterCave(ada);
	EXPECT_TRUE(cluster.RunUntil(isReleased, 31.0f, 0.25f));

	// A warp between maps that are already running must work even with the central server gone.
	Warp(ada, "Island");
	EXPECT_TRUE(ArrivesOn(ada, "Island"));
}

// Uses its own cluster with the real map and starts Ada beside the portal, so both directions
// depend on where the portals lie in the content.
TEST(DemoInstance, ThePortalsLeadIntoTheCavernsAndBack)
{
	TestCluster cluster({.maps = {"Bellbrook"}});
	auto &ada = cluster.Enter(cluster.Add("Ada", {},
										  [](auto &character) {
											  character.currentPosition = {-50, 3, 66};
										  }));
	const auto passPortal = [&](bool isEntering)
	{
		// Gives the servers time to take in Ada's latest position before she asks to use the
		// portal there.
		cluster.Run(0.5f);
		ada.Do([&] { ada.Player()->RequestEnterWarp(); });
		return cluster.RunUntil(
			[&] {
				return cluster.ServerOf(ada) && cluster.ServerOf(ada)->Map().IsInstanceMap() == isEntering &&
					   ada.Player();
			});
	};

	ASSERT_TRUE(passPortal(true));
	EXPECT_LT(Distance(ada.Player()->Position(), {0, 2, -34}), 1.0f);
	// Moves her from the arrival point to the way out, 7 further along z. Coming back, she lands
	// near the portal and not on the exact spot she left from.
	cluster.ServerOf(ada)->Do([&] { cluster.OnServer(ada)->Teleport({0, 2, -41}); });
	ASSERT_TRUE(passPortal(false));
	EXPECT_LT(Distance(ada.Player()->Position(), {-46, 3, 60}), 1.0f);
}
}

}
