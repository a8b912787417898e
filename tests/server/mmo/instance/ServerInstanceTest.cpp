/*
 * Runs the server scene inside the test process, with switches, a settings file and a launcher
 * that records instead of starting anything. The fixture changes into a temporary folder, and Load
 * writes the settings file there, builds a peer, loads the scene and swaps in the in-process
 * network and the fake launcher. Run then advances the peer in steps of 0.1 s, so delays are
 * counted in simulated time. Network and launcher belong to the fixture and outlive a peer, while
 * the instance pointer holds just until the next Load. The tests play the part of the operating
 * system by calling a launch's onExit and by changing which ports and starts succeed.
 */
#include <fstream>
#include <set>

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "apps/all_classes/AllClasses.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/text/Text.h"
#include "engine/net/transport/LocalTransport.h"
#include "engine/ui/text/Text.h"
#include "engine/ui/widgets/ScrollView.h"
#include "server/database/mysql/MySQLDatabase.h"
#include "server/mmo/central/CentralNetworkManager.h"
#include "server/mmo/chat/ChatNetworkManager.h"
#include "server/mmo/instance/LogGUI.h"
#include "server/mmo/instance/MMOServerInstance.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "server/mmo/spawn/MapSpawnNetworkManager.h"
#include "session/manager/BuildingRegistry.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestPeer.h"

namespace Talvaro::MMO
{

namespace
{

using testing::ElementsAre;
using testing::HasSubstr;

// Records what would have been started.
struct FakeLauncher : MapLauncher
{
	struct Launch
	{
		std::string commandLine;
		std::function<void(int)> onExit;
	};
	std::vector<Launch> launches; // by process id
	std::vector<int> terminated;
	std::set<int> takenPorts;
	bool canStart = true, canProbe = true;

	// The id is the index of the new entry, so launches[id].onExit is the way to end that process.
	// A refused start adds no entry and uses up no id.
	Result<int> Start(const std::vector<std::string> &arguments, std::function<void(int)> onExit) override
	{
		if (!canStart)
			return Failure{"no such file"};
		launches.push_back({fmt::format("{}", fmt::join(arguments, ",")), std::move(onExit)});
		return static_cast<int>(launches.size()) - 1;
	}
	void Terminate(int id) override { terminated.push_back(id); }
	// With canProbe off every port looks taken, whatever takenPorts says.
	bool IsPortFree(int port, bool) override { return canProbe && !takenPorts.contains(port); }
};

// The server scene in a working folder of its own, on an in-process network.
class ServerInstance : public testing::Test
{
protected:
	ServerInstance()
	{
		RegisterAllClasses();
		std::filesystem::create_directory(folder / "config");
		std::filesystem::current_path(folder);
	}
	~ServerInstance() override
	{
		// The peer must end while relative paths still lead to the test's folder. As a member it
		// would otherwise be destroyed after this body, when the working folder has already
		// changed back.
		peer.reset();
		std::filesystem::current_path(previousFolder);
	}

	// Starts afresh with these switches. The text in file becomes the settings file, and an empty
	// string means that there is no such file, which differs from the empty object of the default.
	void Load(const std::string &commandLine, const std::string &file = "{}")
	{
		peer.reset();
		std::filesystem::remove("config/serverConfig.json");
		if (!file.empty())
			std::ofstream("config/serverConfig.json") << file;
		settings.arguments = Split("server " + commandLine, ' ');
		peer.emplace(settings);
		(*peer)->Get<LogFolder>().path = folder.Path();
		(*peer)->scenes.LoadNow("Server");
		instance = MMOServerInstance::Singleton();
		// The factories and the launcher are replaced between loading the scene and the first
		// frame. Capturing this is sound because the fixture outlives the peer.
		for (NetworkManager *role : (*peer)->scenes.All<NetworkManager>())
			role->transportFactory = [this] { return network->MakeTransport(); };
		instance->mapSpawnNetworkManager->launcher = launcher;
	}
	void Run(double seconds) { peer->Run(seconds, 0.1); }
	void StartSpawning()
	{
		// Atlantis is no known map, so two servers are expected from these three names.
		Load("-startCentralServer -startMapSpawnServer -spawnExePath exe -spawnMaps Bellbrook|Atlantis|LarkMeadows "
			 "-spawnMaxInstances 1");
		Run(1.0);
	}
	const std::string &LastLaunch() const { return launcher->launches.back().commandLine; }

