/*
 * Runs parts of a test in separate processes. StartWorker launches this same program with a marker
 * and a role number ahead of the caller's arguments; IsWorker, called before GoogleTest starts,
 * recognizes the marker, opens the named database and runs the role. In the worker, index 3 is the
 * backend, 4 the database and 5 onwards the role's own arguments.
 */
#include "tests/server/database/support/Workers.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include <fmt/core.h>
#include <unistd.h>

#include "engine/core/text/Log.h"
#include "server/database/jobs/DatabaseJobs.h"
#include "server/database/mysql/MySQLDatabase.h"
#include "server/database/sqlite/SQLiteDatabase.h"
#include "tests/server/database/support/TestCharacter.h"
#include "tests/support/MariaDbServer.h"
#include "tests/support/TestPeer.h"

namespace Talvaro::MMO
{

bool isLong = false;

namespace
{

std::unique_ptr<SqlDatabase> Open(const std::string &backEnd, const std::string &name)
{
	if (backEnd == "SQLite")
	{
		auto database = std::make_unique<SQLiteDatabase>();
		database->dbPath = name;
		database->Initialize();
		return database;
	}
	auto database = std::make_unique<MySQLDatabase>();
	database->address = std::filesystem::absolute("maria/socket");
	database->dbName = name;
	return database;
}

// Shared by the 20 coroutines of one run, which hold references to it.
struct Transfers
{
	int left; // transfers not started yet
	int running = 0;
	int errors = 0;
	int accounts;
};

// Takes before it gives, and gives only what was taken, so a refused withdrawal moves nothing and
// is no error. A refused deposit is one, since that gold would be lost.
Task<> Transfer(BaseDatabase &database, Transfers &transfers)
{
	const auto account = [&]
	{ return fmt::format("account{}", Application::Current().random.Range(0, transfers.accounts)); };
	// Claims a transfer before the first co_await, so no other coroutine can start the same one.
	while (transfers.left-- > 0)
	{
		const std::string from = account(), to = account();
		const int amount = Application::Current().random.Range(1, 1000);
		const DecreaseGoldJob taken(database, from, amount);
		if ((co_await taken).isApplied)
		{
			const IncreaseGoldJob given(database, to, amount);
			transfers.errors += !(co_await given).isApplied;
		}
		transfers.errors += taken.IsError();
	}
	--transfers.running;
}

int RunTransfers(SqlDatabase &database, int count, int accounts)
{
	// The process id as seed makes parallel workers pick different accounts and amounts.
	TestPeer peer({}, {.seed = static_cast<std::uint64_t>(getpid())});
	Transfers transfers{.left = count, .running = 20, .accounts = accounts};
	for (int i = 0; i < 20; ++i)
		Transfer(database, transfers);
	// The coroutines refer to this function's locals, so it may not return before the last has
	// ended.
	while (transfers.running > 0)
	{
		peer.Frame();
		usleep(200);
	}
	return transfers.errors ? 1 : 0;
}

int SaveInLoop(SqlDatabase &database, const std::string &id, int number)
{
	while (true)
	{
		PlayerCharacterData character = MakeCharacter(id, ++number);
		database.UpdateCharacter(character);
		std::printf("saved %d\n", number);
		// Without the flush, a killed worker could lose the lines of saves that were already done.
		std::fflush(stdout);
	}
}

}

pid_t StartWorker(Worker worker, const std::vector<std::string> &arguments, const std::string &output)
{
	std::vector<std::string> all = {"/proc/self/exe", "--worker", fmt::format("{}", static_cast<int>(worker))};
	all.insert(all.end(), arguments.begin(), arguments.end());
	return StartProcess(all, output);
}

bool IsWorker(int count, char **arguments, int &status)
{
	if (count < 5 || std::strcmp(arguments[1], "--worker") != 0)
		return false;
	// Remains the exit status if the database can't be opened.
	status = 2;
	try
	{
		const std::string name = arguments[4];
		const auto database = Open(arguments[3], name);
		status = 0;
		switch (static_cast<Worker>(std::atoi(arguments[2])))
		{
		case Worker::Start:
			break;
		case Worker::Transfer:
			status = RunTransfers(*database, std::atoi(arguments[5]), std::atoi(arguments[6]));
			break;
		case Worker::Save:
			status = SaveInLoop(*database, arguments[5], std::atoi(arguments[6]));
			break;
		}
	}
	catch (const std::exception &error)
	{
		LogError("[Worker] {}", error.what());
	}
	return true;
}

}
