#pragma once

#include <cstdlib>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "character/records/PlayerCharacterData.h"
#include "engine/net/transport/LocalTransport.h"
#include "server/database/sql/SqlDatabase.h"
#include "server/mmo/central/CentralNetworkManager.h"
#include "server/mmo/chat/ChatNetworkManager.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "session/manager/PlayerRegistry.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestPeer.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

class MapSpawnNetworkManager;
class MMOServerInstance;

// A whole cluster in one process, with the game's content and one SQLite file. Each server is a peer that is started
// from a command line, and the map-spawn server starts peers in place of processes. It opens no port, and its time only
// advances in Run. Link cluster_support.
//
//   TestCluster cluster;
//   auto &ada = cluster.Join("Ada"), &bo = cluster.Join("Bo", "Island");
//   ada.Do([&] { ada.Player()->Items().RequestUseItem(0); });
//   cluster.Run(0.5f);
//   cluster.Kill(*cluster.MapServer("Field"));
//
// It adds three flat maps, 200 m wide with the ground at height 0: "Field" (start 0, 0, 0), "Island" (0, 0, 20) and
// "Cave" (0, 0, 40).
class TestCluster
{
public:
	static constexpr int centralPort = 6000, chatPort = 6003;
	static constexpr const char *password = "secret"; // of the accounts that Add makes

	struct Settings
	{
		std::vector<std::string> maps = {"Field", "Island"}; // spawned at the start; the game's own work too
		bool startsServers = true;                           // otherwise there is no peer until Start...
		std::string player = "HumanMale";                    // the template of new characters
		TestPeer::Files files = {};                          // more content
		std::string gameOverrides = {}; // for the game instance: R"("GameInstance.localChatDistance": 5)"
		LinkConditions link = {};       // of every link; can be changed later: cluster.Link()
		double silenceTimeout = 0.0;    // seconds until a kill is noticed, twice that by servers; UDP has 9
		std::string clusterKey = {};
		// A new database on MariaDbServer in place of SQLite. TALVARO_TEST_MARIADB=1 runs every test that way.
		bool usesMariaDb = std::getenv("TALVARO_TEST_MARIADB") != nullptr;
		std::string database = {}; // its component in place of SQLite: R"("MySQLDatabase": {"configPath": "", ...})"
		// Each frame waits for its database jobs, so that a busy machine causes no timeouts.
		bool waitsForJobs = true;
	};

	class Peer : public TestPeer
	{
	public:
		using TestPeer::TestPeer;
		virtual ~Peer() = default;

		std::string address = "127.0.0.1"; // that others see of the links it opens from now on

		// Runs `action` with this peer as the current one, as all game code requires.
		template <class F> decltype(auto) Do(F &&action)
		{
			const PeerScope scope(App());
			return action();
		}
		// Every peer has both. They are servers or clients, or idle.
		CentralNetworkManager &Central() const { return *central; }
		MapNetworkManager &Map() const { return *map; }

	private:
		friend class TestCluster;
		Ref<CentralNetworkManager> central;
		Ref<MapNetworkManager> map;
		std::shared_ptr<bool> isKilled = std::make_shared<bool>(false);
	};

	class Server : public Peer
	{
	public:
		using Peer::Peer;

		MMOServerInstance &Instance() const { return *instance; }
		MapSpawnNetworkManager &Spawn() const;
		ChatNetworkManager &Chat() const;

	private:
		friend class TestCluster;
		Ref<MMOServerInstance> instance;
		int processId = 0, parentId = 0;
		std::function<void(int status)> notifyParent;
	};

	// A player's game without windows.
	class Client : public Peer
	{
	public:
		using Peer::Peer;

		std::string username, userId, accessToken, characterId;
		std::vector<std::string> dialogs; // the descriptions of the message dialogs shown so far

		// Its own character; null while that is not in the world.
		BasePlayerCharacterEntity *Player() const { return Map().PlayerCharacters().owningCharacter; }
	};

	TestCluster() : TestCluster(Settings{}) {}
	// Returns once all maps are ready.
	explicit TestCluster(Settings settings);
	~TestCluster();

