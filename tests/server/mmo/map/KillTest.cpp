// Nothing is made and nothing is lost: bots trade without a pause while servers, clients and the database are killed.

#include <chrono>
#include <csignal>
#include <random>
#include <thread>

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "character/records/PlayerCharacterDataExtension.h"
#include "core/game/GameInstance.h"
#include "core/maps/BaseMapInfo.h"
#include "engine/core/text/Log.h"
#include "tests/server/mmo/map/TradingBot.h"
#include "tests/server/mmo/spawn/ProcessCluster.h"
#include "tests/support/MariaDbServer.h"
#include "tests/support/RunLength.h"
#include "tests/support/TestCluster.h"
#include "world/player/PlayerProgression.h"

namespace Talvaro::MMO
{

namespace
{

constexpr float killRunStep = 0.1f; // seconds

// The servers of a run, as peers or as processes.
class KillableServers
{
public:
	// The values index the victims in PeerServers::Kill and the switches in ProcessServers, so the
	// order must match in all three places.
	enum Role
	{
		Central,
		Chat,
		MapSpawn,
		Map, // or an instance
	};

	virtual ~KillableServers() = default;
	// Starts central, chat and map-spawn server unless they run.
	virtual void Revive() = 0;
	// Returns false if no such server runs.
	virtual bool Kill(Role role, std::mt19937 &random) = 0;
	virtual int CentralPort() const = 0;
	virtual int MapPort(const std::string &mapId) const = 0; // 0 if unknown
	virtual void Connect(TestCluster::Client &client) {}     // chooses its transport
	virtual float Pace() { return killRunStep; }             // returns the length of the next frame
};

class PeerServers final : public KillableServers
{
public:
	explicit PeerServers(TestCluster &owner) : cluster(owner) {}

	void Revive() override
	{
		if (!cluster.CentralServer())
			cluster.StartCentral();
		if (!cluster.ChatServer())
			cluster.StartChat();
		if (!cluster.MapSpawnServer())
			cluster.StartMapSpawn();
	}
	bool Kill(Role role, std::mt19937 &random) override
	{
		// Servers that aren't serving a map, or not yet, can't be chosen. The test for an empty
		// list also avoids a division by zero. The whole array is built whatever the role, so a
		// random number is drawn whenever a map server runs.
		std::vector<TestCluster::Server *> maps = cluster.Servers();
		std::erase_if(maps, [](const auto *server) { return !server->Map().IsServer(); });
		TestCluster::Server *const victims[] = {cluster.CentralServer(), cluster.ChatServer(), cluster.MapSpawnServer(),
												maps.empty() ? nullptr : maps[random() % maps.size()]};
		if (victims[role])
			cluster.Kill(*victims[role]);
		return victims[role] != nullptr;
	}
	int CentralPort() const override { return TestCluster::centralPort; }
	int MapPort(const std::string &mapId) const override
	{
		const TestCluster::Server *server = cluster.MapServer(mapId);
		return server ? server->Map().Port() : 0;
	}

private:
	TestCluster &cluster;
};

class ProcessServers final : public KillableServers
{
public:
	// The name and the text of the database's configuration file.
	ProcessServers(const std::string &configName, const std::string &config)
		: processes(fmt::format(R"("databaseOptionIndex": {}, "spawnMaps": ["Field", "Island"],)",
								configName.starts_with("mySql") ? 1 : 0))
	{
		// Field and Island are in spawnMaps and so run permanently. Cave is left out of that list
		// and is entered as an instance.
		TestPeer::Files files = Market::Files();
		for (const auto &[map, startZ] : {std::pair{"Field", 0}, {"Island", 20}, {"Cave", 40}})
			files.emplace_back(
				fmt::format("maps/{}.json", map),
				fmt::format(R"({{"class": "MapInfo", "scene": "{}Scene", "startPosition": [0, 0, {}]}})", map, startZ));
		processes.UseContent(files, Market::gameOverrides);
		processes.Write("config/" + configName, config);
	}

