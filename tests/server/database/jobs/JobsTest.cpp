/*
 * Tests database components and the jobs that run database calls away from the main loop. A job
 * does its work on the queue, and its result comes back through Update or an awaiting coroutine
 * while RunUntil runs frames. Other cases set up databases from content, resolve the SQLite path,
 * and check that a lasting outage is logged once per change and reason. The fixture shares one
 * game peer and one SQLite database between the steps of a test.
 */
#include "server/database/jobs/DatabaseJobs.h"

#include <gmock/gmock.h>

#include "character/inventory/StorageId.h"
#include "core/util/GenericUtils.h"
#include "server/database/RegisterDatabase.h"
#include "server/database/mysql/MySQLDatabase.h"
#include "server/database/sqlite/SQLiteDatabase.h"
#include "tests/server/database/support/LogCapture.h"
#include "tests/server/database/support/TestCharacter.h"
#include "tests/server/database/support/TestDatabase.h"
#include "tests/support/TestGame.h"

namespace Talvaro::MMO
{

using testing::ElementsAre;

class JobsTest : public testing::Test
{
protected:
	template <class Condition> void RunUntil(Condition condition)
	{
		// Gives up after 100000 frames, at least 10 seconds of sleeping, so that a stuck job fails
		// the test instead of hanging it.
		for (int frames = 0; !condition() && frames < 100000; ++frames)
		{
			peer.Frame();
			std::this_thread::sleep_for(std::chrono::microseconds(100));
		}
		EXPECT_TRUE(condition());
	}

