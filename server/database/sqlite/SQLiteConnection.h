#pragma once

#include <string>

#include "server/database/sql/SqlConnection.h"

struct sqlite3;

namespace Talvaro::MMO
{

// A connection to an SQLite file, which is created if it is missing.
class SQLiteConnection final : public SqlConnection
{
public:
	explicit SQLiteConnection(const std::string &path);
	~SQLiteConnection() override;

	void Command(const std::string &sql) override;
	std::int64_t LastInsertId() override;
	bool IsAlive() override;

protected:
	std::unique_ptr<PreparedStatement> Prepare(const std::string &statement) override;
	// Take the write lock up front: upgrading a read lock later can fail with SQLITE_BUSY.
	void Begin(Transaction::Purpose purpose) override
	{
		Command(purpose == Transaction::Write ? "BEGIN IMMEDIATE" : "BEGIN");
	}

private:
	class Statement;

	sqlite3 *database = nullptr;
};

}
