#include "server/database/sqlite/SQLiteDatabase.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "server/database/sql/ConfigReader.h"
#include "server/database/sql/Schema.h"
#include "server/database/sqlite/SQLiteConnection.h"

namespace Talvaro::MMO
{

void SQLiteDatabase::Describe(ClassInfo<SQLiteDatabase> &c)
{
	c.Base<SqlDatabase>();
	c.Fields<&SQLiteDatabase::configPath, &SQLiteDatabase::dbPath, &SQLiteDatabase::editorDbPath>();
}

// All operations share one connection. The extra threads are for password hashing.
SQLiteDatabase::SQLiteDatabase() : SqlDatabase("SQLiteDatabase", 1, 3) {}

void SQLiteDatabase::Initialize()
{
	ConfigReader::ReadConfigs(ConfigReader::ReadFile(tag, configPath), "sqliteDbPath", dbPath, dbPath);
	path = ResolvePath();
	if (dbPath.empty() || path.empty()) // SQLite would open a temporary database
		throw DatabaseError(fmt::format("{}: \"sqliteDbPath\" names no file", configPath));
	LogInfo("[SQLiteDatabase] The database is {}", path);
	UpdateSchema(*AcquireConnection());
	locks.Open(path);
	initHook(*this);
}

std::string SQLiteDatabase::ResolvePath() const
{
	if (isEditor)
		return editorDbPath;
	if (!isMobilePlatform())
		return dbPath;
	std::string below = dbPath.starts_with("./") ? dbPath.substr(1) : dbPath;
	if (!below.starts_with('/'))
		below.insert(0, "/");
	return Application::Current().settings.dataFolder + below;
}

std::unique_ptr<SqlConnection> SQLiteDatabase::OpenConnection()
{
	return std::make_unique<SQLiteConnection>(path);
}

}
