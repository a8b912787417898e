// Database behaviour under concurrent processes, kills and full disks.

#include <algorithm>
#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include <fmt/core.h>
#include <gmock/gmock.h>

#include "server/database/jobs/DatabaseJobs.h"
#include "server/database/mysql/MySQLDatabase.h"
#include "server/database/sqlite/SQLiteConnection.h"
#include "server/database/sqlite/SQLiteDatabase.h"
#include "tests/server/database/support/LogCapture.h"
#include "tests/server/database/support/TestCharacter.h"
#include "tests/server/database/support/TestDatabase.h"
#include "tests/server/database/support/Workers.h"
#include "tests/support/MariaDbServer.h"

namespace Talvaro::MMO
{

namespace
{

// The worker arguments for this database.
std::vector<std::string> ArgumentsFor(const SqlDatabase &database, std::vector<std::string> more = {})
{
	if (const auto *sqlite = dynamic_cast<const SQLiteDatabase *>(&database))
		more.insert(more.begin(), {"SQLite", sqlite->dbPath});
	else
		more.insert(more.begin(), {"MariaDB", dynamic_cast<const MySQLDatabase &>(database).dbName});
	return more;
}

std::string ReadText(const std::string &path)
{
	std::ifstream file(path);
	// The empty braces are the end iterator, and a file that cannot be opened reads as empty text.
	return {std::istreambuf_iterator<char>(file), {}};
}

// The number of the last save that was acknowledged to a worker.
int LastSaveIn(const std::string &path)
{
	// 0 means that nothing is acknowledged yet, also when the file does not exist, so a caller can
	// poll while the worker starts.
	int number = 0;
	std::ifstream file(path);
	// std::getline sets eof when the text ends before a newline. With "saved 12" half written as
	// "saved 1", the loop stops and the number of the line before counts.
	for (std::string line; std::getline(file, line) && !file.eof();) // ignore an unterminated last line
		if (line.starts_with("saved "))
			number = std::stoi(line.substr(6));
	return number;
}

}

class ProcessTest : public DatabaseTest
{
};
TEST_ON_EACH_DATABASE(ProcessTest);

TEST_P(ProcessTest, TransfersLoseNoGold)
{
	constexpr int accounts = 30, gold = 5000;
	for (int i = 0; i < accounts; ++i)
		database.AcquireConnection()->Run("INSERT INTO userlogin (id, username, password, email, authType, gold) "
										  "VALUES (@id, @id, '', '', 1, @gold)",
										  {{"@id", fmt::format("account{}", i)}, {"@gold", gold}});

	const auto arguments = ArgumentsFor(database, {isLong ? "3000" : "300", std::to_string(accounts)});
	const pid_t first = StartWorker(Worker::Transfer, arguments, "first.log"),
				second = StartWorker(Worker::Transfer, arguments, "second.log");
	EXPECT_EQ(WaitForProcess(first), 0) << ReadText("first.log");
	EXPECT_EQ(WaitForProcess(second), 0) << ReadText("second.log");
	// 30 accounts of 5000 must still hold 150000 together, however the gold has moved.
	EXPECT_EQ(database.AcquireConnection()->Scalar("SELECT SUM(gold) FROM userlogin"), accounts * gold);
	// Workers that moved nothing would keep the sum as well, so at least one account must have
	// changed.
	EXPECT_GT(Count(fmt::format("userlogin WHERE gold<>{}", gold)), 0);
}

// Two characters swap the same items while both are being saved, so the saves can deadlock.
TEST_P(ProcessTest, ConcurrentSavesSurviveDeadlocks)
{
	for (const char *id : {"ann", "ben"})
	{
		PlayerCharacterData character = MakeCharacter(id);
		database.CreateCharacter("user", character);
	}
	std::vector<UpdateCharacterJob> jobs;
	for (int number = 1; number <= (isLong ? 1000 : 60); ++number)
		for (const char *id : {"ann", "ben"})
		{
			PlayerCharacterData character = MakeCharacter(id, number);
			// With an even number each has their own items, with an odd one each has the other's:
			// for 3 and ann, false == true gives false, so she gets the "ben" ids, and ben gets
			// the "ann" ids.
			const bool hasAnns = (number % 2 == 0) == (character.id == "ann");
			// ann numbers her items upwards from bag0 and ben his downwards from bag4, so two
			// saves touch the same rows in opposite order, which is what lets them deadlock.
			for (int i = 0; i < character.nonEquipItems.Count(); ++i)
				character.nonEquipItems[i]->id =
					fmt::format("{}bag{}", hasAnns ? "ann" : "ben", id[0] == 'a' ? i : 4 - i);
			jobs.emplace_back(database, character);
			jobs.back().Start();
		}
	database.Jobs().Wait();
	for (const UpdateCharacterJob &job : jobs)
		EXPECT_FALSE(job.IsError()) << job.Exception();
	EXPECT_EQ(Count("characteritem"), 2 * 8);
}

TEST_P(ProcessTest, SavesAreAtomicWhenKilled)
{
	PlayerCharacterData character = MakeCharacter("hero", 0);
	database.CreateCharacter("user", character);
	std::minstd_rand random(12345);
	int number = 0;
	for (int round = 0; round < (isLong ? 200 : 10); ++round)
	{
		const std::string output = fmt::format("saves{}.log", round);
		// A log from an earlier run must not answer the wait below before this worker has saved.
		std::filesystem::remove(output);
		const pid_t worker =
			StartWorker(Worker::Save, ArgumentsFor(database, {"hero", std::to_string(number)}), output);
		const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
		while (LastSaveIn(output) == 0 && std::chrono::steady_clock::now() < end)
			std::this_thread::sleep_for(std::chrono::milliseconds(1));
		ASSERT_NE(LastSaveIn(output), 0) << ReadText(output);
		// Up to 30 ms of further saving, so that the kills fall on different points of a save.
		std::this_thread::sleep_for(std::chrono::microseconds(random() % 30000));
		kill(worker, SIGKILL);
		EXPECT_EQ(WaitForProcess(worker), -1);

		const int answered = LastSaveIn(output);
		// On MariaDB, the last save may still be committing.
		const auto read = database.ReadCharacter("user", "hero");
		ASSERT_TRUE(read);
		number = NumberOf(*read);
		EXPECT_GE(number, answered);
		// One save may be stored without its acknowledgement having been written: after "saved 17"
		// the database may hold 17 or 18, but not 16 or 19.
		EXPECT_LE(number, answered + 1);
		// Without a WHERE it needs the row of every character, so it returns only when the killed
		// worker's transaction has ended and cannot reach into the next round.
		database.AcquireConnection()->Run("UPDATE characters SET mountDataId=9"); // blocks on its row lock
	}
}

TEST(SQLiteDatabase, StartsInSeveralProcessesAtOnceOnAnOldFile)
{
	for (int round = 0; round < (isLong ? 50 : 3); ++round)
	{
		const std::string path = fmt::format("{}/old{}.sqlite3", WorkFolder(), round);
		// Leaves a file with the rollback journal and a guild table that has no gold column, so
		// the workers find something to upgrade.
		SQLiteConnection(path).Command(
			"PRAGMA journal_mode=DELETE; CREATE TABLE guild (id INTEGER NOT NULL PRIMARY KEY "
			"AUTOINCREMENT, guildName TEXT NOT NULL, leaderId TEXT NOT NULL)");
		std::vector<pid_t> workers;
		for (int i = 0; i < 4; ++i)
			workers.push_back(StartWorker(Worker::Start, {"SQLite", path}, "start.log"));
		for (const pid_t worker : workers)
			EXPECT_EQ(WaitForProcess(worker), 0) << ReadText("start.log");
		// The column must be there once. A worker that tried to add it after another had done so
		// would have failed above with a duplicate column.
		EXPECT_EQ(SQLiteConnection(path).Scalar("SELECT COUNT(*) FROM pragma_table_info('guild') WHERE name='gold'"),
				  1);
	}
}

TEST(SQLiteDatabase, SurvivesAFullDisk)
{
	const auto database = MakeDatabase("SQLite");
	PlayerCharacterData character = MakeCharacter("hero", 1);
	database->CreateCharacter("user", character);
	// SQLite keeps this limit for a connection and not in the file, so it acts on the saves below
	// only if they use the connection acquired here.
	const auto limit = [&](std::int64_t pages)
	{ database->AcquireConnection()->Command(fmt::format("PRAGMA max_page_count={}", pages)); };
	// The file may not grow beyond its present size, which fails like a full disk as soon as a
	// save needs a new page.
	limit(*database->AcquireConnection()->Scalar("PRAGMA page_count"));

	PlayerCharacterData large = MakeCharacter("hero", 2);
	large.quests[0]->killedMonsters.clear();
	large.nonEquipItems[0]->sockets.assign(1 << 18, 100);
	EXPECT_THROW(database->UpdateCharacter(large), DatabaseError);
	// The old save must still be there, so whatever the failed one had already replaced was rolled
	// back.
	EXPECT_EQ(NumberOf(*database->ReadCharacter("user", "hero")), 1);

	limit(1000000);
	character = MakeCharacter("hero", 3);
	database->UpdateCharacter(character);
	EXPECT_EQ(NumberOf(*database->ReadCharacter("user", "hero")), 3);
}

TEST(MySQLDatabase, WhatKeepsItFromWritingCountsAsAnOutage)
{
	const auto database = MakeDatabase("MariaDB");
	const auto connection = database->AcquireConnection();
	// A MEMORY table takes this limit from the session when it is created, so it has to be set
	// first and on the same connection.
	connection->Command("SET max_heap_table_size=16384");
	connection->Command("CREATE TABLE small (text char(200)) ENGINE=MEMORY");
	for (const char *write : {"INSERT INTO small VALUES ('')", "SIGNAL SQLSTATE '45000' SET MYSQL_ERRNO=1290",
							  "SIGNAL SQLSTATE '45000' SET MYSQL_ERRNO=1142"})
		try
		{
			// The insert succeeds until the table is full, the SIGNAL statements fail at once.
			// Nothing but an exception ends the loop.
			while (true)
				connection->Command(write);
		}
		catch (const DatabaseError &error)
		{
			EXPECT_EQ(error.kind, DatabaseError::Kind::ConnectionLost) << error.what();
		}
}

TEST(MySQLDatabase, ReconnectsAfterAServerRestart)
{
	const auto database = MakeDatabase("MariaDB");
	PlayerCharacterData character = MakeCharacter("hero", 1);
	database->CreateCharacter("user", character);
	for (int number = 2; number < (isLong ? 20 : 4); ++number)
	{
		character = MakeCharacter("hero", number);
		database->UpdateCharacter(character);
		MariaDbServer::Get().End(number == 2 ? SIGTERM : SIGKILL);
		EXPECT_THROW(database->ReadCharacter("user", "hero"), DatabaseError);
		EXPECT_THROW(database->UpdateCharacter(character), DatabaseError);
		MariaDbServer::Get().Start();
		EXPECT_EQ(NumberOf(*database->ReadCharacter("user", "hero")), number);
	}
}

TEST(MySQLDatabase, AnOutageEndsWithAnotherRequestThanItBegan)
{
	const auto database = MakeDatabase("MariaDB");
	MariaDbServer::Get().End(SIGTERM);
	// The job object is gone at the end of this statement, so the queue has to keep what it needs
	// to run it.
	FindUsernameJob(*database, "newcomer").Start();
	database->Jobs().Wait();
	EXPECT_EQ(database->outages.Revision(), 1);
	MariaDbServer::Get().Start();
	ValidateUserLoginJob(*database, "ann", "").Start();
	database->Jobs().Wait();
	EXPECT_EQ(database->outages.Revision(), 2);
}

TEST(MySQLDatabase, ReadsUserAndPasswordForEachNewConnection)
{
	const auto database = MakeDatabase("MariaDB");
	auto &mySql = dynamic_cast<MySQLDatabase &>(*database);
	// Set after MakeDatabase has returned, so only connections opened from now on can read this
	// file.
	mySql.configPath = WorkFolder() + "/renewed.json";
	const struct
	{
		const char *what, *file, *user;
	} cases[] = {
		{"another user", R"({"mySqlUsername": "new", "mySqlDbName": "other"})", "new"},
		{"a mistake", R"({"mySqlUsername": )", "root"},
		{"still there", R"({"mySqlUsername": )", "root"},
	};
	const LogCapture log;
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		std::ofstream(mySql.configPath) << c.file;
		// Ending its own connection makes the statement fail and forces the next AcquireConnection
		// to open a new one, which reads the file just written.
		EXPECT_THROW(database->AcquireConnection()->Command("KILL CONNECTION_ID()"), DatabaseError);
		EXPECT_EQ(
			database->AcquireConnection()->Scalar("SELECT USER() LIKE @user", {{"@user", std::string(c.user) + "@%"}}),
			1);
	}
	// Two cases have the same broken file, but it is reported once, and the valid file adds
	// nothing.
	EXPECT_EQ(log.Problems().size(), 1u);
}

