/*
 * Implements a database connection on the MySQL client library, with prepared statements for bound
 * values and plain commands for transaction control. Prepare rewrites the SQL text and creates a
 * Statement, whose Execute binds the values, runs it and copies out any rows. Both paths turn
 * library errors into a DatabaseError with a kind from KindOf, and a ConnectionLost kind also sets
 * isLost. That flag is never cleared here, so IsAlive stays false from then on. Each successful
 * use renews lastUse, from which IsAlive judges how long the connection has been silent.
 */
#include "server/database/mysql/MySQLConnection.h"

#include <array>
#include <cerrno>
#include <mutex>

#include <fmt/core.h>
#include <mysql.h>
#include <sys/socket.h>

#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

namespace
{

constexpr unsigned connectTimeoutSeconds = 5;
constexpr unsigned queryTimeoutSeconds = 90; // longer than the server's lock wait timeout

// Error codes of the server and the client library.
constexpr unsigned duplicateKey = 1062, lockWaitTimeout = 1205, deadlock = 1213, changedSinceRead = 1020;
constexpr unsigned diskFull = 1021, tableFull = 1114, readOnly = 1290, commandDenied = 1142;
constexpr unsigned serverShutdown = 1053, connectionKilled = 1927, firstClientError = 2000, lastClientError = 2999;

// ConnectionLost covers more than a broken socket: a full disk or a read-only server also counts,
// since nothing can be saved there. Client library errors are matched as a range, so 2006 is a
// lost connection, while 1213 is a Conflict.
DatabaseError::Kind KindOf(unsigned code)
{
	if (code == duplicateKey)
		return DatabaseError::Kind::Duplicate;
	if (code == lockWaitTimeout || code == deadlock || code == changedSinceRead)
		return DatabaseError::Kind::Conflict;
	if (code == diskFull || code == tableFull || code == readOnly || code == commandDenied || code == serverShutdown ||
		code == connectionKilled || (code >= firstClientError && code <= lastClientError))
		return DatabaseError::Kind::ConnectionLost;
	return DatabaseError::Kind::Other;
}

// The optimizer scans a table that it believes to be small. A DELETE then waits for the rows of other servers' saves,
// which ends in deadlocks. Only the multi-table form takes a hint. Keys are named after their first column.
void ForceIndexOfDelete(std::string &statement)
{
	// With a table named items, "DELETE FROM items WHERE characterId=?" becomes "DELETE items FROM
	// items FORCE INDEX (characterId) WHERE characterId=?". The result no longer begins with this
	// prefix, so the second key can't rewrite it again. A table without an index of that name
	// would make the statement fail.
	constexpr std::string_view start = "DELETE FROM ";
	for (const char *key : {"characterId", "storageType"})
		if (const auto end = statement.find(fmt::format(" WHERE {}=", key));
			statement.starts_with(start) && end != statement.npos)
			statement.replace(0, end,
							  fmt::format("DELETE {0} FROM {0} FORCE INDEX ({1})",
										  statement.substr(start.size(), end - start.size()), key));
}
}

// Owns the library's statement handle and keeps a reference to its connection, which must outlive
// it.
class MySQLConnection::Statement final : public PreparedStatement
{
public:
	Statement(MySQLConnection &connection, const std::string &text)
		: connection(connection), statement(mysql_stmt_init(connection.mysql))
	{
		if (!statement)
			throw DatabaseError("Out of memory");
		const my_bool yes = 1;
		// Makes mysql_stmt_store_result compute max_length for each column, from which ReadRows
		// sizes its text buffers.
		mysql_stmt_attr_set(statement, STMT_ATTR_UPDATE_MAX_LENGTH, &yes);
		if (mysql_stmt_prepare(statement, text.data(), text.size()))
		{
			// The text and code must be copied before the handle that holds them is closed. It is
			// closed here because the destructor doesn't run when a constructor throws.
			const std::string reason = mysql_stmt_error(statement);
			const unsigned code = mysql_stmt_errno(statement);
			mysql_stmt_close(statement);
			connection.isLost |= KindOf(code) == DatabaseError::Kind::ConnectionLost;
			throw DatabaseError(reason, KindOf(code));
		}
	}
	~Statement() override { mysql_stmt_close(statement); }

