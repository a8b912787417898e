#pragma once

#include <chrono>
#include <string>

#include "server/database/sql/SqlConnection.h"

struct st_mysql;

namespace Talvaro::MMO
{

// The address and credentials of a MySQL or MariaDB server.
struct MySQLConnectionSettings
{
	std::string address; // a host name, or the path of a Unix socket
	int port = 3306;
	std::string username;
	std::string password;
	std::string dbName;
};

class MySQLConnection final : public SqlConnection
{
public:
	// The database ends a connection that is silent for so long. The locks and transactions of a machine that has lost
	// power or network thus end too.
	static constexpr std::chrono::seconds IdleTimeout{20};

	explicit MySQLConnection(const MySQLConnectionSettings &address);
	~MySQLConnection() override;

	void Command(const std::string &sql) override;
	std::int64_t LastInsertId() override { return lastInsertId; }
	bool IsAlive() override;

protected:
	std::unique_ptr<PreparedStatement> Prepare(const std::string &statement) override;
	void Begin(Transaction::Purpose purpose) override;

private:
	class Statement;

	st_mysql *mysql = nullptr;
	std::int64_t lastInsertId = 0;
	bool isLost = false;
	std::chrono::steady_clock::time_point lastUse;
};

}
