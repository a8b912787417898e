#include "server/database/mysql/MySQLDatabase.h"

#include <fmt/core.h>

#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "server/database/mysql/MySQLConnection.h"
#include "server/database/sql/ConfigReader.h"

namespace Talvaro::MMO
{

void MySQLDatabase::Describe(ClassInfo<MySQLDatabase> &c)
{
	c.Base<SqlDatabase>();
	c.Field("address", &MySQLDatabase::address);
	c.Field("port", &MySQLDatabase::port);
	c.Field("username", &MySQLDatabase::username);
	c.Field("password", &MySQLDatabase::password);
	c.Field("dbName", &MySQLDatabase::dbName);
}

MySQLDatabase::MySQLDatabase() : SqlDatabase("MySQLDatabase", 8, 8) {}

void MySQLDatabase::Initialize()
{
	const Json config = ConfigReader::ReadFile(tag, configPath);
	ConfigReader::ReadConfigs(config, "mySqlAddress", address, address);
	ConfigReader::ReadConfigs(config, "mySqlPort", port, port);
	ConfigReader::ReadConfigs(config, "mySqlUsername", username, username);
	ConfigReader::ReadConfigs(config, "mySqlPassword", password, password);
	ConfigReader::ReadConfigs(config, "mySqlDbName", dbName, dbName);
	if (port < 1 || port > 65535)
		throw DatabaseError(fmt::format("{}: there is no port {}", configPath, port));
	LogInfo("[MySQLDatabase] The database is {} at {}", dbName, address);
	AcquireConnection()->Scalar("SELECT id FROM party LIMIT 1"); // throws if the schema is missing
}

std::unique_ptr<SqlConnection> MySQLDatabase::OpenConnection()
{
	return std::make_unique<MySQLConnection>(MySQLConnectionSettings{address, port, username, password, dbName});
}

}
