#include <algorithm>
#include <array>

#include <gmock/gmock.h>

#include "core/maps/BaseMapInfo.h"
#include "core/maps/WarpPortalDatabase.h"
#include "server/database/mysql/MySQLConnection.h"
#include "session/social/ChatRouter.h"
#include "tests/server/mmo/spawn/ProcessCluster.h"
#include "tests/support/MariaDbServer.h"
#include "tests/support/RunLength.h"

namespace Talvaro::MMO
{

namespace
{

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

const std::string bothMaps = R"("spawnMaps": ["Bellbrook", "LarkMeadows"],)";

// Empty while the bot is not in the world.
std::string MapOf(const LoginBot &bot)
{
	const PeerScope scope(bot.App());
	return bot.Player() && MapNetworkManager::CurrentMapInfo() ? MapNetworkManager::CurrentMapInfo()->Id() : "";
}

// One step on the way to a map: the bot flies to the portal that leads there, no faster than it could run, since the
// server puts back whoever is. True once it has arrived.
bool Travel(LoginBot &bot, const std::string &mapId)
{
	const std::string here = MapOf(bot);
	if (here.empty() || here == mapId)
		return here == mapId;
	const PeerScope scope(bot.App());
	if (bot.Player()->IsDead())
		bot.Player()->RequestRespawn();
	for (const WarpPortal &portal : GameInstance::MapWarpPortals().Find(here))
		if (portal.warpToMapInfo->Id() == mapId)
		{
			BasePlayerCharacterEntity &player = *bot.Player();
			const Vector3 way = portal.position - player.Position();
			// Over the houses; then in and out, since a portal may act only on entering.
			const bool isOutside = std::fmod(bot->clock.UnscaledTime(), 4.0) < 1.5;
			const float height = std::clamp(std::hypot(way.x, way.z), isOutside ? 4.0f : 0.5f, 20.0f);
			const Vector3 rest = way + Vector3{0.0f, height, 0.0f};
			const float step = player.MaxMoveSpeed() * bot->clock.DeltaTime();
			player.SetPosition(player.Position() + rest * std::min(1.0f, step / std::max(Length(rest), 0.01f)));
			player.RequestEnterWarp();
		}
	return false;
}

// Both bots log in anew, swap maps and hear each other.
bool IsWorldWhole(ProcessCluster &cluster)
{
	LoginBot &ada = *cluster.bots[0], &bo = *cluster.bots[1];
	ada.Leave();
	bo.Leave();
	if (!cluster.WaitUntil([&] { return ada.Player() && bo.Player(); }))
		return false;
	const bool isAdaInTown = MapOf(ada) == "Bellbrook";
	const auto haveArrived = [&]
	{
		const bool hasAda = Travel(ada, isAdaInTown ? "LarkMeadows" : "Bellbrook");
		return Travel(bo, isAdaInTown ? "Bellbrook" : "LarkMeadows") && hasAda;
	};
	const auto isHeard = [](LoginBot &speaker, const LoginBot &listener)
	{
		const PeerScope scope(speaker.App());
		if (speaker.Player())
			speaker.Map().Chat().EnterChat(ChatChannel::Global, speaker.name, speaker.name, "");
		return std::ranges::count(listener.heard, speaker.name) > 0;
	};
	if (!cluster.WaitUntil(haveArrived))
		return false;
	ada.heard.clear();
	bo.heard.clear();
	return cluster.WaitUntil([&] { return isHeard(ada, bo); }) && cluster.WaitUntil([&] { return isHeard(bo, ada); });
}

}

TEST(ClusterProcesses, BadSetUpEndsWithOneClearLine)
{
	const TakenPort taken;
	const std::string port = std::to_string(taken.Number());
	const struct
	{
		std::vector<std::string> switches;
		const char *databasePath;
		std::string line;
		bool useTls = false;
	} cases[] = {
		{{"-startCentralServer", "-startMapSpawnServer", "-centralPort", port}, "db", "can't listen on port " + port},
		{{"-startMapServer", "-mapId", "Atlantis"}, "db", "There is no map \"Atlantis\""},
		{{"-startCentralServer", "-startMapSpawnServer"}, "no/such/folder", "The database can't be used"},
		{{"-startCentralServer", "-startMapSpawnServer"}, "db", "use_certificate_chain_file", true},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.line);
		ProcessCluster cluster(c.useTls ? R"("webSocketSecure": true,)" : "", c.useTls);
		cluster.Write("config/sqliteConfig.json", fmt::format(R"({{"sqliteDbPath": "{}"}})", c.databasePath));
		EXPECT_EQ(cluster.End(cluster.Start(c.switches), 0), 1);
		EXPECT_THAT(cluster.LogLines("(Error)"), ElementsAre(HasSubstr(c.line)));
		EXPECT_THAT(cluster.LogLines("Starting process"), IsEmpty());
	}
}