	// Map servers aren't started here, as that is the work of the map-spawn server.
	void Revive() override
	{
		for (const char *role : {switches[Central], switches[Chat], switches[MapSpawn]})
			if (!processes.Find(role))
				processes.Start({role});
	}
	bool Kill(Role role, std::mt19937 &random) override
	{
		// A role is recognised by its switch within the command line. This works because
		// "-startMapServer" is not a part of "-startMapSpawnServer".
		std::vector<int> ids;
		for (const auto &[id, commandLine] : processes.Running())
			if (commandLine.find(switches[role]) != commandLine.npos)
				ids.push_back(id);
		return !ids.empty() && kill(ids[random() % ids.size()], SIGKILL) == 0;
	}
	int CentralPort() const override { return processes.CentralPort(); }
	int MapPort(const std::string &mapId) const override
	{
		// The arguments are separated by null characters, and with one on both sides the map's
		// name matches just as a whole argument. The sizeof is 9, eight characters and the
		// terminator, which skips the switch and its separator. From "-mapPort", null, "8001",
		// null, stoi reads 8001 and stops at the next null.
		for (const auto &[id, commandLine] : processes.Running())
			if (const auto port = commandLine.find("-mapPort");
				port != commandLine.npos && commandLine.find('\0' + mapId + '\0') != commandLine.npos)
				return std::stoi(commandLine.substr(port + sizeof "-mapPort"));
		return 0;
	}
	// These servers live in other processes, so the clients need real sockets.
	void Connect(TestCluster::Client &client) override
	{
		client.Map().transportFactory = client.Central().transportFactory = [] { return MakeUdpTransport(3.0); };
	}
	// Keeps the frames in step with real time, which the processes follow. After a slow frame the
	// sleep returns at once, and the result is the time that has really passed, which can exceed
	// killRunStep.
	float Pace() override
	{
		std::this_thread::sleep_until(frameTime + std::chrono::duration<float>(killRunStep));
		const auto previous = std::exchange(frameTime, std::chrono::steady_clock::now());
		return std::chrono::duration<float>(frameTime - previous).count();
	}

private:
	static constexpr const char *switches[] = {"-startCentralServer", "-startChatServer", "-startMapSpawnServer",
											   "-startMapServer"}; // by Role

	ProcessCluster processes;
	std::chrono::steady_clock::time_point frameTime = std::chrono::steady_clock::now();
};

// A player who logs in again whenever they are out, trades and travels. They keep the time in a hotkey, which shows how
// much of their play a kill has undone.
class RestlessPlayer
{
public:
	struct Totals
	{
		int entries = 0, instanceEntries = 0;
		double secondsInWorld = 0.0, longestLoss = 0.0;
	};

	// The number decides everything about the bot: odd ones begin on Island and even ones on
	// Field, and it seeds both the travelling and the trading.
	RestlessPlayer(TestCluster &owner, KillableServers &killable, Totals &sums, int number)
		: cluster(owner), servers(killable), totals(sums),
		  client(&cluster.Add(fmt::format("Bot{}", number), number % 2 ? "Island" : "Field",
							  [number](PlayerCharacterData &character) { Market::Equip(character, number); })),
		  random(number), bot(number)
	{
		servers.Connect(*client);
	}

	bool IsInWorld() const { return client->Player() != nullptr; }
	// With zero as the last seen time, the next entry can't count as a loss. Used while the
	// database is down.
	void ForgetTime() { seenTime = 0.0; }

	// The successor takes over the account, token and character, as a player would who starts the
	// game again after a crash. The pointer is moved to it in the same expression that hands the
	// old client to the cluster to be killed.
	void Kill()
	{
		TestCluster::Client &next = cluster.AddClient();
		std::tie(next.username, next.userId, next.accessToken, next.characterId) =
			std::tie(client->username, client->userId, client->accessToken, client->characterId);
		servers.Connect(next);
		cluster.Kill(*std::exchange(client, &next));
	}

