#pragma once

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

// A value for a place in a statement. Refers to texts: they must live until the statement has run.
class SqlParameter
{
public:
	enum class Kind
	{
		Integer,
		Fraction,
		Text,
	};

	// `name` begins with "@"; the value goes to each place where the statement has that name.
	SqlParameter(std::string_view name, std::string_view value) : name(name), kind(Kind::Text), text(value) {}
	SqlParameter(std::string_view name, const std::string &value) : SqlParameter(name, std::string_view(value)) {}
	SqlParameter(std::string_view name, const char *value) : SqlParameter(name, std::string_view(value)) {}
	SqlParameter(std::string_view name, std::floating_point auto value)
		: name(name), kind(Kind::Fraction), fraction(value)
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
	double fraction = 0.0;
	std::string_view text;
};

// One statement as database engines take it: a "?" at each place for a value.
struct SqlStatement
{
	std::string text;
	std::vector<std::string> names; // with their "@", one for each "?"
};

// Splits a text at each ";" and puts "?" in place of each "@name", both outside quotes. Empty statements are left out.
std::vector<SqlStatement> SplitStatements(std::string_view sql);

// An open connection to a database, used by one thread at a time. What fails throws a DatabaseError.
//
// Values are never part of a statement's text:
//   connection.Run("UPDATE party SET leaderId=@leaderId WHERE id=@id", {{"@leaderId", leaderId}, {"@id", id}});
// A text may hold several statements, separated by ";". Statements are kept prepared, so the texts should be constant.
class SqlConnection
{
public:
	using Parameters = std::initializer_list<SqlParameter>;

	SqlConnection() = default;
	virtual ~SqlConnection() = default;
	SqlConnection(const SqlConnection &) = delete;
	SqlConnection &operator=(const SqlConnection &) = delete;

	// Gives the number of rows that the last statement added, deleted or found to change.
	std::int64_t Run(std::string_view sql, Parameters parameters = {});
	// The rows of the first statement that has columns.
	RowsReader Read(std::string_view sql, Parameters parameters = {});
	// The whole number in the first column of the first row.
	std::optional<std::int64_t> Scalar(std::string_view sql, Parameters parameters = {});
	// Runs a statement without values, once: changes of tables, for example.
	virtual void Command(const std::string &sql) = 0;

	// The number that the database gave to the last inserted row.
	virtual std::int64_t LastInsertId() = 0;
	// False once it can't be used any more.
	virtual bool IsAlive() { return true; }

	// Everything between its making and Commit happens as a whole or not at all, also when something in between throws.
	// One inside another is undone by itself, but is done only with the outer one.
	class Transaction
	{
	public:
		enum Purpose
		{
			ReadOnly, // several queries see the same state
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
	class Prepared
	{
	public:
		virtual ~Prepared() = default;
		// One value for each name, in their order. Fills `rows` when it has columns. Gives the number of rows as Run
		// does.
		virtual std::int64_t Execute(std::span<const SqlParameter *const> values, RowsReader *rows) = 0;
		std::vector<std::string> names;
	};
	virtual std::unique_ptr<Prepared> Prepare(const std::string &statement) = 0;
	virtual const char *BeginCommand(Transaction::Purpose purpose) const = 0;

	// To be dropped before the connection is closed.
	void DropPrepared() { prepared.clear(); }

private:
	struct TextHash
	{
		using is_transparent = void;
		std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
	};
	using Statements = std::vector<std::unique_ptr<Prepared>>;

	std::int64_t Execute(std::string_view sql, Parameters parameters, RowsReader *rows);
	std::int64_t ExecuteOnce(std::string_view sql, Parameters parameters, RowsReader *rows);

	std::unordered_map<std::string, Statements, TextHash, std::equal_to<>> prepared;
	int transactionCount = 0;
	bool isUndone = false; // the database gave up the whole transaction: nothing more may run in it
};

}