	// Member initializers run before the constructor's body, so this still sees the folder from
	// before the change.
	const std::filesystem::path previousFolder = std::filesystem::current_path();
	Application::Settings settings = TestPeer::GameContent();
	TestFolder folder;
	std::shared_ptr<LocalNetwork> network = std::make_shared<LocalNetwork>();
	std::shared_ptr<FakeLauncher> launcher = std::make_shared<FakeLauncher>();
	std::optional<TestPeer> peer;
	MMOServerInstance *instance = nullptr;
};

}

TEST_F(ServerInstance, SwitchesOverrideTheFileAndChooseTheRoles)
{
	// A switch wins over the file: 7000 beats 6500, and -startChatServer beats false. In the
	// fourth row the map role from the command line leaves the file's map-spawn role unused. In
	// the fifth the instance id of the file is ignored, hence the empty brackets. The last row has
	// no role and therefore must leave no log file.
	const struct
	{
		const char *commandLine, *file, *logName;
		int centralPort;
	} cases[] = {
		{"-startCentralServer -startChatServer -centralPort 7000", R"({"centralPort": 6500})", "Log_Central_Chat",
		 7000},
		{"", R"({"centralPort": 6500, "startMapSpawnServer": true})", "Log_MapSpawn", 6500},
		{"-startChatServer", R"({"startChatServer": false, "startCentralServer": false})", "Log_Chat", 6000},
		{"-startMapServer -mapId A -instanceId b1", R"({"startMapSpawnServer": true})", "Log_Map(A) Instance(b1)",
		 6000},
		{"", R"({"startMapServer": true, "mapId": "A", "instanceId": "b1"})", "Log_Map(A) Instance()", 6000},
		{"", "{}", "log", 6000},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.logName);
		Load(c.commandLine, c.file);
		EXPECT_EQ(instance->CacheLogGUI()->logFileName, c.logName);
		EXPECT_EQ(std::filesystem::exists(std::string(c.logName) + ".txt"), instance->HasRole());
		EXPECT_EQ(instance->centralNetworkManager->networkPort, c.centralPort);
		EXPECT_EQ(instance->mapNetworkManager->centralNetworkPort, c.centralPort);
	}

	// The peer of the last row is still loaded, so this is the value without any setting, to
	// compare with the 4 below.
	EXPECT_EQ(instance->mapNetworkManager->Buildings().maxGround, 0);
	Load("-mapMaxConnections 7", R"({"databaseOptionIndex": 1, "useWebSocket": true, "machineAddress": "here",
		"mapMaxGround": 4})");
	EXPECT_EQ(instance->mapNetworkManager->maxConnections, 7);
	EXPECT_EQ(instance->mapNetworkManager->Buildings().maxGround, 4);
	EXPECT_NE(dynamic_cast<MySQLDatabase *>(instance->Database()), nullptr);
	EXPECT_TRUE(instance->chatNetworkManager->useWebSocket);
	EXPECT_EQ(instance->mapSpawnNetworkManager->machineAddress, "here");
}

