/*
 * Runs a whole server cluster with its clients inside one test process, each server or client
 * being a peer with its own application. Peers talk over an in-process network whose transports
 * can lose packets or die, and the servers share one database. Step drives everything: it advances
 * the common clock, gives each peer a frame and removes those that are quitting. Map servers
 * requested by the map-spawn server are started as further peers instead of processes. A separate
 * operator peer, kept outside the list, gives tests access to the database while servers come and
 * go.
 */
#include "tests/support/TestCluster.h"

#include <algorithm>
#include <csignal>
#include <stdexcept>

#include <fmt/format.h>

#include "apps/all_classes/AllClasses.h"
#include "core/contracts/UiServices.h"
#include "core/game/GameInstance.h"
#include "core/maps/BaseMapInfo.h"
#include "core/util/GenericUtils.h"
#include "server/mmo/instance/MMOServerInstance.h"
#include "server/mmo/protocol/ClusterContext.h"
#include "server/mmo/spawn/MapLauncher.h"
#include "server/mmo/spawn/MapSpawnNetworkManager.h"
#include "session/lan/QuickStart.h"
#include "tests/support/MariaDbServer.h"
#include "tests/support/MortalTransport.h"

namespace Talvaro::MMO
{

namespace
{

template <class T> std::vector<T *> PeersOfType(const std::vector<std::unique_ptr<TestCluster::Peer>> &peers)
{
	// Keeps the order in which peers were added. The pointers do not own their peers and dangle
	// once a peer is removed.
	std::vector<T *> found;
	for (const auto &peer : peers)
		if (auto *match = dynamic_cast<T *>(peer.get()))
			found.push_back(match);
	return found;
}

void SetIdentity(TestCluster::Client &client, const std::string &name)
{
	client.username = name;
	// Ids follow from the name: "Ann" becomes user "UserAnn" with character "IdAnn". AddAgain
	// relies on this to reach the rows that Add stored. The token is new on each call and must be
	// written to the database by the caller.
	client.userId = "User" + name;
	client.characterId = "Id" + name;
	client.accessToken = GenericUtils::GetUniqueId();
}

void StartMapClient(TestCluster::Client &client, const std::string &mapId, int port)
{
	// The map registry looked up below belongs to the current peer, so the client has to be
	// current here.
	const PeerScope scope(client.App());
	MapNetworkManager &map = client.Map();
	map.clientUserId = client.userId;
	map.clientAccessToken = client.accessToken;
	map.clientCharacterId = client.characterId;
	map.onlineScene = MapInfoExtension::GetSceneName(GameInstance::MapInfos().Find(mapId));
	map.StartClient("127.0.0.1", port);
}

std::string MapIdOf(const TestCluster::Server &server)
{
	// The current map is read from the current peer. A server without a map gives an empty string.
	const PeerScope scope(server.App());
	const BaseMapInfo *map = MapNetworkManager::CurrentMapInfo();
	return map ? map->Id() : std::string();
}

}

// Starts map servers as peers of the cluster, with the peer count standing in for a process id.
class TestCluster::PeerLauncher final : public MapLauncher
{
public:
	PeerLauncher(TestCluster &owner, Server &spawnServer) : cluster(owner), parent(spawnServer) {}