	// Returns the affected rows for a statement without a result set, and otherwise the number of
	// rows fetched. An update that matches three rows but changes one returns 3, because of
	// CLIENT_FOUND_ROWS. Without a reader, rows are only counted. Each successful run overwrites
	// lastInsertId, so read it before executing anything else.
	std::int64_t Execute(std::span<const SqlParameter *const> values, RowsReader *rows) override
	{
		std::array<MYSQL_BIND, 64> binds{};
		for (std::size_t i = 0; i < values.size(); ++i)
			Bind(binds[i], *values[i]);
		if (!values.empty() && mysql_stmt_bind_param(statement, binds.data()))
			Fail();
		if (mysql_stmt_execute(statement))
			Fail();
		connection.lastUse = std::chrono::steady_clock::now();
		connection.lastInsertId = static_cast<std::int64_t>(mysql_stmt_insert_id(statement));
		if (mysql_stmt_field_count(statement) == 0)
			return static_cast<std::int64_t>(mysql_stmt_affected_rows(statement));

		// Frees the buffered result on every way out, also when ReadRows throws, so that the
		// statement can be executed again.
		const struct ResultGuard
		{
			~ResultGuard() { mysql_stmt_free_result(statement); }
			MYSQL_STMT *statement;
		} resultGuard{statement};
		if (mysql_stmt_store_result(statement))
			Fail();
		if (rows)
			ReadRows(*rows);
		return static_cast<std::int64_t>(mysql_stmt_num_rows(statement));
	}

private:
	[[noreturn]] void Fail()
	{
		const auto kind = KindOf(mysql_stmt_errno(statement));
		connection.isLost |= kind == DatabaseError::Kind::ConnectionLost;
		throw DatabaseError(mysql_stmt_error(statement), kind);
	}

	// Binds pointers, not copies: the parameters must stay alive and unchanged until
	// mysql_stmt_execute returns.
	static void Bind(MYSQL_BIND &bind, const SqlParameter &value)
	{
		switch (value.kind)
		{
		case SqlParameter::Kind::Integer:
			bind.buffer_type = MYSQL_TYPE_LONGLONG;
			bind.buffer = const_cast<std::int64_t *>(&value.integer);
			break;
		case SqlParameter::Kind::Float:
			bind.buffer_type = MYSQL_TYPE_DOUBLE;
			bind.buffer = const_cast<double *>(&value.real);
			break;
		case SqlParameter::Kind::Text:
			bind.buffer_type = MYSQL_TYPE_STRING;
			bind.buffer = const_cast<char *>(value.text.empty() ? "" : value.text.data());
			bind.buffer_length = value.text.size();
			break;
		}
	}

	// The result buffer for one column.
	struct Column
	{
		std::int64_t integer = 0;
		double real = 0.0;
		float single = 0.0f;
		std::string text;
		unsigned long length = 0;
		my_bool isNull = 0;
	};

	// The library writes each row into the same column buffers, so the values are copied out
	// before the next fetch. The binds point into columns, which must not be resized after this.
	void ReadRows(RowsReader &rows)
	{
		const MYSQL_FIELD *fields = mariadb_stmt_fetch_fields(statement);
		const unsigned count = mysql_stmt_field_count(statement);
		std::vector<Column> columns(count);
		std::vector<MYSQL_BIND> binds(count);
		for (unsigned i = 0; i < count; ++i)
		{
			rows.columns.emplace_back(fields[i].name, fields[i].name_length);
			MYSQL_BIND &bind = binds[i];
			Column &column = columns[i];
			bind.length = &column.length;
			bind.is_null = &column.isNull;
			switch (fields[i].type)
			{
			case MYSQL_TYPE_TINY:
			case MYSQL_TYPE_SHORT:
			case MYSQL_TYPE_INT24:
			case MYSQL_TYPE_LONG:
			case MYSQL_TYPE_LONGLONG:
				bind.buffer_type = MYSQL_TYPE_LONGLONG;
				bind.buffer = &column.integer;
				break;
			case MYSQL_TYPE_FLOAT: // fetching as a double would round it to display precision
				bind.buffer_type = MYSQL_TYPE_FLOAT;
				bind.buffer = &column.single;
				break;
			case MYSQL_TYPE_DOUBLE:
				bind.buffer_type = MYSQL_TYPE_DOUBLE;
				bind.buffer = &column.real;
				break;
			default:
				// A longest value of 200 bytes gives a buffer of 200, and one of 5 bytes gives 32.
				// The length reported for each row then cuts the text to its real size.
				column.text.resize(std::max(fields[i].max_length, 32ul)); // date columns report no length
				bind.buffer_type = MYSQL_TYPE_STRING;
				bind.buffer = column.text.data();
				bind.buffer_length = column.text.size();
			}
		}
		if (mysql_stmt_bind_result(statement, binds.data()))
			Fail();

		int result;
		while ((result = mysql_stmt_fetch(statement)) == 0)
		{
			auto &row = rows.data.emplace_back();
			row.reserve(count);
			for (unsigned i = 0; i < count; ++i)
				if (columns[i].isNull)
					row.emplace_back();
				else if (binds[i].buffer_type == MYSQL_TYPE_LONGLONG)
					row.emplace_back(columns[i].integer);
				else if (binds[i].buffer_type == MYSQL_TYPE_FLOAT)
					row.emplace_back(double{columns[i].single});
				else if (binds[i].buffer_type == MYSQL_TYPE_DOUBLE)
					row.emplace_back(columns[i].real);
				else
					row.emplace_back(columns[i].text.substr(0, columns[i].length));
		}
		// Truncation is a status of its own and sets no library error, so Fail would have nothing
		// to report.
		if (result == MYSQL_DATA_TRUNCATED)
			throw DatabaseError("A fetched value was truncated");
		if (result != MYSQL_NO_DATA)
			Fail();
	}

	MySQLConnection &connection;
	MYSQL_STMT *statement;
};

