#pragma once

#include <string>

#include "character/records/PlayerCharacterData.h"

namespace Talvaro::MMO
{

// A character with records of every kind. `number` is in all that a save may change, so that a mixture of two saves
// shows.
PlayerCharacterData MakeCharacter(const std::string &id, int number = 1);

// The number of a character that MakeCharacter made; -1, with the difference in the log, when it is a mixture.
int NumberOf(PlayerCharacterData &character);

// Everything that a database keeps of a character, to compare and to print.
std::string Describe(PlayerCharacterData &character);

}
