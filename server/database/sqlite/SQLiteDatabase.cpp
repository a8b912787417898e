#include "server/database/sqlite/SQLiteDatabase.h"

#include <filesystem>

#include <fcntl.h>
#include <unistd.h>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "server/database/sql/ConfigReader.h"
#include "server/database/sql/Schema.h"
#include "server/database/sqlite/SQLiteConnection.h"

namespace Talvaro::MMO
{

namespace
{

// The file holds password hashes. SQLite gives the files beside it the same rights.
void MakePrivate(const std::string &path)
{
	using std::filesystem::perms;
	// Only a new file is opened: closing an existing one would drop the locks that this process has on it.
	if (const int created = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600); created >= 0)
		close(created);
	for (const char *end : {"", "-wal", "-shm"}) // of an older server
	{
		std::error_code error;
		if ((std::filesystem::status(path + end, error).permissions() & perms::others_read) != perms::none && !error)
			std::filesystem::permissions(path + end, perms::owner_read | perms::owner_write, error);
	}
}

}

void SQLiteDatabase::Describe(ClassInfo<SQLiteDatabase> &c)
{
	c.Base<SqlDatabase>();
	c.Fields<&SQLiteDatabase::configPath, &SQLiteDatabase::dbPath, &SQLiteDatabase::editorDbPath>();
}

// All operations share one connection. The four extra threads are for password hashing.
SQLiteDatabase::SQLiteDatabase() : SqlDatabase("SQLiteDatabase", 1, 5) {}

void SQLiteDatabase::Initialize()
{
	const Json config = ConfigReader::ReadFile(tag, configPath);
	ConfigReader::ReadConfigs(config, "sqliteDbPath", dbPath, dbPath);
	ConfigReader::WarnOfUnknownKeys(tag, config, {"sqliteDbPath"});
	path = ResolvePath();
	if (dbPath.empty() || path.empty()) // SQLite would open a temporary database
		throw DatabaseError(fmt::format("{}: \"sqliteDbPath\" names no file", configPath));
	LogInfo("[SQLiteDatabase] The database is {}", path);
	MakePrivate(path);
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