	// The guild test depends on these values: the skill adds 5 members, and the social setting
	// caps a role's shared experience at 50 percent.
	TestGame peer{{{"March.json", R"({"class": "GuildSkill", "maxLevel": 3, "increaseMaxMember": {"baseAmount": 5}})"},
				   {"GameInstance.json", R"({"GameInstance": {"socialSystemSetting": "Groups", "homeScene": "Home"}})"},
				   {"Groups.json", R"({"class": "SocialSystemSetting", "maxShareExpPercentage": 50})"}}};
	const std::unique_ptr<SqlDatabase> database = MakeDatabase("SQLite");
};

TEST(DatabaseComponents, AreSetUpByContent)
{
	// The classes are registered before the peer is made, since its content refers to them by
	// name.
	RegisterDatabase();
	TestPeer peer({{"Server.json", R"({"SQLiteDatabase": {"dbPath": "game"}, "MySQLDatabase": {"port": 3307}})"}});
	EXPECT_EQ(peer.Make<MySQLDatabase>("Server").port, 3307);
	EXPECT_EQ(peer.Find<SQLiteDatabase>()->dbPath, "game");
	EXPECT_EQ(peer.App().scenes.All<BaseDatabase>().size(), 2u);
}

TEST(SQLiteDatabase, ResolvesThePathPerPlatform)
{
	TestPeer peer({}, {.dataFolder = "/game/data"});
	SQLiteDatabase database;
	database.editorDbPath = "editor.sqlite3";
	// The platform check is a static member shared by all databases, so it is kept here and put
	// back in each round.
	const auto isMobilePlatform = SQLiteDatabase::isMobilePlatform;
	for (const auto &[path, onPhones] : {std::pair("./a/b.sqlite3", "/game/data/a/b.sqlite3"),
										 {"b.sqlite3", "/game/data/b.sqlite3"},
										 {"/b.sqlite3", "/game/data/b.sqlite3"}})
	{
		database.dbPath = path;
		EXPECT_EQ(database.ResolvePath(), path);
		// The same path is resolved three ways. It is used as it stands at first; on a phone it
		// goes below the data folder, so "./a/b.sqlite3" becomes "/game/data/a/b.sqlite3"; and in
		// the editor the editor's path wins even while the phone check holds.
		SQLiteDatabase::isMobilePlatform = [] { return true; };
		EXPECT_EQ(database.ResolvePath(), onPhones);
		database.isEditor = true;
		EXPECT_EQ(database.ResolvePath(), "editor.sqlite3");
		SQLiteDatabase::isMobilePlatform = isMobilePlatform;
		database.isEditor = false;
	}
}

TEST_F(JobsTest, ResumeAwaitersOnTheMainLoop)
{
	database->CreateUserLogin("Ann", "secret");
	std::vector<int> balances;
	// The database and the list are parameters, not captures, so the suspended coroutine does not
	// depend on the lambda object.
	const auto play = [](BaseDatabase &database, std::vector<int> &balances) -> Task<>
	{
		const std::string user = co_await ValidateUserLoginJob(database, "Ann", "secret");
		balances.push_back((co_await IncreaseGoldJob(database, user, 50)).balance);
		// Taking 80 from 50 is refused: isApplied is false, the job has no error and the balance
		// stays 50. The callback runs before the coroutine resumes, which gives 50, -50, 50.
		const DecreaseGoldJob job(database, user, 80,
								  [&](const BalanceChange &change) { balances.push_back(-change.balance); });
		job.Start();
		const BalanceChange change = co_await job;
		EXPECT_FALSE(change.isApplied);
		EXPECT_FALSE(job.IsError());
		balances.push_back(change.balance);
	};
	const Task<> task = play(*database, balances);
	EXPECT_FALSE(task.IsDone());
	RunUntil([&] { return task.IsDone(); });
	EXPECT_THAT(balances, ElementsAre(50, -50, 50));
}

TEST_F(JobsTest, DistinguishErrorsFromEmptyResults)
{
	database->AcquireConnection()->Command("DROP TABLE friend");
	LogCapture log;
	const ReadFriendsJob job(*database, "ann");
	job.Start();
	RunUntil([&] { return job.Update(); });
	EXPECT_TRUE(job.IsError());
	// A failed read leaves no value at all, whereas a user without friends would get an empty
	// list.
	EXPECT_FALSE(job.Result().has_value());
	EXPECT_THAT(log.Problems(), ElementsAre("[ThreadedJob] Error occurs on ReadFriendsJob: no such table: friend"));
}

TEST_F(JobsTest, AnOutageIsLoggedOnceAndSoIsItsEnd)
{
	// Lines may be logged from the threads that run the jobs, so the list needs a lock.
	std::mutex mutex;
	std::vector<std::string> lines;
	const LogListener listener(
		[&](LogLevel, const std::string &line)
		{
			const std::lock_guard lock(mutex);
			// Cuts each line at its first comma, so that details after it do not affect the
			// comparison.
			lines.push_back(line.substr(0, line.find(',')));
		});
	for (const bool isFull : {true, true, false, false, true})
	{
		// With query_only on, SQLite refuses writes but still answers reads. The five rounds log
		// "away" in the first, nothing in the second, "back" in the third, nothing in the fourth
		// and "away" again in the fifth.
		database->AcquireConnection()->Command(fmt::format("PRAGMA query_only={}", int{isFull}));
		const CreateFriendJob first(*database, "ann", "ben"), second(*database, "cat", "ben");
		first.Start(), second.Start();
		database->Jobs().Wait();
		EXPECT_EQ(first.IsError() && second.IsError(), isFull);
		GetGoldJob(*database, "ann").Start(); // reads succeed all the time, so they must not end the outage
		database->Jobs().Wait();
	}
	EXPECT_THAT(lines, ElementsAre("[Database] The database is away", "[Database] The database is back",
								   "[Database] The database is away"));
}

TEST(OutageLog, WritesEachReasonOnce)
{
	const LogCapture log;
	OutageLog outages;
	// A report carries the revision its caller saw before the attempt, which tells news from late
	// results. Repeating "killed" within one outage adds nothing. The answer ends the outage, so
	// "a late one" with the older revision is dropped, while "killed" with the current revision
	// starts a new outage and is written again.
	const int before = outages.Revision();
	for (const char *reason : {"killed", "no answer", "killed"})
		outages.ReportLost(before, "Save", reason);
	const int during = outages.Revision();
	outages.ReportLost(during, "Save", "wrong password");
	outages.ReportAnswer(during, "Save");
	outages.ReportLost(during, "Save", "a late one");
	outages.ReportLost(outages.Revision(), "Save", "killed");
	EXPECT_THAT(log.Problems(), ElementsAre(testing::EndsWith(": killed"), testing::EndsWith(": no answer"),
											testing::EndsWith(": wrong password"), testing::EndsWith(": killed")));
}

// Roles and skills depend on the game data, which only the main thread may read.
TEST_F(JobsTest, MakeGuildsOnTheMainLoop)
{
	const std::int32_t march = GenericUtils::GenerateHashId("March");
	const std::int32_t id = database->CreateGuild("Guild", "ann");
	// Role 1 replaces the default "Member", its 90 lowered to 50. Role 5 lies beyond the three
	// default roles and is left out of the result.
	database->UpdateGuildRole(id, 1, "Officer", true, false, 90);
	database->UpdateGuildRole(id, 5, "Nobody", true, true, 0);
	database->UpdateGuildSkillLevel(id, march, 2, 0);
	// No skill in the content has this id, so its stored level must read as 0 in the finished
	// guild.
	database->UpdateGuildSkillLevel(id, march + 1, 2, 0);

	Shared<GuildData> reported;
	const ReadGuildJob job(*database, id, {{"Master", true, true, 0}, {"Member"}, {"Guest"}},
						   [&](const Shared<GuildData> &guild) { reported = guild; });
	job.Start();
	// Update is called from this thread, so the guild is completed here, where the game data may
	// be read.
	RunUntil([&] { return job.Update(); });
	ASSERT_TRUE(reported);
	EXPECT_EQ(reported->GetSkillLevel(march), 2);
	const Shared<GuildData> guild = job.Result();
	ASSERT_TRUE(guild);
	EXPECT_THAT(guild->GetRoles(), testing::SizeIs(3));
	EXPECT_EQ(guild->GetRole(1), (GuildRoleData{"Officer", true, false, 50})); // clamped by the setting
	EXPECT_EQ(guild->GetSkillLevel(march), 2);
	EXPECT_EQ(guild->GetSkillLevel(march + 1), 0);
	EXPECT_EQ(guild->IncreaseMaxMember, 5);
	EXPECT_TRUE(guild->IsLeader("ann"));
	EXPECT_FALSE(database->ReadGuild(id + 1, {}));
}

TEST_F(JobsTest, SnapshotArgumentsAndRunInOrder)
{
	PlayerCharacterData character = MakeCharacter("hero", 0);
	CreateCharacterJob(*database, "user", character).Start();
	for (int number = 1; number <= 50; ++number)
	{
		PlayerCharacterData next = MakeCharacter("hero", number);
		// The job must copy the record at Start, because the lines below change it while the
		// update may still be queued.
		UpdateCharacterJob(*database, next).Start();
		// The game keeps modifying the original records.
		next.equipItems[0]->exp = -1;
		next.nonEquipItems.Clear();
	}
	const ReadCharacterJob read(*database, "user", "hero", {.withSummons = false});
	read.Start();
	database->Jobs().Wait(); // no job is awaited individually
	ASSERT_TRUE(read.IsDone());
	EXPECT_EQ(NumberOf(*read.Result()), 50);

	// Destroying a coroutine while its job runs is safe.
	{
		const auto wait = [](BaseDatabase &database) -> Task<> { co_await FindCharactersJob(database, "hero"); };
		wait(*database);
		// Replaces the TestPeer part of the fixture's game, so the job's end may find its
		// coroutine and the old peer gone.
		static_cast<TestPeer &>(peer) = TestPeer();
	}
	database->Close();
	const GetGoldJob late(*database, "user");
	// The queue still takes jobs after Close; this one has to end with an error for the wait to
	// return.
	late.Start();
	database->Jobs().Wait();
	EXPECT_TRUE(late.IsError());
}

}