	Result<int> Start(const std::vector<std::string> &arguments, std::function<void(int)> onExit) override
	{
		const PeerScope scope(parent.App());
		// The first argument is skipped because MakeServer puts its own program name in front:
		// three arguments arrive here, two are passed on, and the child again sees three. The list
		// must therefore not be empty.
		Server &child = cluster.Start({arguments.begin() + 1, arguments.end()});
		child.parentId = parent.processId;
		// The exit is posted to the parent's dispatcher rather than reported directly, so `onExit`
		// runs as work of the parent. The callback holds the dispatcher and not the parent, which
		// may be gone by the time the child ends.
		child.notifyParent = [post = parent->GetDispatcher(), onExit = std::move(onExit)](int status)
		{
			post(
				[onExit, status](Application *app)
				{
					// With no application left there is nobody to tell, and the exit is dropped.
					if (app)
						onExit(status);
				});
		};
		return child.processId;
	}
	void Terminate(int id) override
	{
		// Only asks the child to quit. A later Step sees the request, removes the peer and reports
		// its exit; an unknown id is ignored.
		if (Server *child = cluster.FindServer([&](Server &server) { return server.processId == id; }))
			child->App().Quit();
	}
	bool IsPortFree(int port, bool) override
	{
		// Compares with the port set on each server's map manager, whether or not that manager is
		// listening.
		return !cluster.FindServer([&](Server &server) { return server.Map().networkPort == port; });
	}

private:
	TestCluster &cluster;
	Server &parent;
};

MapSpawnNetworkManager &TestCluster::Server::Spawn() const
{
	return *instance->mapSpawnNetworkManager;
}

ChatNetworkManager &TestCluster::Server::Chat() const
{
	return *instance->chatNetworkManager;
}

TestCluster::TestCluster(Settings value)
	: settings(std::move(value)), link(std::make_shared<LinkConditions>(settings.link))
{
	// The classes must be registered before the content that names them is built and the first
	// server is made.
	RegisterAllClasses();
	if (settings.usesMariaDb && settings.database.empty())
		settings.database = fmt::format(R"("MySQLDatabase": {{"configPath": "", "address": "{}", "dbName": "{}"}})",
										MariaDbServer::Get().socket, MariaDbServer::Get().MakeDatabase());
	// Built once; NextPeerSettings copies it for each peer.
	content = TestPeer::GameContent(WithFixtureFiles(settings.files));
	// This server gets no role arguments and is not added to `peers`, so Step and FindServer pass
	// it by.
	operatorPeer = MakeServer({});
	operatorPeer->Frames(3);
	Database().Initialize();
	if (!settings.startsServers)
		return;
	StartCentral();
	StartChat();
	StartMapSpawn();
	// These are 60 seconds of the cluster's clock, not of real time.
	if (!RunUntil([&] { return IsReady(); }, 60.0f))
		throw std::runtime_error("The cluster did not come up");
}

// The newest first, so that clients leave before their servers.
TestCluster::~TestCluster()
{
	while (!peers.empty())
		Quit(*peers.back());
}

TestPeer::Files TestCluster::WithFixtureFiles(TestPeer::Files files) const
{
	// The overrides are JSON members without braces or a trailing comma. Given "a": 1, the text
	// becomes "a": 1, followed by the home scene; when empty, the comma is left out too, which
	// keeps the JSON valid.
	const std::string game = R"("Game": {"from": "GameInstance", )" + settings.gameOverrides +
							 (settings.gameOverrides.empty() ? "" : ", ") + R"("GameInstance.homeScene": "TestHome"})";
	const std::string database = !settings.database.empty() ? settings.database
															: R"("SQLiteDatabase": {"configPath": "", "dbPath": ")" +
																  (folder / "cluster.sqlite3").string() + R"("})";
	TestPeer::Files defaults = {
		{"scenes/TestHome.json", "{}"},
		{"scenes/TestClient.json", R"({"children": {)" + game + R"(,
			"Session": {"MapNetworkManager": {}, "CentralNetworkManager": {}}}})"},
		{"scenes/TestServer.json", R"({"children": {)" + game + R"(, "Cluster": {
			"MMOServerInstance": {"centralNetworkManager": "Central", "mapSpawnNetworkManager": "MapSpawn",
				"mapNetworkManager": "Map", "chatNetworkManager": "Chat", "database": "Database", "configPath": ""},
			"children": {
				"Database": {)" + database +
									   R"(},
				"Central": {"CentralNetworkManager": {"networkPort": 6000, "maxConnections": 1100}},
				"MapSpawn": {"MapSpawnNetworkManager": {"networkPort": 6001, "startPort": 8001}},
				"Map": {"MapNetworkManager": {"networkPort": 6002, "maxConnections": 1100, "visibleRange": 90}},
				"Chat": {"ChatNetworkManager": {"networkPort": 6003, "maxConnections": 1100}}}}}})"},
	};
	for (const auto &[name, startZ] : {std::pair{"Field", 0}, {"Island", 20}, {"Cave", 40}})
	{
		// The ground box is centred at -1 with height 2, so its top is at -1 + 2 / 2 = 0, the
		// height of the start positions. It reaches 100 to each side, which covers the farthest
		// start at 40.
		defaults.emplace_back(
			fmt::format("scenes/{}Scene.json", name),
			R"({"children": {"Ground": {"BoxCollider": {"center": [0, -1, 0], "size": [200, 2, 200]}}}})");
		// Doubled braces are literal ones to the formatter. Island gives scene "IslandScene" and
		// start [0, 0, 20].
		defaults.emplace_back(fmt::format("maps/{}.json", name),
							  fmt::format(R"({{"class": "MapInfo", "scene": "{}Scene", "startPosition": [0, 0, {}],
								"deadY": -10, "pvpMode": "Pvp"}})",
										  name, startZ));
	}
	// A file given by the test replaces the default of the same path as a whole; the two are not
	// merged.
	for (const auto &file : defaults)
		if (std::ranges::none_of(files, [&](const auto &given) { return given.first == file.first; }))
			files.push_back(file);
	return files;
}

