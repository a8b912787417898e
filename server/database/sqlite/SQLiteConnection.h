#pragma once

#include <string>

#include "server/database/sql/SqlConnection.h"

struct sqlite3;

namespace Talvaro::MMO
{

// An SQLite database file, made when it is missing.
class SQLiteConnection final : public SqlConnection
{
public:
	explicit SQLiteConnection(const std::string &path);
	~SQLiteConnection() override;

	void Command(const std::string &sql) override;
	std::int64_t LastInsertId() override;
	bool IsAlive() override;

protected:
	std::unique_ptr<Prepared> Prepare(const std::string &statement) override;
	// The right to write is taken at once: asked for later, it could be refused.
	const char *BeginCommand(Transaction::Purpose purpose) const override
	{
		return purpose == Transaction::Write ? "BEGIN IMMEDIATE" : "BEGIN";
	}

private:
	class Statement;

	sqlite3 *database = nullptr;
};

}
