// The `characters` table. Its child tables are in CharacterRecords.

#include <fmt/ranges.h>

#include "engine/core/text/Log.h"
#include "server/database/sql/SqlDatabase.h"
#include "server/database/tables/CharacterColumns.h"
#include "server/database/tables/CharacterRecords.h"
#include "server/database/tables/ColumnEncoding.h"

namespace Talvaro::MMO
{

namespace
{

// What a save writes into a character's row.
struct SavedColumns
{
	// Walks a default character only so that ForEachColumn has a typed value to expand; the values
	// themselves are ignored. One value can spread over several columns, and the three lists grow
	// together in the order in which WriteRow later binds its parameters.
	SavedColumns()
	{
		std::vector<std::string> columns, assignments;
		PlayerCharacterData character;
		ForEachPlayerValue(
			[&](auto value)
			{
				if (value.column == PlayerColumn::Saved)
					ForEachColumn(value.name, character.*value.field,
								  [&](const std::string &column, const auto &)
								  {
									  columns.push_back(column);
									  parameters.push_back("@" + column);
									  // A column named level gives "@level" here and
									  // "level=@level" in the update.
									  assignments.push_back(column + "=@" + column);
								  });
			});
		// @id and @userId are spelled out because they are not in `parameters`; WriteRow appends
		// them last.
		insert = fmt::format("INSERT INTO characters (id, userId, {}) VALUES (@id, @userId, {})",
							 fmt::join(columns, ", "), fmt::join(parameters, ", "));
		update = fmt::format("UPDATE characters SET {} WHERE id==@id", fmt::join(assignments, ", "));
	}

	std::vector<std::string> parameters;
	std::string insert, update; // statements
};

const SavedColumns &Saved()
{
	// Built on the first call and shared by later saves. Initialisation of a local static is
	// thread-safe, and the object is const afterwards.
	static const SavedColumns columns;
	return columns;
}

// Returns false if an update finds no row.
bool WriteRow(SqlConnection &connection, const std::string &statement, const std::string &userId,
			  IPlayerCharacterData &character)
{
	std::vector<SqlParameter> parameters;
	parameters.reserve(Saved().parameters.size() + 2);
	ForEachPlayerValue(
		[&](auto value)
		{
			// This filter must stay the same as the one in SavedColumns, because names and values
			// are paired by position.
			if (value.column != PlayerColumn::Saved)
				return;
			const auto &current = (character.*value.get)();
			// The number of parameters so far is the index of the next name: with two bound, the
			// third part takes Saved().parameters[2]. A value must therefore expand to as many
			// columns here as it does for a default character.
			ForEachColumn(value.name, current,
						  [&](const std::string &, const auto &part)
						  { parameters.emplace_back(Saved().parameters[parameters.size()], part); });
		});
	parameters.emplace_back("@id", character.Id());
	// Only the insert statement mentions @userId; the update finds its row by id alone.
	parameters.emplace_back("@userId", userId);
	return connection.Run(statement, parameters) > 0;
}

Shared<PlayerCharacterData> ReadRow(const RowsReader &reader)
{
	auto character = std::make_shared<PlayerCharacterData>();
	// Wider than the filter of a save: a value that has a column but isn't written by WriteRow is
	// still loaded here.
	ForEachPlayerValue(
		[&](auto value)
		{
			if (value.column != PlayerColumn::None)
				ForEachColumn(value.name, *character.*value.field,
							  [&](const std::string &column, auto &part) { reader.Get(column, part); });
		});
	// The low 32 bits: it wraps every 49.7 days.
	character->lastUpdate = static_cast<std::int32_t>(reader.GetDateTime("updateAt"));
	return character;
}

}

void SqlDatabase::CreateCharacter(const std::string &userId, IPlayerCharacterData &characterData)
{
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			// The row, the child tables and the hook share one transaction, so the hook runs
			// before the new character is committed.
			WriteRow(connection, Saved().insert, userId, characterData);
			FillCharacterRelatesData(connection, characterData);
			createCharacterHook(*this, userId, characterData);
		});
}

void SqlDatabase::UpdateCharacter(IPlayerCharacterData &character)
{
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			WriteRow(connection, Saved().update, {}, character);
			FillCharacterRelatesData(connection, character);
			updateCharacterHook(*this, character);
		});
}

void SqlDatabase::UpdateCharacters(const std::vector<CharacterUpdate> &updates)
{
	RunInTransaction(
		[&](SqlConnection &connection)
		{
			// Two passes: old records are deleted for the whole batch before any are inserted. A
			// record that moved from one character to another has then left its old owner before
			// the new owner's insert.
			std::vector<const CharacterUpdate *> stored;
			// With no tables selected the row isn't written, but the character still counts as
			// stored and reaches the hook. Otherwise a character whose row is gone is left out, so
			// no child records are inserted for it.
			for (const CharacterUpdate &update : updates)
				if (update.tables == 0 || WriteRow(connection, Saved().update, {}, *update.character))
				{
					DeleteCharacterRecords(connection, update.character->id, update.tables);
					stored.push_back(&update);
				}
			for (const CharacterUpdate *update : stored)
			{
				InsertCharacterRecords(connection, *update->character, update->tables);
				updateCharacterHook(*this, *update->character);
			}
		});
}

