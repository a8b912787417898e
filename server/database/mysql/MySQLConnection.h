#pragma once

#include <string>

#include "server/database/sql/SqlConnection.h"

struct st_mysql;

namespace Talvaro::MMO
{

// Where a MySQL or MariaDB server is and who asks.
struct MySQLAddress
{
	std::string address; // a host, or the path of a socket on this machine
	int port = 3306;
	std::string username;
	std::string password;
	std::string dbName;
};

class MySQLConnection final : public SqlConnection
{
public:
	explicit MySQLConnection(const MySQLAddress &address);
	~MySQLConnection() override;

	void Command(const std::string &sql) override;
	std::int64_t LastInsertId() override { return lastInsertId; }
	bool IsAlive() override;

protected:
	std::unique_ptr<Prepared> Prepare(const std::string &statement) override;
	const char *BeginCommand(Transaction::Purpose purpose) const override
	{
		return purpose == Transaction::Write ? "START TRANSACTION" : "START TRANSACTION READ ONLY";
	}

private:
	class Statement;

	st_mysql *mysql = nullptr;
	std::int64_t lastInsertId = 0;
	bool isLost = false;
};

}