Application::Settings TestCluster::NextPeerSettings()
{
	Application::Settings app = content;
	// Gives each peer a different seed, repeatable as long as peers are made in the same order.
	// MakeServer reads the same counter as the process id, so no other peer may be made in
	// between.
	app.seed = ++peerCount;
	return app;
}

SqlDatabase &TestCluster::Database() const
{
	// Throws std::bad_cast if the configured database is not an SQL one.
	return dynamic_cast<SqlDatabase &>(*operatorPeer->Instance().Database());
}

void TestCluster::BreakSaves(const std::string &characterId)
{
	// An empty id makes saves fail for every character. Only updates are refused, so new
	// characters can still be inserted. The trigger has a fixed name, so MendSaves must come
	// before a second call.
	const std::string condition = characterId.empty() ? "TRUE" : "NEW.id='" + characterId + "'";
	Database().AcquireConnection()->Command("CREATE TRIGGER broken BEFORE UPDATE ON characters FOR EACH ROW " +
											(settings.usesMariaDb
												 ? "IF " + condition + " THEN SIGNAL SQLSTATE '45000'; END IF"
												 : "WHEN " + condition + " BEGIN SELECT RAISE(ABORT, 'bad row'); END"));
}

void TestCluster::MendSaves()
{
	Database().AcquireConnection()->Command("DROP TRIGGER IF EXISTS broken");
}

std::unique_ptr<Transport> TestCluster::MakeTransport(const Peer &peer)
{
	const auto now = [this] { return time; };
	// The mortal layer is innermost, with the loss and delay of `link` applied around it. Every
	// transport shares `link` and reads the cluster's clock, so the cluster must outlive them.
	auto mortal =
		MakeMortalTransport(network->MakeTransport(peer.address), peer.isKilled, settings.silenceTimeout, now);
	return MakeLossyTransport(std::move(mortal), link, now, ++transportCount);
}

void TestCluster::UseLocalNetwork(Peer &peer, NetworkManager &manager)
{
	// Capturing the peer by reference works because peers live on the heap: their addresses hold
	// when the list grows.
	manager.transportFactory = [this, &peer] { return MakeTransport(peer); };
}

// --- servers

std::unique_ptr<TestCluster::Server> TestCluster::MakeServer(std::vector<std::string> arguments)
{
	Application::Settings app = NextPeerSettings();
	app.arguments = std::move(arguments);
	// Takes the place of the program name, which comes first on a command line.
	app.arguments.insert(app.arguments.begin(), "server");
	auto made = std::make_unique<Server>(std::move(app));
	Server &server = *made;
	// Loading the scene and the singleton lookup below act on the current peer. All the wiring
	// that follows is done before the server's first frame.
	const PeerScope scope(server.App());
	server->scenes.LoadNow("TestServer");
	server->Get<ClusterContext>().clusterKey = settings.clusterKey;
	server.processId = static_cast<int>(peerCount);
	server.instance = MMOServerInstance::Singleton();
	server.central = server.instance->centralNetworkManager;
	server.map = server.instance->mapNetworkManager;
	server.Spawn().launcher = std::make_shared<PeerLauncher>(*this, server);
	for (NetworkManager *role :
		 std::array<NetworkManager *, 4>{server.central, server.map, &server.Spawn(), &server.Chat()})
		UseLocalNetwork(server, *role);
	return made;
}

