#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>

#include "server/database/mysql/MySQLLocks.h"
#include "server/database/sql/SqlDatabase.h"

namespace Talvaro::MMO
{

// The MySQL and MariaDB backend, for clusters on several machines. config/mySqlTables.sql creates its tables.
class MySQLDatabase : public SqlDatabase
{
public:
	std::string configPath = "./config/mySqlConfig.json";

	// Each can be overridden in the configuration file: "mySqlAddress" and so on. User and password are read from there
	// for each new connection, so they can be changed while the server runs.
	std::string address = "127.0.0.1"; // or the path of a Unix socket
	std::int32_t port = 3306;
	std::string username = "root";
	std::string password;
	std::string dbName = "questhall";
	// The path of config/mySqlTables.sql, to have Initialize create missing tables. Needs the CREATE privilege.
	std::string tableScript;

	// After BeginShutdown: for how many seconds a save whose commit got no answer waits for the database to tell.
	double shutdownWait = 20.0;

	static void Describe(ClassInfo<MySQLDatabase> &c);

	MySQLDatabase();
	~MySQLDatabase() override { Close(); }

	// Reads the configuration file and tests the connection.
	void Initialize() override;
	void BeginShutdown() override { isShuttingDown = true; }

	bool CommitSave(const SaveWork &work) override;
	void LockGuildNames() override;

protected:
	std::unique_ptr<SqlConnection> OpenConnection() override;
	OwnershipLocks &Locks() override { return locks; }

private:
	void RunTableScript();
	bool HasLastSaveLanded();

	const std::string serverId; // random; this server's row in `serversave`
	MySQLLocks locks;
	std::atomic<bool> isShuttingDown = false;
	std::atomic<bool> hasConfigMistake = false; // logged, and not mended since

	std::mutex saveMutex;
	std::int64_t saveNumber = 0;
	bool isInDoubt = false; // gave up on a commit: a later save could count its gold and items twice
};

}
