#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "server/database/sql/RowsReader.h"

namespace Talvaro::MMO
{

// A named bind parameter. Strings are not copied and must outlive the statement's execution.
class SqlParameter
{
public:
	enum class Kind
	{
		Integer,
		Float,
		Text,
	};

	// `name` starts with "@". The value is bound to every occurrence of that name.
	SqlParameter(std::string_view name, std::string_view value) : name(name), kind(Kind::Text), text(value) {}
	SqlParameter(std::string_view name, const std::string &value) : SqlParameter(name, std::string_view(value)) {}
	SqlParameter(std::string_view name, const char *value) : SqlParameter(name, std::string_view(value)) {}
	// NaN and infinity, which no column can hold, are stored as 0.
	SqlParameter(std::string_view name, std::floating_point auto value)
		: name(name), kind(Kind::Float), real(std::isfinite(value) ? value : 0)
	{
	}
	template <class T>
		requires(std::is_integral_v<T> || std::is_enum_v<T>)
	SqlParameter(std::string_view name, T value)
		: name(name), kind(Kind::Integer), integer(static_cast<std::int64_t>(value))
	{
	}

	std::string_view name;
	Kind kind;
	std::int64_t integer = 0;
	double real = 0.0;
	std::string_view text;
};

// A single statement with positional "?" placeholders.
struct SqlStatement
{
	std::string text;
	std::vector<std::string> names; // one per placeholder, including the "@"
};

// Splits at each ";" and replaces each "@name" with "?", except inside quotes. Empty statements are dropped.
std::vector<SqlStatement> SplitStatements(std::string_view sql);

// An open database connection, used by one thread at a time. Failures throw DatabaseError.
//
// Values are always bound as parameters, never formatted into the SQL:
//   connection.Run("UPDATE party SET leaderId=@leaderId WHERE id=@id", {{"@leaderId", leaderId}, {"@id", id}});
// The SQL may hold several statements separated by ";". Prepared statements are cached by SQL, so keep it constant.
// Compare string ids with "==", which is bytewise on every backend: MariaDB's "=" ignores trailing blanks.
class SqlConnection
{
public:
	using Parameters = std::initializer_list<SqlParameter>;

	SqlConnection() = default;
	virtual ~SqlConnection() = default;
	SqlConnection(const SqlConnection &) = delete;
	SqlConnection &operator=(const SqlConnection &) = delete;

	// Returns the number of rows that the last statement inserted, deleted or matched for update.
	std::int64_t Run(std::string_view sql, Parameters parameters = {});
	std::int64_t Run(std::string_view sql, std::span<const SqlParameter> parameters);
	// Returns the rows of the first statement that has a result set.
	RowsReader Read(std::string_view sql, Parameters parameters = {});
	// Returns the integer in the first column of the first row.
	std::optional<std::int64_t> Scalar(std::string_view sql, Parameters parameters = {});
	// Runs a statement without parameters or caching, for example DDL.
	virtual void Command(const std::string &sql) = 0;

	// The auto-increment id of the last inserted row.
	virtual std::int64_t LastInsertId() = 0;
	// False once the connection is unusable.
	virtual bool IsAlive() { return true; }

	// An RAII transaction: it rolls back on destruction unless Commit was called. A nested transaction is a savepoint,
	// which can roll back alone but becomes permanent only with the outermost commit.
	class Transaction
	{
	public:
		enum Purpose
		{
			ReadOnly, // a consistent snapshot for several queries
			Write,
		};
		explicit Transaction(SqlConnection &connection, Purpose purpose = Write);
		~Transaction();
		Transaction(const Transaction &) = delete;
		Transaction &operator=(const Transaction &) = delete;

		void Commit();

	private:
		SqlConnection &connection;
		const int depth; // 1 for the outermost
		bool isOpen = true;
	};
	bool IsInTransaction() const { return transactionCount > 0; }

protected:
	class PreparedStatement
	{
	public:
		virtual ~PreparedStatement() = default;
		// Binds one value per name, in order, and fills `rows` if there is a result set. Returns the row count like
		// Run.
		virtual std::int64_t Execute(std::span<const SqlParameter *const> values, RowsReader *rows) = 0;
		std::vector<std::string> names;
	};
	virtual std::unique_ptr<PreparedStatement> Prepare(const std::string &statement) = 0;
	virtual void Begin(Transaction::Purpose purpose) = 0;

	// Must be called before the connection is closed.
	void ClearStatementCache() { statementCache.clear(); }

private:
	struct StringHash
	{
		using is_transparent = void;
		std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
	};
	using Statements = std::vector<std::unique_ptr<PreparedStatement>>;

	std::int64_t Execute(std::string_view sql, std::span<const SqlParameter> parameters, RowsReader *rows);
	std::int64_t ExecuteOnce(std::string_view sql, std::span<const SqlParameter> parameters, RowsReader *rows);

	std::unordered_map<std::string, Statements, StringHash, std::equal_to<>> statementCache;
	int transactionCount = 0;
	bool isAborted = false; // the database rolled back the transaction; further statements in it fail
};

}
