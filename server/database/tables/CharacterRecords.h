#pragma once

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

// Replaces the character's rows in each table, inside the caller's transaction.
void FillCharacterRelatesData(SqlConnection &connection, IPlayerCharacterData &character);
// Inserts the rows of a character that has none in these tables.
void InsertCharacterRecords(SqlConnection &connection, IPlayerCharacterData &character, CharacterTables tables);
void DeleteCharacterRecords(SqlConnection &connection, const std::string &characterId, CharacterTables tables);
void ReadCharacterRecords(SqlConnection &connection, PlayerCharacterData &character, const CharacterReadFlags &flags);

}