TEST_F(ServerInstance, AMistakeInTheSettingsEndsTheStartWithOneLine)
{
	std::vector<std::string> problems;
	const LogListener listener(
		[&](LogLevel level, const std::string &line)
		{
			if (level >= LogLevel::Warning)
				problems.push_back(line);
		});
	// Status 1 means that the server must quit, and 0 that it warns at most and carries on. A null
	// line demands that nothing at all is reported. In the row with -spawnMaps no name is a known
	// map, which ends the start, whereas one unknown name among good ones does not.
	const struct
	{
		const char *commandLine, *file, *line;
		int status;
	} cases[] = {
		{"", R"({"clusterKey": "secret" "useWebSocket": true})", "serverConfig.json: line 1", 1},
		{"", "[1]", "serverConfig.json: there is no object", 1},
		{"", R"({"centralPort": "6000"})", "\"centralPort\" in line 1 is a string", 1},
		{"", R"({"databaseOptionIndex": 2})", "\"databaseOptionIndex\" is 0 for SQLite", 1},
		{"-centralPort seven", "{}", "-centralPort needs a number, not \"seven\"", 1},
		{"-centralPort", "{}", "-centralPort needs a value", 1},
		{"-spawnMaps Atlantis|Bellbrok", "{}", "\"Atlantis\"", 1},
		{"-centralprt 7000", "{}", "no switch \"-centralprt\"; did you mean \"-centralPort\"?", 0},
		{"", R"({"clusterkey": "secret"})", "no key \"clusterkey\"; did you mean \"clusterKey\"?", 0},
		{"", "", "There is no ./config/serverConfig.json in /", 0},
		{"-batchmode -nographics -tableScript x", R"({"startMapServer": false})", nullptr, 0},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(fmt::format("{} {}", c.commandLine, c.file));
		problems.clear();
		// The added switch gives the server a role to start, so a mistake has something to
		// prevent.
		Load(fmt::format("-startMapSpawnServer {}", c.commandLine), c.file);
		Run(0.1);
		EXPECT_EQ(instance->ExitStatus(), c.status);
		EXPECT_EQ((*peer)->IsQuitting(), c.status != 0);
		if (c.line)
			EXPECT_THAT(problems, testing::Contains(HasSubstr(c.line)));
		else
			EXPECT_THAT(problems, testing::IsEmpty());
	}
}

TEST_F(ServerInstance, LogKeepsEverythingInItsFileAndTheLatestOnScreen)
{
	settings.hasGraphics = true;
	Load("-startChatServer");
	Run(0.5);
	LogGUI &log = *instance->CacheLogGUI();
	LogWarning("[Bees] swarm");
	for (int i = 0; i < 19; ++i)
		LogInfo("line {}", i);
	EXPECT_EQ(log.LogList().front().logText, "[Bees] swarm");
	EXPECT_EQ(log.LogList().front().logColor, Color(1, 1, 0, 1));
	LogError("[Bees] gone");
	peer->Frame();
	const auto labels = log.logArea->Self().GetAllInChildren<Text>();
	ASSERT_EQ(labels.size(), 20u);
	EXPECT_EQ(labels.front()->GetText(), "[No Tag] line 0");

	// Once disabled, the log must not write either: the file still has to end with the error. It
	// also still holds the warning that has left the screen.
	log.SetEnabled(false);
	LogInfo("unheard");
	std::ifstream file("Log_Chat.txt");
	const std::string text(std::istreambuf_iterator<char>(file), {});
	EXPECT_THAT(text, testing::StartsWith("\n\n -- Log Start: "));
	EXPECT_THAT(text, HasSubstr("(Warning) [Bees]swarm\n\n(Log) [No Tag]line 0\n\n"));
	EXPECT_THAT(text, testing::EndsWith("(Error) [Bees]gone\n\n"));
}

