#include <string>

#include <gtest/gtest.h>

#include "engine/core/scene/Application.h"
#include "engine/net/transport/ClientEndpoint.h"
#include "tests/engine/net/replication/Hive.h"
#include "tests/support/RecordingTransport.h"

namespace Talvaro
{
namespace
{

class Manager : public NetworkGameManager
{
public:
	static void Describe(ClassInfo<Manager> &c) { c.Base<NetworkGameManager>(); }

	std::string log;
	bool defersCleanup = false; // skips the cleanup of a disconnected player's objects

private:
	void Record(const std::string &what) { log += what + ";"; }

	void OnStartServer() override
	{
		Record(Port() != 0 ? "server" : "server without port");
		NetworkGameManager::OnStartServer();
	}
	void OnStopServer() override
	{
		Record(IsServer() ? "no server" : "?");
		NetworkGameManager::OnStopServer();
	}
	void OnStartClient(ClientEndpoint &) override { Record("client"); }
	void OnStopClient() override
	{
		Record(IsServer() ? "no client, still server" : "no client");
		NetworkGameManager::OnStopClient();
	}
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) override
	{
		Record("left");
		if (!defersCleanup)
			NetworkGameManager::OnPeerDisconnected(connection, info);
	}
	void OnClientDisconnected(const DisconnectInfo &info) override
	{
		Record("lost " + std::string(NameOf(info.reason)));
	}
	void OnServerOnlineSceneLoaded() override { Record("server scene " + App().scenes.ActiveName()); }
	void OnClientOnlineSceneLoaded() override { Record("client scene " + App().scenes.ActiveName()); }
	void SerializeClientReadyExtra(NetWriter &writer) override { writer.Value(std::string("me")); }
	void DeserializeClientReadyExtra(ConnectionId, NetReader &message) override
	{
		Record("ready " + message.Read<std::string>());
	}
};

TestWorld::Settings ManagedWorld()
{
	TestWorld::Settings settings = HiveWorld();
	settings.scene = "Meadow";
	settings.makeManager = [](SceneObject &object) -> NetworkGameManager & { return object.Add<Manager>(); };
	return settings;
}

TEST(NetworkGameManager, RunsCallbacksInOrder)
{
	TestPeer peer(HiveWorld().files);
	auto &manager = SceneObject::Make(*peer, "Manager").Add<Manager>();
	manager.onlineScene = "Meadow";
	manager.offlineScene = "Wood";
	ASSERT_TRUE(manager.StartHost(true));
	peer.Run(0.5);
	EXPECT_EQ(manager.log, "server;client;server scene Meadow;client scene Meadow;ready me;");
	EXPECT_TRUE(manager.IsServer() && manager.IsClientConnected());
	EXPECT_EQ(manager.Spawned().size(), 2u);

	manager.log.clear();
	manager.StopHost();
	peer.Run(0.5);
	EXPECT_EQ(manager.log, "no client, still server;no server;");
	EXPECT_EQ(peer->scenes.ActiveName(), "Wood");
	EXPECT_TRUE(manager.Spawned().empty());
	EXPECT_TRUE(manager.Self().IsActive()) << "it outlives the scenes";
}

TEST(NetworkGameManager, LetsTheGameDeferDisconnectCleanup)
{
	TestWorld world(ManagedWorld());
	auto &guest = world.Join();
	auto &manager = static_cast<Manager &>(world.Host().Manager());
	const ObjectId own = world.Host().Spawn("Hive", guest).Id(), parked = manager.Spawned()[0]->Id();
	manager.Find(parked)->SetOwner(guest.Connection());
	world.Run(0.1f);
	const ConnectionId connection = guest.Connection();
	manager.defersCleanup = true;
	manager.Disconnect(connection);
	world.Run(0.2f);
	EXPECT_NE(static_cast<Manager &>(guest.Manager()).log.find("no client;lost DisconnectPeerCalled;"),
			  std::string::npos);
	EXPECT_TRUE(manager.Find(own)) << "still being saved";
	EXPECT_EQ(manager.Find(own)->ObserverCount(), 1);

	manager.defersCleanup = false;
	world.Run(0.1f);
	auto &second = world.Join();
	const ObjectId other = world.Host().Spawn("Hive", second).Id();
	manager.Find(parked)->SetOwner(second.Connection());
	world.Leave(second);
	world.Run(0.2f);
	EXPECT_FALSE(manager.Find(other));
	ASSERT_TRUE(manager.Find(parked)) << "the scene's own objects stay";
	EXPECT_EQ(manager.Find(parked)->Owner(), NoConnection);
}

TEST(NetworkGameManager, AnswersEveryRequestOnceAndOnlyFromThePeerAsked)
{
	TestWorld world(HiveWorld());
	auto &asked = world.Join(), &other = world.Join();
	Endpoint &server = *world.Host().Manager().Server();
	server.HandleResponses(5);
	std::vector<std::pair<AckResponseCode, std::int32_t>> answers;
	const auto onAnswer = [&](AckResponseCode code, const std::int32_t &value) { answers.emplace_back(code, value); };
	const auto first = server.Request<std::int32_t>(asked.Connection(), 4, true, onAnswer);
	const auto second = server.Request<std::int32_t>(asked.Connection(), 4, true, onAnswer);
	other.Manager().Client()->Respond(5, first, AckResponseCode::Success, std::int32_t{666});
	world.Run(0.1f);
	asked.Manager().Client()->Respond(5, first, AckResponseCode::Success, std::int32_t{1});
	asked.Manager().Client()->Respond(5, second, AckResponseCode::Success, std::int16_t{2}); // too short
	asked.Manager().Client()->Request<std::int32_t>(4, true, onAnswer);
	world.Run(0.1f);
	server.Disconnect(asked.Connection());
	world.Run(35.0f, 0.5f);
	EXPECT_EQ(answers, (decltype(answers){
						   {AckResponseCode::Success, 1}, {AckResponseCode::Error, 0}, {AckResponseCode::Timeout, 0}}));
}

TEST(NetworkGameManager, SpawnsRuntimeTemplates)
{
	TestWorld world(HiveWorld());
	auto &guest = world.Join();
	for (const auto &peer : world.Peers())
	{
		SceneObject &model = SceneObject::Make(peer->App(), "Tame hive");
		model.Add<Hive>().size = 8;
		peer->Manager().RegisterTemplate(model);
	}
	SceneObject &copy = Instantiate(*world.Host().App().scenes.Find("Tame hive"), {1, 0, 0});
	const ObjectId id = world.Host().Manager().Spawn(copy).Id();
	world.Run(0.2f);
	ASSERT_TRUE(guest.Get<Hive>(id));
	EXPECT_EQ(guest.Get<Hive>(id)->size, 8);
}

class Pulse : public NetworkBehaviour
{
public:
	static void Describe(ClassInfo<Pulse> &c) { c.Base<NetworkBehaviour>(); }
	SyncField<std::uint8_t> beat, rest;

private:
	void SetupNetwork(NetworkSetup &net) override
	{
		net.Field(beat, {.interval = 0.2f, .isAlwaysSent = true});
		net.Field(rest);
	}
};

TEST(NetworkGameManager, SendsChangesOnceAndSomeFieldsAlways)
{
	for (const bool isAlways : {false, true})
	{
		TestWorld::Settings settings = HiveWorld();
		settings.isServerOnly = true;
		TestWorld world(settings);
		world.Join();
		SceneObject &object = Instantiate(*world.Host().App().content.Template("Hive"));
		if (isAlways)
			object.Add<Pulse>();
		world.Host().Manager().Spawn(object);
		world.Run(2.0f);
		const std::uint64_t before = world.Host().Manager().Server()->SentBytes();
		world.Run(2.0f);
		const std::uint64_t sent = world.Host().Manager().Server()->SentBytes() - before;
		if (isAlways)
			EXPECT_GT(sent, 9 * 8u); // ten packets, none of them empty
		else
			EXPECT_EQ(sent, 0u) << "an idle object sends nothing";
	}
}

// Owner-only data is never sent to other clients, neither in the initial state nor in updates.
TEST(NetworkGameManager, SendsOwnerOnlyDataToTheOwnerOnly)
{
	auto packetLog = std::make_shared<PacketLog>();
	TestWorld::Settings settings = HiveWorld();
	settings.isServerOnly = true;
	bool isServerTransport = true; // the first transport created
	settings.wrap = [&](std::unique_ptr<Transport> inner) -> std::unique_ptr<Transport>
	{
		return std::make_unique<RecordingTransport>(
			std::move(inner), std::exchange(isServerTransport, false) ? packetLog : std::make_shared<PacketLog>());
	};
	TestWorld world(settings);
	auto &owner = world.Join();
	world.Join();
	Hive &hive = *world.Host().Spawn("Hive", owner).Get<Hive>();
	constexpr std::int32_t secret = 0x5EC12E75;
	hive.gold = secret;
	hive.notes.Add(1);
	hive.combs.Add({1, secret});
	world.Run(0.2f);
	hive.gold = 0;
	hive.combs.Set(0, {2, secret});
	world.Run(0.2f);
	hive.gold = secret;
	world.Run(0.2f);

	const auto count = [&](LinkId link)
	{
		const std::uint8_t bytes[] = {0x75, 0x2E, 0xC1, 0x5E};
		int found = 0;
		for (const auto &packet : (*packetLog)[link])
			for (auto from = packet.begin();
				 (from = std::search(from, packet.end(), std::begin(bytes), std::end(bytes))) != packet.end(); ++from)
				++found;
		return found;
	};
	EXPECT_EQ(count(0), 4);
	EXPECT_GT((*packetLog)[1].size(), 0u);
	EXPECT_EQ(count(1), 0);
}

}
}