// A misconfigured server reports the reason in one line.
TEST(DatabaseSettings, AreValidatedAtStartup)
{
	const struct
	{
		const char *what, *file, *text, *error;
	} cases[] = {
		{"none", "sqliteConfig.json", R"({"sqliteDbPath": "settings.sqlite3"})", nullptr},
		{"broken", "sqliteConfig.json", R"({"sqliteDbPath": )", "sqliteConfig.json: line 1"},
		{"no object", "sqliteConfig.json", R"(["sqliteDbPath"])", "sqliteConfig.json: "},
		{"wrong kind", "sqliteConfig.json", R"({"sqliteDbPath": 5})", "\"sqliteDbPath\" in line 1 is"},
		{"no folder", "sqliteConfig.json", R"({"sqliteDbPath": "/proc/game.sqlite3"})", "\"/proc/game.sqlite3\""},
		{"empty path", "sqliteConfig.json", R"({"sqliteDbPath": ""})", "names no file"},
		{"null path", "sqliteConfig.json", R"({"sqliteDbPath": null})", "names no file"},
		{"misspelt path", "sqliteConfig.json", R"({"sqliteDbPath": "", "sqliteDBPath": "a"})",
		 "mean \"sqliteDbPath\"?"},
		{"no such port", "mySqlConfig.json", R"({"mySqlPort": 70000})", "no port 70000"},
		{"misspelt user", "mySqlConfig.json", R"({"mySqlPort": 0, "mySqlUserName": "me"})", "mean \"mySqlUsername\"?"},
		{"nobody there", "mySqlConfig.json", R"({"mySqlPort": 1, "mySqlUsername": "me"})", "127.0.0.1:1"},
	};
	std::filesystem::create_directories("config");
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		std::ofstream(std::string("config/") + c.file) << c.text;
		SQLiteDatabase sqlite;
		MySQLDatabase mySql;
		BaseDatabase &database = c.file[0] == 's' ? static_cast<BaseDatabase &>(sqlite) : mySql;
		const LogCapture log;
		std::string error;
		try
		{
			database.Initialize();
		}
		catch (const std::runtime_error &thrown) // DatabaseError or ConfigError
		{
			error = thrown.what();
		}
		// A mistake may be thrown or only logged, so both kinds of message are judged together.
		for (const std::string &warning : log.Problems())
			error += warning;
		EXPECT_THAT(error, testing::HasSubstr(c.error ? c.error : ""));
		// HasSubstr accepts any text for an empty part, so this line is what checks that a case
		// without an error stays silent.
		EXPECT_EQ(error.empty(), !c.error) << error;
	}
	// The folder lies in the working directory, where a later test could otherwise read the last
	// case's settings.
	std::filesystem::remove_all("config");
}

}
