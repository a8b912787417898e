/*
 * Checks that a database with an older layout is brought up to the current one without losing
 * rows. Older versions are made by taking columns away from a fresh schema, and the result of
 * UpdateSchema is then compared with an untouched one by columns, defaults and number of indexes.
 * A second test covers MariaDB, where a table script fills in what is missing.
 */
#include "server/database/sql/Schema.h"

#include <map>
#include <set>

#include <gmock/gmock.h>

#include "server/database/mysql/MySQLDatabase.h"
#include "server/database/sqlite/SQLiteConnection.h"
#include "tests/support/MariaDbServer.h"

namespace Talvaro::MMO
{

namespace
{

// The columns added since the first version, oldest first.
constexpr std::pair<const char *, const char *> addedColumns[] = {
	{"characterhotkey", "relateId"},
	{"characteritem", "equipSlotIndex"},
	{"characteritem", "durability"},
	{"characteritem", "exp"},
	{"characteritem", "lockRemainsDuration"},
	{"characteritem", "ammo"},
	{"characteritem", "sockets"},
	{"storageitem", "sockets"},
	{"userlogin", "gold"},
	{"userlogin", "cash"},
	{"userlogin", "userLevel"},
	{"buildings", "isLocked"},
	{"buildings", "lockPassword"},
	{"characters", "partyId"},
	{"characters", "guildId"},
	{"characters", "guildRole"},
	{"characters", "sharedGuildExp"},
	{"characters", "entityId"},
	{"characters", "factionId"},
	{"characters", "equipWeaponSet"},
	{"characters", "mountDataId"},
	{"guild", "gold"},
};

std::vector<std::string> Names(SqlConnection &connection, const char *type)
{
	// Names that start with "sqlite_" belong to SQLite itself, such as its automatic indexes,
	// which cannot be dropped by command.
	RowsReader reader = connection.Read("SELECT name FROM sqlite_schema WHERE type=@type AND name NOT LIKE 'sqlite_%'",
										{{"@type", type}});
	std::vector<std::string> names;
	while (reader.Read())
		names.push_back(reader.GetString("name"));
	return names;
}

// Gives entries of the form "table.column default", so a migrated column whose default differs
// from the fresh one also shows up as a difference.
std::set<std::string> Columns(SqlConnection &connection)
{
	std::set<std::string> columns;
	for (const std::string &table : Names(connection, "table"))
	{
		RowsReader reader = connection.Read("SELECT * FROM pragma_table_info(@table)", {{"@table", table}});
		while (reader.Read())
			columns.insert(table + "." + reader.GetString("name") + " " + reader.GetString("dflt_value"));
	}
	return columns;
}

}

TEST(Schema, MigratesEveryOlderVersion)
{
	SQLiteConnection fresh(":memory:");
	UpdateSchema(fresh);
	EXPECT_THAT(Names(fresh, "table"),
				testing::UnorderedElementsAre("characterattribute", "characterbuff", "characterhotkey", "characteritem",
											  "storageitem", "characterquest", "characters", "characterskill",
											  "characterskillusage", "charactersummon", "characterinstance", "friend",
											  "userlogin", "buildings", "buildingprocess", "guild", "guildrole",
											  "guildskill", "party"));

	// The version is the number of added columns the old database already has: 0 lacks all 22 and
	// 22 lacks none, hence the <= in the condition.
	for (std::size_t version = 0; version <= std::size(addedColumns); ++version)
	{
		SCOPED_TRACE(version);
		SQLiteConnection old(":memory:");
		UpdateSchema(old);
		// SQLite refuses to drop a column that an index uses, so the indexes go first.
		// UpdateSchema has to create them again.
		for (const std::string &index : Names(old, "index"))
			old.Command("DROP INDEX " + index);
		for (std::size_t i = version; i < std::size(addedColumns); ++i)
			old.Command(std::string("ALTER TABLE ") + addedColumns[i].first + " DROP COLUMN " + addedColumns[i].second);
		// This row exists before the migration; afterwards it must keep its amount of 3 and have
		// the defaults in the added columns.
		old.Command("INSERT INTO characteritem (id, idx, inventoryType, characterId, dataId, level, amount) "
					"VALUES ('item', 0, 0, 'ann', 5, 1, 3)");

		// The second round stands for another start of the server and must leave the finished
		// schema and the row as they are.
		for (int start = 0; start < 2; ++start)
		{
			UpdateSchema(old);
			EXPECT_EQ(Columns(old), Columns(fresh));
			EXPECT_EQ(Names(old, "index").size(), Names(fresh, "index").size());
			EXPECT_EQ(old.Scalar("SELECT COUNT(*) FROM characteritem WHERE sockets='' AND ammo=0 AND amount=3"), 1);
		}
	}
}

TEST(Schema, TheTableScriptCompletesADatabaseThatHoldsOtherTablesToo)
{
	MySQLDatabase database;
	database.address = MariaDbServer::Get().socket;
	database.dbName = MariaDbServer::Get().MakeDatabase();
	database.Initialize();
	// One table goes and two unrelated ones come, so the total is higher than before although a
	// needed table is missing. Counting tables would not reveal the gap.
	for (const char *change :
		 {"DROP TABLE characterinstance", "CREATE TABLE news (id int)", "CREATE TABLE forum (id int)"})
		database.AcquireConnection()->Command(change);
	EXPECT_THROW(database.Initialize(), DatabaseError);
	database.tableScript = SOURCE_FOLDER "/config/mySqlTables.sql";
	EXPECT_NO_THROW(database.Initialize());
}

}