TestCluster::Server &TestCluster::Start(std::vector<std::string> arguments)
{
	// The server is returned before it has run a frame, so its role is not up yet; callers wait
	// with RunUntil.
	return static_cast<Server &>(*peers.emplace_back(MakeServer(std::move(arguments))));
}

TestCluster::Server &TestCluster::StartCentral()
{
	return Start({"-startCentralServer"});
}

TestCluster::Server &TestCluster::StartChat()
{
	return Start({"-startChatServer"});
}

TestCluster::Server &TestCluster::StartMapSpawn()
{
	// The maps travel as one argument: Field and Cave become "Field|Cave".
	return Start({"-startMapSpawnServer", "-spawnMaps", fmt::format("{}", fmt::join(settings.maps, "|"))});
}

TestCluster::Server *TestCluster::FindServer(const std::function<bool(Server &)> &matches) const
{
	for (Server *server : Servers())
		if (matches(*server))
			return server;
	return nullptr;
}

TestCluster::Server *TestCluster::CentralServer() const
{
	// Servers are found by the role they are running, not by how they were started, so this is
	// null until the role is up.
	return FindServer([](Server &server) { return server.Central().IsServer(); });
}

TestCluster::Server *TestCluster::ChatServer() const
{
	return FindServer([](Server &server) { return server.Chat().IsServer(); });
}

TestCluster::Server *TestCluster::MapSpawnServer() const
{
	return FindServer([](Server &server) { return server.Spawn().IsServer(); });
}

TestCluster::Server *TestCluster::MapServer(const std::string &mapId) const
{
	// Instance maps are left out, since one may have the same map id as the regular server.
	return FindServer([&](Server &server)
					  { return server.Map().IsServer() && !server.Map().IsInstanceMap() && MapIdOf(server) == mapId; });
}

std::vector<TestCluster::Server *> TestCluster::Instances() const
{
	std::vector<Server *> instances = Servers();
	std::erase_if(instances, [](const Server *server) { return !server->Map().IsInstanceMap(); });
	return instances;
}

std::vector<TestCluster::Server *> TestCluster::Servers() const
{
	return PeersOfType<Server>(peers);
}

bool TestCluster::IsReady() const
{
	const Server *central = CentralServer(), *chat = ChatServer();
	if (!central || !chat || !MapSpawnServer() || chat->Chat().MapServerCount() < std::ssize(settings.maps))
		return false;
	for (const std::string &mapId : settings.maps)
	{
		const Server *server = MapServer(mapId);
		if (!server || !server->Map().CentralLink().IsRegisteredToCentralServer() || !server->Map().IsChatConnected() ||
			!central->Central().mapServerPeersBySceneName.contains(mapId))
			return false;
		for (const std::string &otherId : settings.maps)
		{
			// Each map server must know the others at the ports they really use. With Field and
			// Cave, Field must list Cave and Cave must list Field; comparing ports rejects an
			// entry left from a server that has been replaced.
			const auto &known = server->Map().mapServerConnectionIdsBySceneName;
			const Server *other = MapServer(otherId);
			if (otherId != mapId &&
				(!other || !known.contains(otherId) || known.at(otherId).networkPort != other->Map().Port()))
				return false;
		}
	}
	return true;
}

void TestCluster::Kill(Peer &peer)
{
	*peer.isKilled = true;
	// The flag set above has already silenced the transports. Dropping the pending saves as well
	// keeps the orderly teardown in Remove from writing what a killed process would have lost.
	if (peer.Map().IsServer())
		peer.Do([&] { peer.Map().Saves().Abandon(); });
	// The status a shell reports for a process ended by this signal: 128 + 9 = 137.
	Remove(peer, 128 + SIGKILL);
}

