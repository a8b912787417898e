/*
 * Implements a connection on top of an SQLite file. The constructor opens the file and switches it
 * to write-ahead logging; Prepare then makes a Statement, which binds values, steps through the
 * results, copies them into a RowsReader and resets itself for reuse. Failures are sorted by
 * KindOf, which never reports a conflict, so the retry loops above this layer don't repeat them.
 */
#include "server/database/sqlite/SQLiteConnection.h"

#include <chrono>
#include <thread>

#include <fmt/core.h>
#include <sqlite3.h>

#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

namespace
{

// Other processes hold the write lock only briefly, but many may be queued for it.
constexpr int busyTimeoutMilliseconds = 60000;

DatabaseError::Kind KindOf(int extendedCode)
{
	// Checked first because the low byte can't tell these apart: SQLITE_CONSTRAINT_UNIQUE is 2067,
	// and 2067 & 0xFF is 19, the code shared by all constraint failures.
	if (extendedCode == SQLITE_CONSTRAINT_PRIMARYKEY || extendedCode == SQLITE_CONSTRAINT_UNIQUE)
		return DatabaseError::Kind::Duplicate;
	switch (extendedCode & 0xFF)
	{
	case SQLITE_FULL:
	case SQLITE_IOERR:
	case SQLITE_READONLY:
	case SQLITE_CANTOPEN:
	case SQLITE_BUSY:
		return DatabaseError::Kind::ConnectionLost;
	default:
		return DatabaseError::Kind::Other;
	}
}

[[noreturn]] void Fail(sqlite3 *database)
{
	// SQLite keeps only the latest error per connection, so this must come before any other call
	// on `database`.
	throw DatabaseError(sqlite3_errmsg(database), KindOf(sqlite3_extended_errcode(database)));
}

}

class SQLiteConnection::Statement final : public PreparedStatement
{
public:
	Statement(sqlite3 *database, const std::string &text) : database(database)
	{
		// Only the first statement in the text is compiled, which is why the SQL is split
		// beforehand. The flag tells SQLite that the statement will be kept and reused.
		if (sqlite3_prepare_v3(database, text.data(), static_cast<int>(text.size()), SQLITE_PREPARE_PERSISTENT,
							   &statement, nullptr) != SQLITE_OK)
			Fail(database);
	}
	~Statement() override { sqlite3_finalize(statement); }

	std::int64_t Execute(std::span<const SqlParameter *const> values, RowsReader *rows) override
	{
		// A statement that is not reset keeps its transaction open.
		const struct ResetGuard
		{
			~ResetGuard() { sqlite3_reset(statement); }
			sqlite3_stmt *statement;
		} resetGuard{statement};

		for (std::size_t i = 0; i < values.size(); ++i)
			Bind(static_cast<int>(i) + 1, *values[i]);

		int result;
		while ((result = sqlite3_step(statement)) == SQLITE_ROW)
			if (rows)
				AddRow(*rows);
		if (result != SQLITE_DONE)
			Fail(database);
		// Names the columns even when no row came back, so that ExecuteOnce sees the result set as
		// found. A statement without one has no columns and adds nothing.
		if (rows && rows->columns.empty())
			AddColumns(*rows);
		return sqlite3_changes64(database);
	}

private:
	void Bind(int index, const SqlParameter &value)
	{
		int result = SQLITE_OK;
		switch (value.kind)
		{
		case SqlParameter::Kind::Integer:
			result = sqlite3_bind_int64(statement, index, value.integer);
			break;
		case SqlParameter::Kind::Float:
			result = sqlite3_bind_double(statement, index, value.real);
			break;
		case SqlParameter::Kind::Text:
			// A null pointer would bind NULL instead of an empty string. SQLITE_STATIC makes no
			// copy, so the text must stay in place while the statement runs.
			result = sqlite3_bind_text64(statement, index, value.text.empty() ? "" : value.text.data(),
										 value.text.size(), SQLITE_STATIC, SQLITE_UTF8);
			break;
		}
		if (result != SQLITE_OK)
			Fail(database);
	}

