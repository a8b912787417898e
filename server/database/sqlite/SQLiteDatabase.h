#pragma once

#include <filesystem>
#include <string>

#include "server/database/sql/SqlDatabase.h"

namespace Talvaro::MMO
{

// The database in a file, for a server that starts by itself. Several processes may use one file.
class SQLiteDatabase : public SqlDatabase
{
public:
	static constexpr const char *configPath = "./config/sqliteConfig.json";

	std::string dbPath = "./questhall.sqlite3";       // "sqliteDbPath" of the configuration file
	std::string editorDbPath = "./questhall.sqlite3"; // in place of it while the game runs in an editor

	static void Describe(ClassInfo<SQLiteDatabase> &c);

	SQLiteDatabase();
	~SQLiteDatabase() override { Close(); }

	// Reads the configuration file, then makes the database file or brings it to today's form.
	void Initialize() override;

	// After the schema is ready, before any job.
	static inline constinit DevExtHook<SQLiteDatabase> initHook{"SQLiteDatabase", "Init"};

	// The file for the configured path. Phones allow files below the game's own data folder only.
	std::string ResolvePath() const;
	// What ResolvePath goes by. There is no editor and no server on a phone, but for tests.
	static inline bool (*isMobilePlatform)() = [] { return false; };
	static inline bool (*isEditor)() = [] { return false; };

protected:
	std::unique_ptr<SqlConnection> OpenConnection() override;
	bool SavesRecordKindsApart() const override { return false; }

private:
	std::string path;
};

}
