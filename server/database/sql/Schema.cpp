/*
 * Brings a SQLite database to the current table layout in a single transaction. UpdateSchema
 * creates missing tables, adds the columns that older files lack and then builds the indexes.
 * Those columns come from two sources: the addedColumns list, and the player values that
 * ForEachPlayerValue visits, whose declarations follow from their C++ types. Tables and indexes
 * rely on IF NOT EXISTS and columns on IsColumnExist, so a second run finds everything in place
 * and adds nothing.
 */
#include "server/database/sql/Schema.h"

#include <string>

#include <fmt/core.h>

#include "server/database/sql/SqlConnection.h"
#include "server/database/tables/CharacterColumns.h"

namespace Talvaro::MMO
{

namespace
{

// The misspelled type names exist in all deployed files. SQLite's type affinity still stores integers in them.
constexpr const char *tables = R"(
CREATE TABLE IF NOT EXISTS characterattribute (
	id TEXT NOT NULL PRIMARY KEY,
	idx INTEGER NOT NULL,
	characterId TEXT NOT NULL,
	dataId INTEGER NOT NULL,
	amount INTEGER NOT NULL,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS characterbuff (
	id TEXT NOT NULL PRIMARY KEY,
	characterId TEXT NOT NULL,
	type INTEGER NOT NULL,
	dataId INTEGER NOT NULL,
	level INTEGER NOT NULL,
	buffRemainsDuration REAL NOT NULL,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS characterhotkey (
	id TEXT NOT NULL PRIMARY KEY,
	characterId TEXT NOT NULL,
	hotkeyId TEXT NOT NULL,
	type INTEGER NOT NULL,
	relateId TEXT NOT NULL DEFAULT '',
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS characteritem (
	id TEXT NOT NULL PRIMARY KEY,
	idx INTEGER NOT NULL,
	inventoryType INTEGER NOT NULL,
	characterId TEXT NOT NULL,
	dataId INTERGER NOT NULL,
	level INTEGER NOT NULL,
	amount INTEGER NOT NULL,
	equipSlotIndex INTEGER NOT NULL DEFAULT 0,
	durability REAL NOT NULL DEFAULT 0,
	exp INTEGER NOT NULL DEFAULT 0,
	lockRemainsDuration REAL NOT NULL DEFAULT 0,
	ammo INTEGER NOT NULL DEFAULT 0,
	sockets TEXT NOT NULL DEFAULT '',
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS storageitem (
	id TEXT NOT NULL PRIMARY KEY,
	idx INTEGER NOT NULL,
	storageType INTEGER NOT NULL,
	storageOwnerId TEXT NOT NULL,
	dataId INTERGER NOT NULL,
	level INTEGER NOT NULL,
	amount INTEGER NOT NULL,
	durability REAL NOT NULL DEFAULT 0,
	exp INTEGER NOT NULL DEFAULT 0,
	lockRemainsDuration REAL NOT NULL DEFAULT 0,
	ammo INTEGER NOT NULL DEFAULT 0,
	sockets TEXT NOT NULL DEFAULT '',
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS characterquest (
	id TEXT NOT NULL PRIMARY KEY,
	idx INTEGER NOT NULL,
	characterId TEXT NOT NULL,
	dataId INTEGER NOT NULL,
	isComplete INTEGER NOT NULL DEFAULT 0,
	killedMonsters TEXT NOT NULL DEFAULT '',
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS characters (
	id TEXT NOT NULL PRIMARY KEY,
	userId TEXT NOT NULL,
	dataId INGETER NOT NULL DEFAULT 0,
	entityId INGETER NOT NULL DEFAULT 0,
	factionId INGETER NOT NULL DEFAULT 0,
	characterName TEXT NOT NULL UNIQUE,
	level INTEGER NOT NULL,
	exp INTEGER NOT NULL,
	currentHp INTEGER NOT NULL,
	currentMp INTEGER NOT NULL,
	currentPirodo INTEGER NOT NULL,
	currentFood INTEGER NOT NULL,
	currentWater INTEGER NOT NULL,
	equipWeaponSet INTEGER NOT NULL DEFAULT 0,
	statPoint INTEGER NOT NULL,
	skillPoint INTEGER NOT NULL,
	gold INTEGER NOT NULL,
	partyId INTEGER NOT NULL DEFAULT 0,
	guildId INTEGER NOT NULL DEFAULT 0,
	guildRole INTEGER NOT NULL DEFAULT 0,
	sharedGuildExp INTEGER NOT NULL DEFAULT 0,
	currentMapName TEXT NOT NULL,
	currentPositionX REAL NOT NULL,
	currentPositionY REAL NOT NULL,
	currentPositionZ REAL NOT NULL,
	respawnMapName TEXT NOT NULL,
	respawnPositionX REAL NOT NULL,
	respawnPositionY REAL NOT NULL,
	respawnPositionZ REAL NOT NULL,
	mountDataId INTEGER NOT NULL DEFAULT 0,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS characterskill (
	id TEXT NOT NULL PRIMARY KEY,
	idx INTEGER NOT NULL,
	characterId TEXT NOT NULL,
	dataId INTEGER NOT NULL,
	level INTEGER NOT NULL,
	coolDownRemainsDuration REAL NOT NULL,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS characterskillusage (
	id TEXT NOT NULL PRIMARY KEY,
	characterId TEXT NOT NULL,
	type INTEGER NOT NULL DEFAULT 0,
	dataId INTEGER NOT NULL DEFAULT 0,
	coolDownRemainsDuration REAL NOT NULL DEFAULT 0,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS charactersummon (
	id TEXT NOT NULL PRIMARY KEY,
	characterId TEXT NOT NULL,
	type INTEGER NOT NULL DEFAULT 0,
	dataId INTEGER NOT NULL DEFAULT 0,
	summonRemainsDuration REAL NOT NULL DEFAULT 0,
	level INTEGER NOT NULL DEFAULT 0,
	exp INTEGER NOT NULL DEFAULT 0,
	currentHp INTEGER NOT NULL DEFAULT 0,
	currentMp INTEGER NOT NULL DEFAULT 0,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS characterinstance (
	characterId TEXT NOT NULL PRIMARY KEY,
	instanceId TEXT NOT NULL);
CREATE TABLE IF NOT EXISTS friend (
	id INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT,
	characterId1 TEXT NOT NULL,
	characterId2 TEXT NOT NULL,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS userlogin (
	id TEXT NOT NULL PRIMARY KEY,
	username TEXT NOT NULL UNIQUE,
	password TEXT NOT NULL,
	gold INTEGER NOT NULL DEFAULT 0,
	cash INTEGER NOT NULL DEFAULT 0,
	userLevel INTEGER NOT NULL DEFAULT 0,
	email TEXT NOT NULL,
	authType INTEGER NOT NULL,
	accessToken TEXT,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS buildings (
	id TEXT NOT NULL PRIMARY KEY,
	parentId TEXT NOT NULL,
	dataId INTEGER NOT NULL,
	currentHp INTEGER NOT NULL,
	mapName TEXT NOT NULL,
	positionX REAL NOT NULL,
	positionY REAL NOT NULL,
	positionZ REAL NOT NULL,
	rotationX REAL NOT NULL,
	rotationY REAL NOT NULL,
	rotationZ REAL NOT NULL,
	isLocked INTEGER NOT NULL DEFAULT 0,
	lockPassword TEXT NOT NULL DEFAULT '',
	creatorId TEXT NOT NULL,
	creatorName TEXT NOT NULL,
	createAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP,
	updateAt timestamp NOT NULL DEFAULT CURRENT_TIMESTAMP);
CREATE TABLE IF NOT EXISTS buildingprocess (
	buildingId TEXT NOT NULL PRIMARY KEY,
	processingTime REAL NOT NULL,
	farmData TEXT NOT NULL);
CREATE TABLE IF NOT EXISTS guild (
	id INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT,
	guildName TEXT NOT NULL,
	leaderId TEXT NOT NULL,
	level INTEGER NOT NULL DEFAULT 1,
	exp INTEGER NOT NULL DEFAULT 0,
	skillPoint INTEGER NOT NULL DEFAULT 0,
	guildMessage TEXT NOT NULL DEFAULT '',
	gold INTEGER NOT NULL DEFAULT 0);
CREATE TABLE IF NOT EXISTS guildrole (
	guildId INTEGER NOT NULL,
	guildRole INTEGER NOT NULL,
	name TEXT NOT NULL,
	canInvite INTEGER NOT NULL,
	canKick INTEGER NOT NULL,
	shareExpPercentage INTEGER NOT NULL);
CREATE TABLE IF NOT EXISTS guildskill (
	guildId INTEGER NOT NULL,
	dataId INTEGER NOT NULL,
	level INTEGER NOT NULL);
CREATE TABLE IF NOT EXISTS party (
	id INTEGER NOT NULL PRIMARY KEY AUTOINCREMENT,
	shareExp INTEGER NOT NULL,
	shareItem INTEGER NOT NULL,
	leaderId TEXT NOT NULL);
)";

// Migrations: columns added since the first version, oldest first. Later values of a character need no line here.
constexpr struct
{
	// The three texts go into ALTER TABLE as they stand. SQLite can add a NOT NULL column only
	// with a default other than NULL, which the existing rows then show, and it can't add a
	// PRIMARY KEY or UNIQUE column this way. A column written only into CREATE TABLE never reaches
	// a file that already has the table, so it needs an entry here as well.
	const char *table, *column, *declaration;
} addedColumns[] = {
	{"characterhotkey", "relateId", "TEXT NOT NULL DEFAULT ''"},
	{"characteritem", "equipSlotIndex", "INTEGER NOT NULL DEFAULT 0"},
	{"characteritem", "durability", "REAL NOT NULL DEFAULT 0"},
	{"characteritem", "exp", "INTEGER NOT NULL DEFAULT 0"},
	{"characteritem", "lockRemainsDuration", "REAL NOT NULL DEFAULT 0"},
	{"characteritem", "ammo", "INTEGER NOT NULL DEFAULT 0"},
	{"characteritem", "sockets", "TEXT NOT NULL DEFAULT ''"},
	{"storageitem", "sockets", "TEXT NOT NULL DEFAULT ''"},
	{"userlogin", "gold", "INTEGER NOT NULL DEFAULT 0"},
	{"userlogin", "cash", "INTEGER NOT NULL DEFAULT 0"},
	{"userlogin", "userLevel", "INTEGER NOT NULL DEFAULT 0"},
	{"buildings", "isLocked", "INTEGER NOT NULL DEFAULT 0"},
	{"buildings", "lockPassword", "TEXT NOT NULL DEFAULT ''"},
	{"characters", "partyId", "INTEGER NOT NULL DEFAULT 0"},
	{"characters", "guildId", "INTEGER NOT NULL DEFAULT 0"},
	{"characters", "guildRole", "INTEGER NOT NULL DEFAULT 0"},
	{"characters", "sharedGuildExp", "INTEGER NOT NULL DEFAULT 0"},
	{"characters", "entityId", "INTEGER NOT NULL DEFAULT 0"},
	{"characters", "factionId", "INTEGER NOT NULL DEFAULT 0"},
	{"characters", "equipWeaponSet", "INTEGER NOT NULL DEFAULT 0"},
	{"characters", "mountDataId", "INTEGER NOT NULL DEFAULT 0"},
	{"guild", "gold", "INTEGER NOT NULL DEFAULT 0"},
};

// Indexes for the lookups by character, party, guild, storage, map and name. LIKE only uses one without letter case.
constexpr const char *indexes = R"(
CREATE INDEX IF NOT EXISTS characterattributeOfCharacter ON characterattribute (characterId);
CREATE INDEX IF NOT EXISTS characterbuffOfCharacter ON characterbuff (characterId);
CREATE INDEX IF NOT EXISTS characterhotkeyOfCharacter ON characterhotkey (characterId);
CREATE INDEX IF NOT EXISTS characteritemOfCharacter ON characteritem (characterId);
CREATE INDEX IF NOT EXISTS characterquestOfCharacter ON characterquest (characterId);
CREATE INDEX IF NOT EXISTS characterskillOfCharacter ON characterskill (characterId);
CREATE INDEX IF NOT EXISTS characterskillusageOfCharacter ON characterskillusage (characterId);
CREATE INDEX IF NOT EXISTS charactersummonOfCharacter ON charactersummon (characterId);
CREATE INDEX IF NOT EXISTS storageitemOfStorage ON storageitem (storageType, storageOwnerId);
CREATE INDEX IF NOT EXISTS charactersByName ON characters (characterName COLLATE NOCASE, id);
CREATE INDEX IF NOT EXISTS charactersOfUser ON characters (userId);
CREATE INDEX IF NOT EXISTS charactersOfParty ON characters (partyId);
CREATE INDEX IF NOT EXISTS charactersOfGuild ON characters (guildId);
CREATE INDEX IF NOT EXISTS guildroleOfGuild ON guildrole (guildId);
CREATE INDEX IF NOT EXISTS guildskillOfGuild ON guildskill (guildId);
CREATE INDEX IF NOT EXISTS friendOfCharacter ON friend (characterId1);
CREATE INDEX IF NOT EXISTS buildingsOfMap ON buildings (mapName);
CREATE INDEX IF NOT EXISTS userloginByName ON userlogin (username COLLATE NOCASE);
)";

bool IsColumnExist(SqlConnection &connection, const std::string &tableName, std::string_view findingColumn)
{
	RowsReader reader = connection.Read(fmt::format("PRAGMA table_info({})", tableName));
	while (reader.Read())
		if (reader.GetString("name") == findingColumn)
			return true;
	return false;
}

// Chooses a column declaration by the C++ type of a field. This primary template catches each type
// without a specialization, so a new field type that isn't a whole number needs its own line
// below, or its column is silently declared INTEGER. Each declaration needs a default, because the
// column is added to tables that may already have rows.
template <class T> constexpr const char *declarationOf = "INTEGER NOT NULL DEFAULT 0";
// REAL affinity turns whole numbers into floating-point ones, so a stored 5 is read back as 5.0.
template <> constexpr const char *declarationOf<float> = "REAL NOT NULL DEFAULT 0";
template <> constexpr const char *declarationOf<std::string> = "TEXT NOT NULL DEFAULT ''";

// SQLite has no IF NOT EXISTS for adding a column, and adding one twice is an error that would end
// the whole migration; hence the lookup first. For a file whose guild table lacks gold, it runs
// "ALTER TABLE guild ADD gold INTEGER NOT NULL DEFAULT 0", and existing guilds then have 0 gold.
// On the next run the column is found and nothing happens. A column that exists keeps its
// declaration, even if the one given here differs.
void AddMissingColumn(SqlConnection &connection, const std::string &table, const std::string &column,
					  std::string_view declaration)
{
	if (!IsColumnExist(connection, table, column))
		connection.Command(fmt::format("ALTER TABLE {} ADD {} {}", table, column, declaration));
}
}

void UpdateSchema(SqlConnection &connection)
{
	// One transaction, so that other processes never see or repeat a partial migration.
	SqlConnection::Transaction transaction(connection);
	// Must come first, since ALTER TABLE needs its table. In a new file this already creates each
	// column of addedColumns, so the loop below adds none. In an older file, IF NOT EXISTS skips
	// an existing table whole, without comparing columns, and leaves the differences to the steps
	// below.
	connection.Command(tables);
	// SQLite appends new columns at the end of the table, so their order in an older file differs
	// from that in CREATE TABLE. Statements on these tables should name their columns instead of
	// counting on positions.
	for (const auto &[table, column, declaration] : addedColumns)
		AddMissingColumn(connection, table, column, declaration);
	// Its values don't matter; it only gives the member pointers below an object to refer to, so
	// that the field types can be deduced. It should stay non-const: a const float would match the
	// primary template of declarationOf and get INTEGER instead of REAL.
	PlayerCharacterData character;
	// The parameter is `auto` because the values can point to fields of different types, and the
	// body is compiled for each of them.
	ForEachPlayerValue(
		[&](auto value)
		{
			// Values marked None get no column here. For the others, ForEachColumn supplies the
			// column name and a reference whose type T alone selects the declaration; the
			// reference itself is unused and therefore unnamed. Columns that CREATE TABLE or
			// addedColumns has already provided are found by AddMissingColumn and left alone, so
			// an overlap between the sources does no harm.
			if (value.column != PlayerColumn::None)
				ForEachColumn(value.name, character.*value.field,
							  [&]<class T>(const std::string &column, T &)
							  { AddMissingColumn(connection, "characters", column, declarationOf<T>); });
		});
	// Must follow the added columns: charactersOfParty needs characters.partyId, which an older
	// file gets only from addedColumns, and creating the index before that would fail. IF NOT
	// EXISTS looks only at the index name, so an index with a changed definition needs a new name
	// to reach existing files.
	connection.Command(indexes);
	// SQLite covers table changes by transactions too, so none of the steps above takes effect for
	// others before this line, and an exception in any of them skips it.
	transaction.Commit();
}

}
