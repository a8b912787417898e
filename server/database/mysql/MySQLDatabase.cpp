/*
 * Stores the game's data in MySQL or MariaDB and finds out what became of a save whose commit got
 * no answer. Initialize reads the settings before it opens a connection, creates missing tables if
 * a script is set, and checks that the tables exist. CommitSave writes a rising number to this
 * server's row of `serversave` in the same transaction as the data, so HasLastSaveLanded can read
 * it back after a broken commit and compare. saveMutex guards that number and the doubt flag.
 * OpenConnection also serves the ownership locks, which have a connection of their own.
 */
#include "server/database/mysql/MySQLDatabase.h"

#include <chrono>
#include <fstream>
#include <thread>

#include <fmt/core.h>

#include "core/util/GenericUtils.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "server/database/mysql/MySQLConnection.h"
#include "server/database/sql/ConfigReader.h"

namespace Talvaro::MMO
{

namespace
{

constexpr auto commitPollInterval = std::chrono::milliseconds(100);

// Writes a row of `serversave`, which stays locked until the transaction ends.
void WriteSaveNumber(SqlConnection &connection, std::string_view serverId, std::int64_t number)
{
	connection.Run("INSERT INTO serversave (serverId, number) VALUES (@serverId, @number) "
				   "ON DUPLICATE KEY UPDATE number=@number, updateAt=CURRENT_TIMESTAMP",
				   {{"@serverId", serverId}, {"@number", number}});
}

}

void MySQLDatabase::Describe(ClassInfo<MySQLDatabase> &c)
{
	c.Base<SqlDatabase>();
	c.Fields<&MySQLDatabase::configPath, &MySQLDatabase::address, &MySQLDatabase::port, &MySQLDatabase::username,
			 &MySQLDatabase::password, &MySQLDatabase::dbName>();
}

// The locks keep references to dbName and serverId, so a database name that Initialize reads later
// still enters the lock names. Their function runs when they need a connection, not here, where
// the settings are still the defaults.
MySQLDatabase::MySQLDatabase()
	: SqlDatabase("MySQLDatabase", 8, 8), serverId(GenericUtils::GetUniqueId(24)),
	  locks([this] { return OpenConnection(); }, dbName, serverId)
{
}

void MySQLDatabase::Initialize()
{
	const Json config = ConfigReader::ReadFile(tag, configPath);
	ConfigReader::ReadConfigs(config, "mySqlAddress", address, address);
	ConfigReader::ReadConfigs(config, "mySqlPort", port, port);
	ConfigReader::ReadConfigs(config, "mySqlUsername", username, username);
	ConfigReader::ReadConfigs(config, "mySqlPassword", password, password);
	ConfigReader::ReadConfigs(config, "mySqlDbName", dbName, dbName);
	ConfigReader::WarnOfUnknownKeys(tag, config,
									{"mySqlAddress", "mySqlPort", "mySqlUsername", "mySqlPassword", "mySqlDbName"});
	if (port < 1 || port > 65535)
		throw DatabaseError(fmt::format("{}: there is no port {}", configPath, port));
	LogInfo("[MySQLDatabase] The database is {} at {}", dbName, address);
	if (!tableScript.empty())
		RunTableScript();

	const auto connection = AcquireConnection();
	try
	{
		// Naming all five tables makes the query fail if one is missing. Empty tables merely give
		// no row, and the result is not used.
		connection->Scalar("SELECT 1 FROM party, characterinstance, buildingprocess, ownership, serversave LIMIT 1");
	}
	catch (const DatabaseError &error)
	{
		throw DatabaseError(fmt::format("{}; config/mySqlTables.sql creates the tables", error.what()), error.kind);
	}
	connection->Run("DELETE FROM serversave WHERE updateAt < CURRENT_TIMESTAMP - INTERVAL 30 DAY"); // of ended servers
}

// Each statement creates one table unless it exists, so a run that was interrupted is completed by the next.
void MySQLDatabase::RunTableScript()
{
	std::ifstream file(tableScript);
	if (!file)
		throw DatabaseError(fmt::format("{} can't be read", tableScript));
	constexpr std::string_view prefix = "CREATE TABLE IF NOT EXISTS ";
	std::vector<std::string> statements;
	std::string statement, names;
	for (std::string line; std::getline(file, line);)
	{
		if (line.starts_with("--"))
			continue;
		// The table name runs from the end of the prefix to the next space: "CREATE TABLE IF NOT
		// EXISTS party (" adds 'party' and a comma.
		if (line.starts_with(prefix))
			names += "'" + line.substr(prefix.size(), line.find(' ', prefix.size()) - prefix.size()) + "',";
		statement += line + "\n";
		if (line.ends_with(';'))
			statements.push_back(std::exchange(statement, {}));
	}

	// Only now is the CREATE privilege needed.
	const auto connection = AcquireConnection();
	const auto tables = connection->Scalar("SELECT COUNT(*) FROM information_schema.tables "
										   "WHERE table_schema=DATABASE() AND table_name IN (" +
										   names + "'')");
	// One statement stands for one table. If four of five exist, all five statements run, and four
	// of them change nothing.
	if (tables >= std::ssize(statements))
		return;
	LogInfo("[MySQLDatabase] Creating the tables with {}", tableScript);
	for (const std::string &create : statements)
		connection->Command(create);
}

bool MySQLDatabase::CommitSave(const SaveWork &work)
{
	const std::lock_guard lock(saveMutex);
	if (isInDoubt)
		throw DatabaseError("An earlier save may or may not have landed", DatabaseError::Kind::CommitUnknown);
	// Before the transaction, because Restore needs the mutex of the locks, whose holder may be
	// waiting for another server's `serversave` row. With our own row already locked, two servers
	// could wait for each other.
	locks.Restore();

	// Raised once per save, not per attempt, and never reused after a failure. If save 7 rolled
	// back and the answer to save 8 is missing, the row holds 8 if it landed and an older number
	// if not.
	++saveNumber;
	bool isCommitting = false;
	try
	{
		return Transact(
			[&]
			{
				// Transact may run this again after a deadlock. A value left from the first run
				// would make an error before the commit look like a commit without an answer.
				isCommitting = false;
				const auto connection = AcquireConnection();
				// In this order: from here on, a server that takes over one of our locks waits for this transaction.
				WriteSaveNumber(*connection, serverId, saveNumber);
				locks.Verify(*connection);
				isCommitting = work(*this);
				return isCommitting;
			});
	}
	catch (const DatabaseError &error)
	{
		// A conflict is an answer: the transaction was rolled back. Errors before the commit leave
		// isCommitting false and need no check either. If the save did not land, the first error
		// goes on to the caller.
		if (isCommitting && error.kind != DatabaseError::Kind::Conflict && HasLastSaveLanded())
			return true;
		throw;
	}
}

bool MySQLDatabase::HasLastSaveLanded()
{
	LogDevelopment("[MySQLDatabase] A commit got no answer: waiting for the database to tell whether it landed");
	for (auto lastRunning = std::chrono::steady_clock::now();; std::this_thread::sleep_for(commitPollInterval))
	{
		try
		{
			// A locking read waits for the old transaction if the database is still committing it.
			const auto number = AcquireConnection()->Scalar(
				"SELECT number FROM serversave WHERE serverId=@serverId FOR UPDATE", {{"@serverId", serverId}});
			// The save's job began before the outage, so its success doesn't end it.
			outages.ReportAnswer(outages.Revision(), __func__);
			return number == saveNumber;
		}
		catch (const DatabaseError &error)
		{
			outages.ReportLost(outages.Revision(), __func__, error.what());
			const auto now = std::chrono::steady_clock::now();
			// Moves along with each failed try until shutdown begins, so shutdownWait counts from
			// about then and not from the start of the outage. Until then the loop goes on without
			// a limit.
			if (!isShuttingDown)
				lastRunning = now;
			isInDoubt = now - lastRunning > std::chrono::duration<double>(shutdownWait);
			if (isInDoubt)
				throw DatabaseError(fmt::format("The last save may or may not have landed: {}", error.what()),
									DatabaseError::Kind::CommitUnknown);
		}
	}
}

void MySQLDatabase::LockGuildNames()
{
	// All servers write the same row, so they queue here until the holder's transaction ends.
	// Outside a transaction the row would be free again as soon as the statement is done.
	WriteSaveNumber(*AcquireConnection(), "guild names", 0); // a row that serves as a mutex
}

std::unique_ptr<SqlConnection> MySQLDatabase::OpenConnection()
{
	MySQLConnectionSettings settings{address, port, username, password, dbName};
	try
	{
		// Never the address or the name: half the world would be stored in another database.
		const Json config = ConfigReader::ReadFile(configPath);
		ConfigReader::ReadConfigs(config, "mySqlUsername", settings.username, username);
		ConfigReader::ReadConfigs(config, "mySqlPassword", settings.password, password);
		hasConfigMistake = false;
	}
	catch (const ConfigError &) // its text may hold the password
	{
		// Only the first failure in a row is logged, even if several threads open connections. A
		// successful read clears the flag, so a new mistake is logged again.
		if (!hasConfigMistake.exchange(true))
			LogWarning("[MySQLDatabase] There is a mistake in {}: the user and password of the start are used",
					   configPath);
	}
	return std::make_unique<MySQLConnection>(settings);
}

}