TEST_F(ServerInstance, KeepsOneServerRunningForEachMap)
{
	// Bellbrook gets 8001, and LarkMeadows skips the taken 8002 and gets 8003.
	launcher->takenPorts = {8002};
	StartSpawning();
	auto &launches = launcher->launches;
	ASSERT_EQ(launches.size(), 2u);
	EXPECT_EQ(LastLaunch(), "exe,-batchmode,-nographics,-mapId,LarkMeadows,-centralAddress,127.0.0.1,-centralPort,6000,"
							"-machineAddress,127.0.0.1,-mapPort,8003,-startMapServer");

	// A server that ends so soon is replaced after a delay, between 4.5 and 5.5 s here, and gets
	// its port 8003 back.
	launches[1].onExit(1); // right after its start
	Run(4.5);
	EXPECT_EQ(launches.size(), 2u);
	Run(1.0);
	ASSERT_EQ(launches.size(), 3u);
	EXPECT_THAT(LastLaunch(), testing::ContainsRegex("LarkMeadows.*8003"));

	Run(5.0);
	// Bellbrook's server has run for more than 11 s by now, so its replacement must come within a
	// single frame.
	launches[0].onExit(137);
	Run(0.1);
	ASSERT_EQ(launches.size(), 4u);
	EXPECT_THAT(LastLaunch(), testing::ContainsRegex("Bellbrook.*8001"));

	// One map ends while the central server is away. Only that one is started after the reconnection.
	instance->centralNetworkManager->StopServer();
	Run(1.0);
	launches[2].onExit(137);
	instance->StartCentralServer();
	Run(12.0);
	ASSERT_EQ(launches.size(), 5u);

	// The servers of an earlier run end after the next has begun.
	instance->mapSpawnNetworkManager->StopServer();
	// Ids 3 and 4 are the servers still running for Bellbrook and LarkMeadows. The ones that have
	// already exited must not be terminated again.
	EXPECT_THAT(launcher->terminated, ElementsAre(3, 4));
	instance->StartMapSpawnServer();
	Run(1.0);
	ASSERT_EQ(launches.size(), 7u);
	launches[0].onExit(0); // has the spawn id of a new one
	Run(6.0);
	EXPECT_EQ(launches.size(), 7u);

	// For a while no port seems free, as when the process is out of file descriptors.
	launcher->canProbe = false;
	// The restart comes due while no port can be found. It has to be tried again later, and yield
	// exactly one launch once ports are free.
	launches[6].onExit(137);
	Run(6.0);
	launcher->canProbe = true;
	Run(6.0);
	EXPECT_EQ(launches.size(), 8u);
}

TEST_F(ServerInstance, StartsAnInstanceOnRequestAndOnlyOnce)
{
	using Error = ResponseSpawnMapMessage::Error;
	StartSpawning();
	CentralNetworkManager &central = *instance->centralNetworkManager;
	// The rows build on each other. The failed start of a1 must not use up the single instance
	// allowed, since the same request succeeds next, and then a2 is one too many. An id with a
	// quote, a space and a switch is refused before it can reach a command line.
	const struct
	{
		const char *mapId, *instanceId;
		bool canStart;
		Error error;
	} cases[] = {
		{"", "a1", true, Error::EmptySceneName},
		{"Atlantis", "a1", true, Error::EmptySceneName},
		{"EmberCaverns", "", true, Error::Unauthorized},
		{"EmberCaverns", "a\" -startMapSpawnServer", true, Error::Unauthorized},
		{"EmberCaverns", "a1", false, Error::CannotExecute},
		{"EmberCaverns", "a1", true, Error::None},
		{"EmberCaverns", "a2", true, Error::NotReady}, // one too many
	};
	std::size_t started = launcher->launches.size();
	for (const auto &c : cases)
	{
		SCOPED_TRACE(fmt::format("{} {}", c.mapId, c.instanceId));
		launcher->canStart = c.canStart;
		// Stays empty if no reply comes within the 0.5 s, and then equals no error code, not even
		// None.
		std::optional<Error> answer;
		central.RequestSpawnMap(central.mapSpawnServerPeers.begin()->first, c.mapId, c.instanceId,
								[&](AckResponseCode, const ResponseSpawnMapMessage &response)
								{ answer = response.error; });
		Run(0.5);
		EXPECT_EQ(answer, c.error);
		started += c.error == Error::None;
		ASSERT_EQ(launcher->launches.size(), started);
	}
	// The two maps hold 8001 and 8002, so 8003 shows that the failed start has given its port
	// back.
	EXPECT_THAT(LastLaunch(), testing::ContainsRegex("-mapId,EmberCaverns,-instanceId,a1,.*8003"));
	// Unlike the server of a listed map, an instance that ends is not started again. Its place
	// becomes free, so a3 is accepted below.
	launcher->launches.back().onExit(0);
	Run(6.0);
	EXPECT_EQ(launcher->launches.size(), 3u);

	central.RequestSpawnMap(central.mapSpawnServerPeers.begin()->first, "EmberCaverns", "a3", [](auto, auto &) {});
	Run(0.5);
	EXPECT_THAT(LastLaunch(), HasSubstr("-instanceId,a3"));
}

}