	void Update(bool isPlaying, float elapsed)
	{
		const PeerScope scope(client->App());
		BasePlayerCharacterEntity *player = client->Player();
		if (!player)
			return LogIn();
		// A character that has never stored the time has no such hotkey and counts as 0.
		const int index = IndexOfHotkey(*player, "time");
		const double time = index < 0 ? 0.0 : std::stod(player->Hotkeys()[index]->relateId);
		// A different entity means that the player has entered a map. OnEntered compares with the
		// old seenTime, so it must run before the assignment below: with 12.3 seen and 11.0
		// stored, 1.3 s were lost.
		if (std::exchange(lastPlayer, player) != player)
			OnEntered(time);
		seenTime = time;
		if (!isPlaying)
			return;
		totals.secondsInWorld += elapsed;
		// Capped, so that a slow real frame doesn't advance the stored time by a jump that would
		// later look like a long loss.
		playTime += std::min(elapsed, killRunStep);
		player->Progression().RequestAssignHotkey("time", HotkeyType::None, std::to_string(playTime));

		const std::string here = MapNetworkManager::CurrentMapInfo()->Id();
		// Rolled once a frame, so at 0.1 s a frame a bot leaves the Cave after about 4 s on
		// average, and changes between Field and Island after about 10 s. From the Cave the way
		// leads to Field.
		if (random() % (here == "Cave" ? 40 : 100) == 0)
			Market::TalkTo(*player, here == "Field" ? "ToIsland" : "ToField");
		else if (random() % RunLength(200, 2000) == 0 && here != "Cave")
			Market::TalkTo(*player, "ToCave");
		else
			bot.Step(*player);
	}

private:
	// Runs for travel as well as for a new login, so both count as entries. The time goes on from
	// what the server had stored, not from what was last sent.
	void OnEntered(double storedTime)
	{
		++totals.entries;
		totals.instanceEntries += MapNetworkManager::CurrentMapInfo()->Id() == "Cave";
		totals.longestLoss = std::max(totals.longestLoss, seenTime - storedTime);
		playTime = storedTime;
	}

	// Through the central server; while that can't help, straight to the map with the last token.
	void LogIn()
	{
		// Called in each frame out of the world, so it takes one step at a time. A connection
		// attempt opens a window of 1.5 s, and hasAsked allows one request in it. If there is no
		// connection by its end, or the connection drops before anything was asked, the stored map
		// is tried instead.
		CentralNetworkManager &central = client->Central();
		if (client->Map().IsClient())
			return;
		if (!central.IsClient() && cluster.Time() >= retryTime)
		{
			central.StartClient("127.0.0.1", servers.CentralPort());
			retryTime = cluster.Time() + 1.5;
			hasAsked = false;
		}
		else if (central.IsClientConnected() && !std::exchange(hasAsked, true))
			central.RequestValidateAccessToken(client->userId, client->accessToken,
											   [this](AckResponseCode code, const auto &response)
											   {
												   // An error means that the server answered but
												   // refused the token, so the password is sent. Other
												   // failures go on to the stored map through
												   // OnLoggedIn.
												   if (code == AckResponseCode::Error)
													   SendPassword();
												   else
													   OnLoggedIn(code, response.accessToken);
											   });
		else if (!central.IsClientConnected() && central.IsClient() && cluster.Time() >= retryTime)
			EnterStoredMap();
		else if (!central.IsClient() && !std::exchange(hasAsked, true))
			EnterStoredMap();
	}
	void SendPassword()
	{
		client->Central().RequestUserLogin(client->username, TestCluster::password,
										   [this](AckResponseCode code, const auto &response)
										   { OnLoggedIn(code, response.accessToken); });
	}
	void OnLoggedIn(AckResponseCode code, const std::string &accessToken)
	{
		if (code != AckResponseCode::Success)
			return EnterStoredMap();
		// Kept before the character is chosen, because Enter passes it to the map server and the
		// next login begins with it.
		client->accessToken = accessToken;
		client->Central().RequestSelectCharacter(client->characterId,
												 [this](AckResponseCode selected, const auto &response)
												 {
													 if (selected == AckResponseCode::Success)
														 Enter(response.networkPort);
													 else
														 EnterStoredMap();
												 });
	}
	void EnterStoredMap()
	{
		// Reads the character's map straight from the database, which may itself have been killed.
		// Port 0 then still ends the central connection, so LogIn can begin again.
		try
		{
			Enter(servers.MapPort(cluster.StoredCharacter(*client)->currentMapName));
		}
		catch (const DatabaseError &)
		{
			Enter(0);
		}
	}
	void Enter(int port)
	{
		// Must come before the check of the port: LogIn opens a new connection only once the
		// central client has stopped.
		client->Central().StopClient();
		MapNetworkManager &map = client->Map();
		if (port == 0 || map.IsClient())
			return;
		map.clientUserId = client->userId;
		map.clientAccessToken = client->accessToken;
		map.clientCharacterId = client->characterId;
		map.StartClient("127.0.0.1", port);
	}