MySQLConnection::MySQLConnection(const MySQLConnectionSettings &address)
{
	// Initializing the library is not thread-safe, and connections may be opened from several
	// threads at once.
	static std::once_flag once;
	std::call_once(once, [] { mysql_server_init(0, nullptr, nullptr); });

	mysql = mysql_init(nullptr);
	if (!mysql)
		throw DatabaseError("Out of memory");
	mysql_options(mysql, MYSQL_OPT_CONNECT_TIMEOUT, &connectTimeoutSeconds);
	mysql_options(mysql, MYSQL_OPT_READ_TIMEOUT, &queryTimeoutSeconds);
	mysql_options(mysql, MYSQL_OPT_WRITE_TIMEOUT, &queryTimeoutSeconds);
	mysql_options(mysql, MYSQL_SET_CHARSET_NAME, "utf8mb4");
	// Strict mode rejects oversized values instead of truncating them. Times are in UTC.
	mysql_options(mysql, MYSQL_INIT_COMMAND,
				  "SET sql_mode='STRICT_ALL_TABLES,NO_ENGINE_SUBSTITUTION', time_zone='+00:00'");
	// The default level locks the gaps between rows, so saves of unrelated characters would deadlock.
	mysql_options(mysql, MYSQL_INIT_COMMAND, "SET SESSION TRANSACTION ISOLATION LEVEL READ COMMITTED");
	mysql_options(mysql, MYSQL_INIT_COMMAND, fmt::format("SET SESSION wait_timeout={}", IdleTimeout.count()).c_str());

	// A path selects a Unix socket. The client library uses the socket argument only for the host
	// "localhost", and the port then has no effect.
	const bool isSocket = address.address.starts_with('/');
	// CLIENT_FOUND_ROWS: an update counts matched rows, including unchanged ones.
	if (!mysql_real_connect(mysql, isSocket ? "localhost" : address.address.c_str(), address.username.c_str(),
							address.password.c_str(), address.dbName.c_str(), static_cast<unsigned>(address.port),
							isSocket ? address.address.c_str() : nullptr, CLIENT_FOUND_ROWS))
	{
		const std::string reason = mysql_error(mysql);
		mysql_close(mysql);
		throw DatabaseError(fmt::format("Can't reach the database \"{}\" at {}{}: {}", address.dbName, address.address,
										isSocket ? "" : fmt::format(":{}", address.port), reason),
							DatabaseError::Kind::ConnectionLost);
	}
	lastUse = std::chrono::steady_clock::now();
}

MySQLConnection::~MySQLConnection()
{
	// Statements are closed while the connection is still open, so that the server can be told to
	// drop them.
	ClearStatementCache();
	mysql_close(mysql);
}

// For SQL that returns no rows. A result set would stay unread here and block the next command on
// this connection.
void MySQLConnection::Command(const std::string &sql)
{
	if (mysql_real_query(mysql, sql.data(), sql.size()) == 0)
	{
		lastUse = std::chrono::steady_clock::now();
		return;
	}
	const auto kind = KindOf(mysql_errno(mysql));
	isLost |= kind == DatabaseError::Kind::ConnectionLost;
	throw DatabaseError(mysql_error(mysql), kind);
}

// With an IdleTimeout of 400 seconds, a connection silent for more than 300 is given up, well
// before the server closes it.
bool MySQLConnection::IsAlive()
{
	// The next statement must not meet the end of a silent connection.
	if (isLost || std::chrono::steady_clock::now() - lastUse > IdleTimeout * 3 / 4)
		return false;
	// The server never sends unsolicited data, so a readable socket means that the connection was closed.
	char byte;
	const auto socket = static_cast<int>(mysql_get_socket(mysql));
	// Only "would block" means alive. A return of 0 is a closed connection, and MSG_PEEK leaves
	// any waiting data in place.
	return recv(socket, &byte, 1, MSG_PEEK | MSG_DONTWAIT) < 0 && (errno == EAGAIN || errno == EWOULDBLOCK);
}

void MySQLConnection::Begin(Transaction::Purpose purpose)
{
	if (purpose == Transaction::Write)
		return Command("START TRANSACTION");
	// Gives all reads of the transaction one consistent snapshot, which the session's READ
	// COMMITTED level doesn't. It must come before the start, as the level can't change inside a
	// transaction.
	Command("SET TRANSACTION ISOLATION LEVEL REPEATABLE READ"); // for this transaction only
	Command("START TRANSACTION READ ONLY");
}

std::unique_ptr<SqlConnection::PreparedStatement> MySQLConnection::Prepare(const std::string &statement)
{
	// Values are bound, so "==" can only be the operator. A binary comparison with a parameter still uses the index.
	std::string text = statement;
	// Turns "name==?" into "name=BINARY ?". The "=" stays directly behind the column, so
	// ForceIndexOfDelete still recognizes " WHERE characterId=" afterwards.
	for (std::size_t at = 0; (at = text.find("==", at)) != text.npos;)
		text.replace(at, 2, "=BINARY ");
	ForceIndexOfDelete(text);
	return std::make_unique<Statement>(*this, text);
}

}