void TestCluster::Quit(Peer &peer)
{
	const auto *server = dynamic_cast<Server *>(&peer);
	Remove(peer, server ? server->Instance().ExitStatus() : 0);
}

void TestCluster::Remove(Peer &peer, int exitStatus)
{
	// Copied out because the server that holds it is destroyed before it is called.
	std::function<void(int)> notifyParent;
	if (const auto *server = dynamic_cast<Server *>(&peer))
	{
		notifyParent = server->notifyParent;
		// Children are only asked to quit here; a later Step removes them, or the destructor does.
		for (Server *child : Servers())
			if (child->parentId == server->processId)
				child->App().Quit();
	}
	// Out of the list first: a map-spawn server looks up its children while it ends.
	const auto entry = std::ranges::find(peers, &peer, &std::unique_ptr<Peer>::get);
	// The peer must be in the list, as the search result is used unchecked. After this method the
	// caller's reference is dangling.
	std::unique_ptr<Peer> ending = std::move(*entry);
	peers.erase(entry);
	ending->App().Quit();
	ending.reset();
	// The destroyed peer may have been the current one, so a living peer takes over before more
	// code runs.
	operatorPeer->App().MakeCurrent();
	if (notifyParent)
		notifyParent(exitStatus);
}

// --- clients

TestCluster::Client &TestCluster::AddClient()
{
	auto &client = static_cast<Client &>(*peers.emplace_back(std::make_unique<Client>(NextPeerSettings())));
	const PeerScope scope(client.App());
	client->scenes.LoadNow("TestClient");
	// Dialogs are collected as text, so a test can check which messages the player would have
	// seen.
	client->Get<UiServices>().showMessageDialog = [&client](const MessageDialog &dialog)
	{ client.dialogs.push_back(dialog.description); };
	GameInstance::Singleton()->defaultControllerPrefab = nullptr;
	// Past the first seconds, in which a time stamp of 0 is recent.
	client.Frames(5, 0.5);
	client.map = MapNetworkManager::Singleton();
	client.central = client.Find<CentralNetworkManager>();
	// The factories must be in place before either manager starts a client.
	UseLocalNetwork(client, client.Map());
	UseLocalNetwork(client, client.Central());
	return client;
}

TestCluster::Client &TestCluster::Add(const std::string &name, const std::string &mapId,
									  const std::function<void(PlayerCharacterData &)> &prepare)
{
	Client &client = AddClient();
	SetIdentity(client, name);
	const PeerScope scope(client.App());
	// The old, unsalted form of the password: the salted one is slow by design.
	Database().AcquireConnection()->Run(
		"INSERT INTO userlogin (id, username, password, email, authType) VALUES (@id, @username, @password, '', 1)",
		{{"@id", client.userId}, {"@username", name}, {"@password", GenericUtils::GetMD5(password)}});
	// The same token is later presented by StartMapClient, so the stored one has to match.
	Database().UpdateAccessToken(client.userId, client.accessToken);
	PlayerCharacterData character =
		QuickStart::MakeCharacter(*client->content.Template<BasePlayerCharacterEntity>(settings.player),
								  *GameInstance::MapInfos().Find(mapId.empty() ? settings.maps.front() : mapId), name);
	// The id is set before `prepare` runs, so the test sees the final character and its changes
	// are what gets stored.
	character.id = client.characterId;
	if (prepare)
		prepare(character);
	Database().CreateCharacter(client.userId, character);
	return client;
}

TestCluster::Client &TestCluster::AddAgain(const std::string &name)
{
	// Makes a second client for an account that Add created. Nothing is inserted; the new token
	// replaces the stored one, so an older client of that name no longer holds the current token.
	Client &client = AddClient();
	SetIdentity(client, name);
	Database().UpdateAccessToken(client.userId, client.accessToken);
	return client;
}

bool TestCluster::BeginEnter(Client &client, const Server *server)
{
	// Without a given server, the stored character decides: its current map leads to the map
	// server. If there is no such character or server, nothing is started and the result is false.
	if (const auto stored = server ? nullptr : StoredCharacter(client))
		server = MapServer(stored->currentMapName);
	if (server)
		StartMapClient(client, MapIdOf(*server), server->Map().Port());
	return server != nullptr;
}

