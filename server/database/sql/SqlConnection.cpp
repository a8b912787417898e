/*
 * Runs SQL with named parameters on one connection and keeps track of its nested transactions.
 * Run, Read and Scalar lead to Execute, which retries conflicts around ExecuteOnce; that splits
 * and prepares the SQL on first use, then binds and runs each statement in order. Transaction
 * shares a depth count and an abort flag with these calls, so transactions must end in the reverse
 * order of their creation.
 */
#include "server/database/sql/SqlConnection.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <utility>

#include <fmt/core.h>

#include "engine/core/text/Log.h"
#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

namespace
{

bool IsNameCharacter(char c)
{
	return std::isalnum(static_cast<unsigned char>(c)) || c == '_';
}

// Savepoints are numbered by depth.
std::string Savepoint(const char *command, int depth)
{
	return fmt::format("{} level{}", command, depth);
}

}

// "SET a=@a WHERE b=@b" becomes "SET a=? WHERE b=?" with the names "@a" and "@b".
std::vector<SqlStatement> SplitStatements(std::string_view sql)
{
	std::vector<SqlStatement> statements;
	SqlStatement current;
	char quote = 0;
	const auto end = [&]
	{
		if (current.text.find_first_not_of(" \t\r\n") != std::string::npos)
			statements.push_back(std::move(current));
		current = {};
	};
	for (std::size_t i = 0; i < sql.size(); ++i)
	{
		const char c = sql[i];
		// A doubled quote closes and at once reopens the literal, so 'it''s' passes through
		// unchanged.
		if (quote)
			quote = c == quote ? 0 : quote;
		else if (c == '\'' || c == '"' || c == '`')
			quote = c;
		else if (c == ';')
		{
			end();
			continue;
		}
		else if (c == '@' && i + 1 < sql.size() && IsNameCharacter(sql[i + 1]))
		{
			std::size_t last = i + 1;
			while (last < sql.size() && IsNameCharacter(sql[last]))
				++last;
			current.names.emplace_back(sql.substr(i, last - i));
			current.text += '?';
			i = last - 1;
			continue;
		}
		current.text += c;
	}
	end();
	return statements;
}

std::int64_t SqlConnection::Run(std::string_view sql, Parameters parameters)
{
	return Execute(sql, parameters, nullptr);
}

std::int64_t SqlConnection::Run(std::string_view sql, std::span<const SqlParameter> parameters)
{
	return Execute(sql, parameters, nullptr);
}

RowsReader SqlConnection::Read(std::string_view sql, Parameters parameters)
{
	RowsReader rows;
	Execute(sql, parameters, &rows);
	return rows;
}

std::optional<std::int64_t> SqlConnection::Scalar(std::string_view sql, Parameters parameters)
{
	RowsReader rows = Read(sql, parameters);
	// A NULL, such as SUM over no rows, counts as no value, just like a missing row.
	if (!rows.Read() || rows.columns.empty() || std::holds_alternative<std::monostate>(rows.GetObject(0)))
		return std::nullopt;
	return rows.GetInt64(rows.columns.front());
}

std::int64_t SqlConnection::Execute(std::string_view sql, std::span<const SqlParameter> parameters, RowsReader *rows)
{
	// A conflict inside a transaction undoes more than this SQL, so only the transaction's owner
	// can rerun it. Elsewhere ten retries allow up to eleven attempts.
	for (int retriesLeft = IsInTransaction() ? 0 : 10;; --retriesLeft)
	{
		try
		{
			return ExecuteOnce(sql, parameters, rows);
		}
		catch (const DatabaseError &error)
		{
			if (error.kind != DatabaseError::Kind::Conflict)
				throw;
			// If the caller swallowed this error, some databases would run later statements outside the transaction.
			isAborted = IsInTransaction();
			if (retriesLeft <= 0)
				throw;
		}
	}
}

std::int64_t SqlConnection::ExecuteOnce(std::string_view sql, std::span<const SqlParameter> parameters,
										RowsReader *rows)
{
	if (isAborted)
		throw DatabaseError("The transaction was rolled back", DatabaseError::Kind::Conflict);

	auto found = statementCache.find(sql);
	if (found == statementCache.end())
	{
		// Everything is prepared before the first statement runs, and the list is cached only when
		// complete, so a failed Prepare leaves no partial entry.
		Statements statements;
		for (SqlStatement &statement : SplitStatements(sql))
		{
			statements.push_back(Prepare(statement.text));
			statements.back()->names = std::move(statement.names);
		}
		found = statementCache.emplace(sql, std::move(statements)).first;
	}

	std::int64_t count = 0;
	for (const auto &statement : found->second)
	{
		std::array<const SqlParameter *, 64> values;
		const std::size_t valueCount = statement->names.size();
		if (valueCount > values.size())
			throw DatabaseError("Too many parameters in one statement");
		for (std::size_t i = 0; i < valueCount; ++i)
		{
			const std::string &name = statement->names[i];
			// Fast path: parameters are usually passed in statement order.
			auto value = parameters.begin() + std::min(i, parameters.size());
			// With parameters {@x, @y} and placeholders @x, @x, @y, the second placeholder finds
			// @y at index 1 and falls back to the search.
			if (value == parameters.end() || value->name != name)
				value = std::ranges::find(parameters, name, &SqlParameter::name);
			if (value == parameters.end())
				throw DatabaseError(fmt::format("No value for {} in \"{}\"", name, sql));
			values[i] = &*value;
		}
		// Only the first result set is kept. This relies on Execute filling in the column names
		// even when no row matches.
		RowsReader *const wanted = rows && rows->columns.empty() ? rows : nullptr;
		count = statement->Execute({values.data(), valueCount}, wanted);
	}
	return count;
}

SqlConnection::Transaction::Transaction(SqlConnection &connection, Purpose purpose)
	: connection(connection), depth(connection.transactionCount + 1)
{
	if (depth == 1)
		connection.Begin(purpose);
	else
		connection.Command(Savepoint("SAVEPOINT", depth));
	// Raised only after the command succeeded: if it throws, the destructor won't run to lower the
	// count.
	connection.transactionCount = depth;
}

void SqlConnection::Transaction::Commit()
{
	if (connection.isAborted)
		throw DatabaseError("The transaction was rolled back", DatabaseError::Kind::Conflict);
	connection.Command(depth == 1 ? "COMMIT" : Savepoint("RELEASE SAVEPOINT", depth));
	// Stays true if the command throws, so the destructor still attempts a rollback.
	isOpen = false;
	connection.transactionCount = depth - 1;
}

SqlConnection::Transaction::~Transaction()
{
	if (!isOpen)
		return;
	connection.transactionCount = depth - 1;
	try
	{
		connection.Command(depth == 1 ? "ROLLBACK" : Savepoint("ROLLBACK TO SAVEPOINT", depth));
	}
	catch (const DatabaseError &error)
	{
		// The database has already rolled back, after a conflict, a full disk or a lost connection.
		LogDevelopment("[SqlConnection] Nothing to roll back: {}", error.what());
		connection.isAborted = true;
	}
	// An inner transaction leaves the flag set, so Run, Read and Commit keep failing until the
	// outermost one has ended.
	if (depth == 1)
		connection.isAborted = false;
}

}
