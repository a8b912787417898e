#pragma once

#include <exception>
#include <string>

#include "server/database/sql/BaseDatabase.h"

namespace Talvaro
{

class IPlayerCharacterData;
class PlayerCharacterData;

}

namespace Talvaro::MMO
{

class SqlConnection;

// The eight child tables of a character: attributes, buffs, hotkeys, items, quests, skills, cooldowns and summons.

// Replaces the character's rows in each table, inside the caller's transaction. With `allowPartialSave`, a table that
// fails keeps its old rows, the others are still written, and the first error is returned. `tag` prefixes log lines.
std::exception_ptr FillCharacterRelatesData(SqlConnection &connection, const char *tag, IPlayerCharacterData &character,
											bool allowPartialSave);
// Inserts the rows of a character that has none in these tables.
void InsertCharacterRecords(SqlConnection &connection, IPlayerCharacterData &character, CharacterTables tables);
void DeleteCharacterRecords(SqlConnection &connection, const std::string &characterId, CharacterTables tables);
void ReadCharacterRecords(SqlConnection &connection, PlayerCharacterData &character, const CharacterReadFlags &flags);

}