Shared<PlayerCharacterData> SqlDatabase::ReadCharacter(const std::string &userId, const std::string &id,
													   const CharacterReadFlags &flags)
{
	const auto connection = AcquireConnection();
	Shared<PlayerCharacterData> character;
	{
		// Read all tables from one snapshot, in case of a concurrent save.
		SqlConnection::Transaction transaction(*connection, SqlConnection::Transaction::ReadOnly);
		// Both ids must match, so a character of another user is reported as not found, with a
		// null result.
		RowsReader reader = connection->Read("SELECT * FROM characters WHERE id==@id AND userId==@userId LIMIT 1",
											 {{"@id", id}, {"@userId", userId}});
		if (reader.Read())
		{
			character = ReadRow(reader);
			ReadCharacterRecords(*connection, *character, flags);
		}
		transaction.Commit();
	}
	// The hook runs after the snapshot has ended, and only for a character that was found.
	if (character)
		readCharacterHook(*this, *character, flags);
	return character;
}

std::vector<Shared<PlayerCharacterData>> SqlDatabase::ReadCharacters(const std::string &userId)
{
	const auto connection = AcquireConnection();
	RowsReader reader = connection->Read("SELECT id FROM characters WHERE userId==@userId ORDER BY updateAt DESC",
										 {{"@userId", userId}});
	std::vector<Shared<PlayerCharacterData>> characters;
	// Each id goes through ReadCharacter with its own snapshot. A character deleted since the list
	// was queried comes back null and is skipped; the others keep the order of latest update
	// first.
	while (reader.Read())
		if (auto character = ReadCharacter(userId, reader.GetString("id"),
										   {.withSkillUsages = false,
											.withBuffs = false,
											.withNonEquipItems = false,
											.withSummons = false,
											.withHotkeys = false,
											.withQuests = false}))
			characters.push_back(std::move(character));
	return characters;
}

void SqlDatabase::DeleteCharacter(const std::string &userId, const std::string &id)
{
	try
	{
		RunInTransaction(
			[&](SqlConnection &connection)
			{
				// This delete also checks the owner. The statements below use the character id
				// alone, so they must not run when no row matched both ids.
				if (connection.Run("DELETE FROM characters WHERE id==@id AND userId==@userId",
								   {{"@id", id}, {"@userId", userId}}) == 0)
					return;
				DeleteCharacterRecords(connection, id, CharacterTable::All);
				connection.Run("DELETE FROM characterinstance WHERE characterId==@id", {{"@id", id}});
				deleteCharacterHook(*this, userId, id);
			});
	}
	catch (const DatabaseError &)
	{
		// Logged here and rethrown unchanged, so the caller still learns that the deletion failed.
		LogError("[{}] Transaction, Error occurs while deleting character: {}", tag, id);
		throw;
	}
}

std::int64_t SqlDatabase::FindCharacterName(const std::string &characterName)
{
	// With its wildcards escaped, the pattern has to match the whole name: "a_b" is sent as "a!_b"
	// and does not find "axb".
	return Count("SELECT COUNT(*) FROM characters WHERE characterName LIKE @characterName ESCAPE '!'",
				 {{"@characterName", EscapeLike(characterName)}});
}

std::vector<SocialCharacterData> SqlDatabase::FindCharacters(const std::string &characterName)
{
	// The inner query reads the names from their index, without the rows.
	return ReadMembers(*searchConnections.Acquire(),
					   "SELECT characters.id, dataId, characterName, level FROM "
					   "(SELECT id FROM characters WHERE characterName LIKE @characterName ESCAPE '!' LIMIT 0, 20) found "
					   "JOIN characters ON characters.id=found.id",
					   {{"@characterName", "%" + EscapeLike(characterName) + "%"}});
}

std::string SqlDatabase::ReadCharacterInstance(const std::string &characterId)
{
	// A character without a stored instance gives an empty string, not an error.
	RowsReader reader = AcquireConnection()->Read(
		"SELECT instanceId FROM characterinstance WHERE characterId==@characterId", {{"@characterId", characterId}});
	return reader.Read() ? reader.GetString("instanceId") : std::string();
}

void SqlDatabase::UpdateCharacterInstance(const std::string &characterId, const std::string &instanceId)
{
	AcquireConnection()->Run(
		"REPLACE INTO characterinstance (characterId, instanceId) VALUES (@characterId, @instanceId)",
		{{"@characterId", characterId}, {"@instanceId", instanceId}});
}
}
