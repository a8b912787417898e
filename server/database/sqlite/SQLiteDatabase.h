#pragma once

#include <filesystem>
#include <string>

#include "server/database/sql/SqlDatabase.h"
#include "server/database/sqlite/SQLiteLocks.h"

namespace Talvaro::MMO
{

// The SQLite backend, for servers on one machine with no setup. Several processes may share the file.
class SQLiteDatabase : public SqlDatabase
{
public:
	std::string configPath = "./config/sqliteConfig.json";

	std::string dbPath = "./questhall.sqlite3";       // "sqliteDbPath" in the configuration file
	std::string editorDbPath = "./questhall.sqlite3"; // replaces dbPath while isEditor is set
	bool isEditor = false;                            // see MMOServerInstance::isEditor

	static void Describe(ClassInfo<SQLiteDatabase> &c);

	SQLiteDatabase();
	~SQLiteDatabase() override { Close(); }

	// Reads the configuration file, then creates or migrates the database file.
	void Initialize() override;

	void LockGuildNames() override {} // a write transaction locks the whole file

	// Called after the migration and before any job.
	static inline constinit DevExtHook<SQLiteDatabase> initHook{"SQLiteDatabase", "Init"};

	// The path of the database file. On mobile platforms it is relative to the game's data folder.
	std::string ResolvePath() const;
	// False on every platform that the servers are built for.
	static inline bool (*isMobilePlatform)() = [] { return false; };

protected:
	std::unique_ptr<SqlConnection> OpenConnection() override;
	OwnershipLocks &Locks() override { return locks; }

private:
	std::string path;
	SQLiteLocks locks;
};

}
