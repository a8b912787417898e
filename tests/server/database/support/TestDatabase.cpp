/*
 * Gives a test a fresh, initialized database: a new file in the work folder for SQLite, or a new
 * database on this run's MariaDB server for another name.
 */
#include "tests/server/database/support/TestDatabase.h"

#include <fmt/core.h>

#include "server/database/mysql/MySQLDatabase.h"
#include "server/database/sqlite/SQLiteDatabase.h"
#include "tests/support/MariaDbServer.h"

namespace Talvaro::MMO
{

std::unique_ptr<SqlDatabase> MakeDatabase(const std::string &backEnd)
{
	if (backEnd == "SQLite")
	{
		// Numbers the files, so that no two calls in one process share one.
		static int count = 0;
		auto database = std::make_unique<SQLiteDatabase>();
		database->dbPath = fmt::format("{}/test{}.sqlite3", WorkFolder(), ++count);
		database->Initialize();
		return database;
	}
	auto database = std::make_unique<MySQLDatabase>();
	database->address = MariaDbServer::Get().socket;
	database->dbName = MariaDbServer::Get().MakeDatabase();
	database->Initialize();
	return database;
}

}