TEST(ClusterProcesses, EmptyMariaDbGetsItsTablesOnlyOnRequest)
{
	const std::string &socket = MariaDbServer::Get().socket;
	MySQLConnection({.address = socket}).Command("CREATE DATABASE blank");
	ProcessCluster cluster(R"("databaseOptionIndex": 1, "spawnMaps": ["Bellbrook"],)");
	cluster.Write("config/mySqlConfig.json",
				  fmt::format(R"({{"mySqlAddress": "{}", "mySqlDbName": "blank"}})", socket));
	EXPECT_EQ(cluster.End(cluster.Start({"-startCentralServer"}), 0), 1);
	EXPECT_THAT(cluster.LogLines("(Error)"), ElementsAre(HasSubstr("mySqlTables.sql creates the tables")));

	cluster.Start({"-startCentralServer", "-startMapSpawnServer", "-tableScript",
				   ContentFiles::DefaultFolder() + "/../config/mySqlTables.sql"});
	const LoginBot &ada = cluster.AddBot("Ada");
	EXPECT_TRUE(cluster.WaitUntil([&] { return ada.Player(); }));
}

TEST(ClusterProcesses, PlayerTravelsAndNoProcessOutlivesTheCluster)
{
	// The map servers read these roles too.
	ProcessCluster cluster(bothMaps +
						   R"("startCentralServer": true, "startMapSpawnServer": true, "startChatServer": true,)");
	int parent = cluster.Start({});
	LoginBot &ada = cluster.AddBot("Ada");
	ASSERT_TRUE(cluster.WaitUntil([&] { return Travel(ada, "LarkMeadows"); }));
	EXPECT_EQ(cluster.Running().size(), 3u);
	EXPECT_EQ(cluster.End(parent, SIGTERM), 0);
	EXPECT_THAT(cluster.Running(), IsEmpty());
	EXPECT_THAT(cluster.LogLines("(Error)"), IsEmpty());

	ada.Leave();
	parent = cluster.Start({});
	ASSERT_TRUE(cluster.WaitUntil([&] { return ada.Player(); }));
	EXPECT_EQ(MapOf(ada), "LarkMeadows");
	if (IsLongRun()) // an instance has a process of its own, which ends 30 s after its last player has left
	{
		ASSERT_TRUE(cluster.WaitUntil([&] { return Travel(ada, "Bellbrook"); }));
		ASSERT_TRUE(cluster.WaitUntil([&] { return Travel(ada, "EmberCaverns"); }));
		EXPECT_NE(cluster.Find("-instanceId"), 0);
		ASSERT_TRUE(cluster.WaitUntil([&] { return Travel(ada, "Bellbrook"); }));
		EXPECT_TRUE(cluster.WaitUntil([&] { return cluster.Running().size() == 3; }));
	}
	cluster.End(parent, SIGKILL);
	EXPECT_TRUE(cluster.WaitUntil([&] { return cluster.Running().empty(); }));
}

// The short form uses WebSocket, where a kill is noticed at once. Only the long one bounds the time: it needs a machine
// that is not busy.
TEST(ClusterProcesses, EverythingComesBack)
{
	ProcessCluster cluster(bothMaps, !IsLongRun());
	cluster.AddBot("Ada");
	cluster.AddBot("Bo");
	std::array<std::string, 3> roles = {"-startCentralServer", "-startChatServer", "-startMapSpawnServer"};
	const auto expectRecovery = [&](const std::string &what)
	{
		const double start = cluster.Time();
		ASSERT_TRUE(IsWorldWhole(cluster)) << what;
		const double seconds = cluster.Time() - start;
		fmt::print("{}: whole after {:.1f} s\n", what, seconds);
		EXPECT_TRUE(!IsLongRun() || seconds < 30.0) << what;
		EXPECT_TRUE(cluster.WaitUntil([&] { return cluster.Running().size() == roles.size() + 2; })) << what;
	};

	do
	{
		for (const auto &[id, commandLine] : cluster.Running())
			kill(id, SIGTERM);
		ASSERT_TRUE(cluster.WaitUntil([&] { return cluster.Running().empty(); }));
		for (const std::string &role : roles)
		{
			const std::size_t listening = cluster.LogLines("server listens").size();
			cluster.Start({role});
			ASSERT_TRUE(cluster.WaitUntil([&] { return cluster.LogLines("server listens").size() > listening; }));
		}
		ASSERT_NO_FATAL_FAILURE(expectRecovery(fmt::format("{}", fmt::join(roles, " "))));
	} while (IsLongRun() && std::ranges::next_permutation(roles).found);

	const std::string victims[] = {roles[2], roles[0], roles[1], "Bellbrook", "LarkMeadows"};
	for (const std::string &victim : std::span(victims).first(RunLength(1, 5)))
	{
		const int id = cluster.Find(victim);
		ASSERT_NE(id, 0);
		kill(id, SIGKILL);
		ASSERT_TRUE(cluster.WaitUntil([&] { return !cluster.Running().contains(id); }));
		if (victim.starts_with('-'))
			cluster.Start({victim});
		ASSERT_NO_FATAL_FAILURE(expectRecovery("kill " + victim));
	}
}

}
