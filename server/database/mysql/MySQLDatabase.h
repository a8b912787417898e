#pragma once

#include <cstdint>
#include <string>

#include "server/database/sql/SqlDatabase.h"

namespace Talvaro::MMO
{

// The database on a MySQL or MariaDB server, for a cluster on several machines. config/mySqlTables.sql makes its
// tables.
class MySQLDatabase : public SqlDatabase
{
public:
	static constexpr const char *configPath = "./config/mySqlConfig.json";

	// Each can be set in the configuration file: "mySqlAddress" and so on.
	std::string address = "127.0.0.1"; // or the path of a socket
	std::int32_t port = 3306;
	std::string username = "root";
	std::string password;
	std::string dbName = "questhall";

	static void Describe(ClassInfo<MySQLDatabase> &c);

	MySQLDatabase();
	~MySQLDatabase() override { Close(); }

	// Reads the configuration file and sees whether the server answers.
	void Initialize() override;

protected:
	std::unique_ptr<SqlConnection> OpenConnection() override;
	bool SavesRecordKindsApart() const override { return true; }
};

}