TestCluster::Client &TestCluster::Enter(Client &client, const Server *server)
{
	if (!BeginEnter(client, server) || !RunUntil([&] { return client.Player() != nullptr; }, 40.0f))
		throw std::runtime_error(client.username + " did not enter the world");
	return client;
}

bool TestCluster::ConnectToCentral(Client &client)
{
	CentralNetworkManager &central = client.Central();
	client.Do([&] { central.StartClient("127.0.0.1", centralPort); });
	// Also stops waiting when the client has given up, so a refused connection does not use up the
	// whole time limit.
	RunUntil([&] { return central.IsClientConnected() || !central.IsClient(); });
	return central.IsClientConnected();
}

bool TestCluster::LogIn(Client &client)
{
	CentralNetworkManager &central = client.Central();
	if (!ConnectToCentral(client))
		return false;
	const auto [loginCode, login] = Await<ResponseUserLoginMessage>(
		client, [&](auto done) { central.RequestUserLogin(client.username, password, done); });
	const auto [selectCode, selected] = Await<ResponseSelectCharacterMessage>(
		client, [&](auto done) { central.RequestSelectCharacter(client.characterId, done); });
	// Done before the results are checked, so a failed login leaves no open connection either.
	client.Do([&] { central.StopClient(); });
	if (loginCode != AckResponseCode::Success || selectCode != AckResponseCode::Success)
		return false;
	// The values from the central server replace the ones set locally, so the map client enters
	// with what the login handed out.
	client.userId = login.userId;
	client.accessToken = login.accessToken;
	StartMapClient(client, selected.sceneName, selected.networkPort);
	RunUntil([&] { return client.Player() || !client.Map().IsClient(); }, 40.0f);
	return client.Player() != nullptr;
}

std::vector<TestCluster::Client *> TestCluster::Clients() const
{
	return PeersOfType<Client>(peers);
}

TestCluster::Server *TestCluster::ServerOf(const Client &client) const
{
	return FindServer(
		[&](Server &server)
		{ return server.Map().PlayerCharacters().TryGetPlayerCharacterById(client.characterId) != nullptr; });
}

BasePlayerCharacterEntity *TestCluster::OnServer(const Client &client) const
{
	const Server *server = ServerOf(client);
	return server ? server->Map().PlayerCharacters().TryGetPlayerCharacterById(client.characterId) : nullptr;
}

Shared<PlayerCharacterData> TestCluster::StoredCharacter(const Client &client) const
{
	// Reads the last saved state, which can lag behind the live entity that OnServer returns.
	return Database().ReadCharacter(client.userId, client.characterId);
}

// --- time

void TestCluster::Step(float seconds)
{
	// The clock moves first, so transports polled during the frames already see the new time.
	time += seconds;
	// By index: a map-spawn server adds peers during its frame.
	for (std::size_t i = 0; i < peers.size();)
	{
		Peer &peer = *peers[i];
		if (peer->IsQuitting())
		{
			// Removing the peer moves the next one into this position, so the index stays as it
			// is. With peers A, B and C, removing B at 1 leaves C at 1.
			Quit(peer);
			continue;
		}
		peer.Frame(seconds);
		++i;
	}
	// Waiting here finishes queued database work within the step that caused it, so results do not
	// depend on thread timing.
	if (settings.waitsForJobs)
		for (const Server *server : Servers())
			server->Instance().Database()->Jobs().Wait();
}

void TestCluster::Run(float seconds, float step)
{
	// The tolerance absorbs rounding. A float step of 0.02 is slightly too small, so after 50
	// steps about 0.00000002 of one second is left; without the margin a 51st step would run.
	for (double left = seconds; left > 1e-6; left -= step)
		Step(step);
}

bool TestCluster::RunUntil(const std::function<bool()> &condition, float seconds, float step)
{
	// The condition is checked before the time left, so it may already hold without a step, and
	// success on the very last step still counts.
	for (float left = seconds; !condition(); left -= step)
	{
		if (left <= 0.0f)
			return false;
		Step(step);
	}
	return true;
}

}