	void AddColumns(RowsReader &rows)
	{
		const int count = sqlite3_column_count(statement);
		for (int i = 0; i < count; ++i)
			rows.columns.emplace_back(sqlite3_column_name(statement, i));
	}

	void AddRow(RowsReader &rows)
	{
		if (rows.columns.empty())
			AddColumns(rows);
		auto &row = rows.data.emplace_back();
		row.reserve(rows.columns.size());
		for (int i = 0; i < static_cast<int>(rows.columns.size()); ++i)
			switch (sqlite3_column_type(statement, i))
			{
			case SQLITE_INTEGER:
				row.emplace_back(std::int64_t{sqlite3_column_int64(statement, i)});
				break;
			case SQLITE_FLOAT:
				row.emplace_back(sqlite3_column_double(statement, i));
				break;
			case SQLITE_NULL:
				row.emplace_back();
				break;
			default:
			{
				// The blob is read before its size, the order SQLite recommends, and a zero-length
				// blob comes back as null. Passing the size keeps embedded zero bytes.
				const auto *bytes = static_cast<const char *>(sqlite3_column_blob(statement, i));
				const auto size = static_cast<std::size_t>(sqlite3_column_bytes(statement, i));
				row.emplace_back(bytes ? std::string(bytes, size) : std::string());
			}
			}
	}

	sqlite3 *database;
	sqlite3_stmt *statement = nullptr;
};

SQLiteConnection::SQLiteConnection(const std::string &path)
{
	// Only one thread uses a connection at a time, so SQLite's mutex is not needed.
	if (sqlite3_open_v2(path.c_str(), &database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX,
						nullptr) != SQLITE_OK)
	{
		// The message belongs to the handle, so it is copied before the close. A failed open
		// usually still yields a handle, which has to be closed.
		const std::string reason = database ? sqlite3_errmsg(database) : "out of memory";
		sqlite3_close(database);
		throw DatabaseError(fmt::format("Can't open \"{}\": {}", path, reason));
	}
	sqlite3_extended_result_codes(database, 1);
	sqlite3_busy_timeout(database, busyTimeoutMilliseconds);

	// With write-ahead logging, readers and the writer do not block each other and a commit needs fewer writes. The
	// switch to WAL mode bypasses the busy timeout when several processes attempt it at once, so retry.
	try
	{
		// A hundred pauses of 20 ms add up to about two seconds before giving up.
		for (int retriesLeft = 100;; --retriesLeft)
		{
			if (sqlite3_exec(database, "PRAGMA journal_mode=WAL", nullptr, nullptr, nullptr) == SQLITE_OK)
				break;
			if (retriesLeft == 0 || sqlite3_errcode(database) != SQLITE_BUSY)
				Fail(database);
			std::this_thread::sleep_for(std::chrono::milliseconds(20));
		}
		Command("PRAGMA synchronous=FULL"); // commits survive a power failure
	}
	catch (const DatabaseError &error)
	{
		// The destructor doesn't run for an object whose constructor threw.
		sqlite3_close(database);
		throw DatabaseError(fmt::format("Can't use \"{}\": {}", path, error.what()));
	}
}

SQLiteConnection::~SQLiteConnection()
{
	// SQLite refuses to close a handle with live statements, and the base class would destroy its
	// cache only after this body.
	ClearStatementCache();
	sqlite3_close(database);
}

void SQLiteConnection::Command(const std::string &sql)
{
	if (sqlite3_exec(database, sql.c_str(), nullptr, nullptr, nullptr) != SQLITE_OK)
		Fail(database);
}

std::int64_t SQLiteConnection::LastInsertId()
{
	return sqlite3_last_insert_rowid(database);
}

bool SQLiteConnection::IsAlive()
{
	// Autocommit is off while SQLite has a transaction open. If it is off when no Transaction
	// exists, a leftover one is still open and the connection counts as unusable.
	return IsInTransaction() || sqlite3_get_autocommit(database);
}

std::unique_ptr<SqlConnection::PreparedStatement> SQLiteConnection::Prepare(const std::string &statement)
{
	return std::make_unique<Statement>(database, statement);
}

}
