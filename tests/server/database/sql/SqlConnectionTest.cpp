/*
 * Covers the path of a SQL command from its text to the database. SplitStatements cuts the text
 * into statements and turns names into placeholders; a connection then binds values by name,
 * returns rows and nests transactions. The connection tests run against SQLite and MariaDB alike,
 * each starting with an empty table, so both have to behave the same.
 */
#include "server/database/sql/SqlConnection.h"

#include <functional>

#include <gmock/gmock.h>

#include "server/database/mysql/MySQLConnection.h"
#include "server/database/sql/DatabaseError.h"
#include "server/database/sqlite/SQLiteConnection.h"
#include "tests/support/MariaDbServer.h"

namespace Talvaro::MMO
{

using testing::ElementsAre;

// Names are listed once per use, in order, so "b=@b WHERE id=@id AND c<>@b" gives @b, @id, @b for
// its three placeholders. Semicolons and names within quotes stay text, also after a doubled
// quote, and the blank rest after the last semicolon is no statement.
TEST(SplitStatements, FindsStatementsAndNamesOutsideQuotes)
{
	const struct
	{
		const char *text;
		std::vector<std::pair<std::string, std::vector<std::string>>> statements;
	} cases[] = {
		{"SELECT 1", {{"SELECT 1", {}}}},
		{"UPDATE a SET b=@b WHERE id=@id AND c<>@b;SELECT @id; ",
		 {{"UPDATE a SET b=? WHERE id=? AND c<>?", {"@b", "@id", "@b"}}, {"SELECT ?", {"@id"}}}},
		{"SELECT ';@no' , \"@no;\", '''@no', @yes", {{"SELECT ';@no' , \"@no;\", '''@no', ?", {"@yes"}}}},
		{"SELECT '@' || @a_1||'@'", {{"SELECT '@' || ?||'@'", {"@a_1"}}}},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.text);
		std::vector<std::pair<std::string, std::vector<std::string>>> found;
		for (const SqlStatement &statement : SplitStatements(c.text))
			found.emplace_back(statement.text, statement.names);
		EXPECT_EQ(found, c.statements);
	}
}

// Runs against both backends.
class SqlConnectionTest : public testing::TestWithParam<const char *>
{
protected:
	std::unique_ptr<SqlConnection> Open()
	{
		if (GetParam() == std::string("SQLite"))
			return std::make_unique<SQLiteConnection>(WorkFolder() + "/connection.sqlite3");
		return std::make_unique<MySQLConnection>(MySQLConnectionSettings{
			.address = MariaDbServer::Get().socket, .dbName = MariaDbServer::Get().MakeDatabase()});
	}

	void SetUp() override
	{
		connection = Open();
		// The SQLite file in the work folder is used again by later tests, so a table left there
		// has to go first.
		connection->Command("DROP TABLE IF EXISTS things");
		connection->Command(
			"CREATE TABLE things (id INTEGER PRIMARY KEY, name VARCHAR(100) UNIQUE, big LONGTEXT, size FLOAT)");
	}

	int Count() { return static_cast<int>(*connection->Scalar("SELECT COUNT(*) FROM things")); }

	std::unique_ptr<SqlConnection> connection;
};

INSTANTIATE_TEST_SUITE_P(Each, SqlConnectionTest, testing::Values("SQLite", "MariaDB"),
						 [](const auto &info) { return std::string(info.param); });

TEST_P(SqlConnectionTest, RoundTripsValues)
{
	using namespace std::string_literals;
	// The s suffix keeps the zero byte inside "a\0b"; a plain literal would end there. The last
	// text is 1 MiB long.
	const std::string texts[] = {"",          "O'Brien\"; DROP TABLE things;--", "100 % _ \\ @name ?", "a\0b"s,
								 "한글 이름", std::string(1 << 20, 'x')};
	int id = 0;
	for (const std::string &text : texts)
	{
		// The arguments are in another order than their names in the statement, so binding by
		// position would mix them up.
		connection->Run("INSERT INTO things (id, big, size) VALUES (@id, @big, @size)",
						{{"@size", 0.1f}, {"@id", ++id}, {"@big", text}});
		// Comparing the text in the query too shows that a bound value matches the stored one
		// inside the database.
		RowsReader reader =
			connection->Read("SELECT * FROM things WHERE id=@id AND big=@big", {{"@id", id}, {"@big", text}});
		ASSERT_TRUE(reader.Read());
		EXPECT_EQ(reader.GetString("big"), text);
		EXPECT_EQ(reader.GetFloat("size"), 0.1f);
		// The insert leaves the name out, so this reads a NULL, which comes back as an empty
		// string.
		EXPECT_EQ(reader.GetString("name"), "");
		EXPECT_FALSE(reader.Read());
	}
	EXPECT_EQ(Count(), static_cast<int>(std::size(texts)));
	EXPECT_THROW(connection->Run("UPDATE things SET id=@id", {{"@other", 1}}), DatabaseError);
}

TEST_P(SqlConnectionTest, RollsBackUncommittedChanges)
{
	const auto add = [&](int id, const char *name) {
		connection->Run("INSERT INTO things (id, name) VALUES (@id, @name)", {{"@id", id}, {"@name", name}});
	};
	using Transaction = SqlConnection::Transaction;
	{
		Transaction transaction(*connection);
		add(1, "undone");
	}
	EXPECT_EQ(Count(), 0);
	{
		Transaction transaction(*connection);
		add(2, "kept");
		{
			// Ends without Commit, which undoes row 3 but leaves row 2 of the outer transaction in
			// place.
			Transaction inner(*connection);
			add(3, "undone alone");
		}
		try
		{
			Transaction inner(*connection);
			add(4, "undone by an error");
			// Row 2 already has the name "kept", so the unique column refuses this. The exception
			// leaves the block and destroys the inner transaction, which takes row 4 back before
			// the handler runs.
			add(5, "kept");
			FAIL() << "the same name twice";
		}
		catch (const DatabaseError &error)
		{
			EXPECT_EQ(error.kind, DatabaseError::Kind::Duplicate);
		}
		{
			Transaction inner(*connection);
			add(6, "kept too");
			inner.Commit();
		}
		transaction.Commit();
	}
	EXPECT_FALSE(connection->IsInTransaction());
	EXPECT_TRUE(connection->IsAlive());
	EXPECT_EQ(Count(), 2);
	// Rows 2 and 6 are left, and 2 + 6 = 8.
	EXPECT_EQ(connection->Scalar("SELECT SUM(id) FROM things"), 8);
}

}