	TestCluster &cluster;
	KillableServers &servers;
	Totals &totals;
	TestCluster::Client *client;
	std::mt19937 random;
	Market::TradingBot bot;
	Ref<BasePlayerCharacterEntity> lastPlayer;
	double playTime = 0.0, seenTime = 0.0; // seconds in the world: as sent, and as the server has confirmed
	double retryTime = 0.0;
	bool hasAsked = false;
};

struct KillRunKind
{
	const char *name;
	bool hasProcesses, hasMariaDb;
};

class KillRun : public testing::TestWithParam<KillRunKind>
{
};

}

TEST_P(KillRun, MakesAndLosesNothing)
{
	const KillRunKind kind = GetParam();
	if ((kind.hasProcesses || kind.hasMariaDb) && !IsLongRun())
		GTEST_SKIP() << "slow: set TALVARO_TEST_LONG";
	// The variable overrides the number of kills but not the number of bots.
	const char *wantedKills = std::getenv("TALVARO_TEST_KILLS");
	const int kills = wantedKills ? std::stoi(wantedKills) : RunLength(8, 300), botCount = RunLength(4, 40);

	// Servers are left to Revive, so the first start takes the same path as the ones after a kill.
	TestCluster::Settings settings{.startsServers = false,
								   .files = Market::Files(),
								   .gameOverrides = Market::gameOverrides,
								   .silenceTimeout = 0.5};
	std::pair<std::string, std::string> databaseConfig;
	if (kind.hasMariaDb)
	{
		MariaDbServer &mariaDb = MariaDbServer::Get();
		const std::string name = mariaDb.MakeDatabase();
		mariaDb.End(SIGTERM);
		mariaDb.Start();
		settings.database = fmt::format(R"("MySQLDatabase": {{"configPath": "", "address": "{}", "dbName": "{}"}})",
										mariaDb.socket, name);
		// Names the same database as above, in the form of the servers' own configuration file.
		// The test counts directly in the database that the processes write to.
		databaseConfig = {"mySqlConfig.json",
						  fmt::format(R"({{"mySqlAddress": "{}", "mySqlDbName": "{}"}})", mariaDb.socket, name)};
	}
	else
	{
		const std::string path = fmt::format("{}/{}.sqlite3", WorkFolder(), kind.name);
		settings.database = fmt::format(R"("SQLiteDatabase": {{"configPath": "", "dbPath": "{}"}})", path);
		databaseConfig = {"sqliteConfig.json", fmt::format(R"({{"sqliteDbPath": "{}"}})", path)};
	}
	std::vector<std::unique_ptr<RestlessPlayer>> players; // outlive their peers, whose callbacks name them
	RestlessPlayer::Totals totals;
	TestCluster cluster(settings);
	std::unique_ptr<KillableServers> servers;
	if (kind.hasProcesses)
		servers = std::make_unique<ProcessServers>(databaseConfig.first, databaseConfig.second);
	else
		servers = std::make_unique<PeerServers>(cluster);
	std::vector<std::string> guildMembers;
	for (int i = 0; i < botCount; ++i)
	{
		players.push_back(std::make_unique<RestlessPlayer>(cluster, *servers, totals, i));
		// With four bots, 0, 1 and 3 are listed and 2 is not.
		if (i % 3 != 2) // the others found their own
			guildMembers.push_back(fmt::format("IdBot{}", i));
	}
	Market::Open(cluster.Database(), guildMembers);
	const auto count = [&]
	{
		const PeerScope scope(cluster.Operator().App());
		return Market::Count(cluster.Database());
	};
	const Market::Ledger start = count();

	bool isDatabaseDown = false;
	// Advances bots and cluster frame by frame until the time is up or isDone agrees. An empty
	// isDone is tested first, since calling it would throw.
	const auto run = [&](double seconds, bool isPlaying, const std::function<bool()> &isDone = {})
	{
		for (const double end = cluster.Time() + seconds; cluster.Time() < end && !(isDone && isDone());)
		{
			const float step = servers->Pace();
			for (const auto &player : players)
			{
				player->Update(isPlaying, step);
				// Repeated in every frame of the outage, because Update sets the seen time anew.
				if (isDatabaseDown)
					player->ForgetTime();
			}
			cluster.Run(step, step);
		}
	};
	const auto haveAllMet = [&] { return std::ranges::all_of(players, &RestlessPlayer::IsInWorld); };
	servers->Revive();
	run(120.0, false, haveAllMet);
	ASSERT_TRUE(haveAllMet());

	// A fixed seed, so the choice of victims and pauses doesn't vary by itself from run to run.
	std::mt19937 random(7);
	// Of 11 rolls, 0 to 6 pick a server, four of them a map server. Roll 7 picks MariaDB where it
	// is used, and the rest a client. Returns false if there was nothing to kill, such as a
	// database that is already down.
	const auto killOne = [&]
	{
		using Role = KillableServers::Role;
		constexpr Role roles[] = {Role::Map, Role::Central,  Role::Map, Role::Chat,
								  Role::Map, Role::MapSpawn, Role::Map};
		const auto roll = random() % 11;
		if (roll < std::size(roles))
			return servers->Kill(roles[roll], random);
		if (roll == 7 && kind.hasMariaDb)
			return !std::exchange(isDatabaseDown, true) && (MariaDbServer::Get().End(SIGKILL), true);
		players[random() % players.size()]->Kill();
		return true;
	};
	for (int i = 0; i < kills; ++i)
	{
		// Plays for 0.5 to 4.4 s, so that kills fall at varied points of trades, saves and travel.
		run(0.5 + static_cast<double>(random() % 40) / 10.0, true);
		// One time in five there are two victims. A false result subtracts 0, so the loop rolls
		// again until enough have been killed.
		for (int victims = random() % 5 == 0 ? 2 : 1; victims > 0;)
			victims -= killOne();
		run(0.5, true);
		// The flag stays set for another second after the restart, so that entries which fall back
		// to a state from before the outage aren't counted as losses.
		if (isDatabaseDown)
		{
			MariaDbServer::Get().Start();
			run(1.0, true);
			isDatabaseDown = false;
		}
		servers->Revive();
		// The database is consistent at every moment, not only at rest.
		ASSERT_EQ(count(), start) << "after kill " << i;
	}

	// Up to 24 rounds of 5 s, two minutes in all. Reviving between rounds helps if a server is
	// gone when the kills are over.
	for (int i = 0; i < 24 && !haveAllMet(); ++i)
	{
		run(5.0, false, haveAllMet);
		servers->Revive();
	}
	EXPECT_TRUE(haveAllMet());
	// Lets what is still under way settle before the final count.
	run(3.0, false);
	EXPECT_EQ(count(), start);
	// Besides the 2 s: a frame of the bot and one of the server. Processes also take real time to write.
	EXPECT_LE(totals.longestLoss, kind.hasProcesses ? 2.5 : 2.25);
	// Everyone had entered once before the first kill, so more entries than bots show that players
	// did come back or travel.
	EXPECT_GT(totals.entries, botCount);
	fmt::print("{} kills, {} entries ({} into instances), {:.0f} of {:.0f} player seconds in the world, "
			   "longest loss {:.2f} s\n",
			   kills, totals.entries, totals.instanceEntries, totals.secondsInWorld, cluster.Time() * botCount,
			   totals.longestLoss);
	const std::string atEnd = testing::PrintToString(count());
	// If the text has no "; gems", find returns npos and the whole ledger is printed.
	fmt::print("{}\n", atEnd.substr(0, atEnd.find("; gems")));
}

// The name serves as the test's suffix and as the SQLite file's name, so it must be unique and
// hold only characters that a test name allows. Without a long run the first kind is the only one
// not skipped.
INSTANTIATE_TEST_SUITE_P(Each, KillRun,
						 testing::Values(KillRunKind{"PeersOnSQLite", false, false},
										 KillRunKind{"PeersOnMariaDB", false, true},
										 KillRunKind{"ProcessesOnSQLite", true, false},
										 KillRunKind{"ProcessesOnMariaDB", true, true}),
						 [](const auto &info) { return std::string(info.param.name); });

}
