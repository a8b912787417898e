#pragma once

#include <exception>
#include <string>

namespace Talvaro
{

class IPlayerCharacterData;
class PlayerCharacterData;

}

namespace Talvaro::MMO
{

class SqlConnection;
struct CharacterReadFlags;

// The rows of what a character owns, can do and has done: eight tables beside its own row.

// Replaces all of them, kind by kind, inside the caller's transaction. `tag` is for log lines. With `isKindApart` a
// kind that can't be stored keeps its former rows; the others go on, and the first such error is returned.
std::exception_ptr FillCharacterRelatesData(SqlConnection &connection, const char *tag, IPlayerCharacterData &character,
											bool isKindApart);
void DeleteCharacterRecords(SqlConnection &connection, const std::string &characterId);
void ReadCharacterRecords(SqlConnection &connection, PlayerCharacterData &character, const CharacterReadFlags &flags);

}