	LinkConditions &Link() { return *link; }
	bool &WaitsForJobs() { return settings.waitsForJobs; }
	double Time() const { return time; }
	// A connection of the test's own, for blocking calls.
	SqlDatabase &Database() const;
	// Until MendSaves, every save that writes a character, or this one, fails after its operations have run.
	void BreakSaves(const std::string &characterId = {});
	void MendSaves();
	// A peer without a role, for code that needs the game's data.
	Peer &Operator() const { return *operatorPeer; }

	// --- Servers. They listen a few frames after their start. Look-ups return null for one that is not running.
	Server &Start(std::vector<std::string> arguments);
	Server &StartCentral();
	Server &StartChat();
	Server &StartMapSpawn();
	Server *CentralServer() const;
	Server *ChatServer() const;
	Server *MapSpawnServer() const;
	Server *MapServer(const std::string &mapId) const; // never an instance
	std::vector<Server *> Instances() const;
	std::vector<Server *> Servers() const;
	// Whether each of the maps has registered, knows the others and is linked to the chat server.
	bool IsReady() const;

	// Both invalidate the reference. A killed peer saves nothing and says no goodbye. The map servers of a map-spawn
	// server end after it.
	void Kill(Peer &peer);
	void Quit(Peer &peer);

	// --- Clients.
	// A client without an account.
	Client &AddClient();
	// A client with an account, a valid token and a character on the given map or the first, all written straight into
	// the database. `prepare` may change the character before it is stored.
	Client &Add(const std::string &name, const std::string &mapId = {},
				const std::function<void(PlayerCharacterData &)> &prepare = {});
	// A new game of a player, for example after Kill.
	Client &AddAgain(const std::string &name);
	// Connects straight to a map server, by default that of the character's stored map, and does not wait. False if it
	// is not running.
	bool BeginEnter(Client &client, const Server *server = nullptr);
	// The same, and runs until the character is in the world; throws if it does not get there.
	Client &Enter(Client &client, const Server *server = nullptr);
	Client &Join(const std::string &name, const std::string &mapId = {}) { return Enter(Add(name, mapId)); }
	// The way of a real client, through the central server: log in with the password, select the character, enter.
	// False if a step fails.
	bool LogIn(Client &client);
	bool ConnectToCentral(Client &client);
	std::vector<Client *> Clients() const;

	// The map server that has this client's character, and its entity there; null if there is none.
	Server *ServerOf(const Client &client) const;
	BasePlayerCharacterEntity *OnServer(const Client &client) const;
	Shared<PlayerCharacterData> StoredCharacter(const Client &client) const;

	// For links of a test's own, from this peer.
	std::unique_ptr<Transport> MakeTransport(const Peer &peer);

	// --- Time.
	// Advances all peers in turn.
	void Run(float seconds, float step = 1.0f / 30.0f);
	// Runs until the condition holds. Returns false on timeout.
	bool RunUntil(const std::function<bool()> &condition, float seconds = 30.0f, float step = 1.0f / 30.0f);

	// Runs until a request is answered:
	//   auto [code, response] = cluster.Await<ResponseCharactersMessage>(ada, [&](auto done) {
	//   ada.Central().RequestCharacters(done); });
	template <class Response>
	std::pair<AckResponseCode, Response> Await(Peer &peer, const std::function<void(ResponseCallback<Response>)> &send)
	{
		const auto result = std::make_shared<std::pair<AckResponseCode, Response>>();
		peer.Do(
			[&] {
				send([result](AckResponseCode code, const Response &response) { *result = {code, response}; });
			});
		RunUntil([&] { return result->first != AckResponseCode::Default; }, 35.0f);
		return *result;
	}

private:
	class PeerLauncher;

	TestPeer::Files WithFixtureFiles(TestPeer::Files files) const;
	Application::Settings NextPeerSettings();
	std::unique_ptr<Server> MakeServer(std::vector<std::string> arguments);
	void UseLocalNetwork(Peer &peer, NetworkManager &manager);
	Server *FindServer(const std::function<bool(Server &)> &matches) const;
	void Remove(Peer &peer, int exitStatus);
	void Step(float seconds);

	Settings settings;
	TestFolder folder;
	Application::Settings content;
	std::shared_ptr<LinkConditions> link;
	std::shared_ptr<LocalNetwork> network = std::make_shared<LocalNetwork>();
	std::unique_ptr<Server> operatorPeer;
	std::vector<std::unique_ptr<Peer>> peers;
	std::uint32_t peerCount = 0, transportCount = 0;
	double time = 0.0;
};

}
