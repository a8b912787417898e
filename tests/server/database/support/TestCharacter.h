#pragma once

#include <string>

#include "character/records/PlayerCharacterData.h"

namespace Talvaro::MMO
{

// A character with records of every type. `number` appears in every field that a save may change, to expose torn saves.
PlayerCharacterData MakeCharacter(const std::string &id, int number = 1);

// The number given to MakeCharacter. Logs the difference and returns -1 if the character mixes two saves.
int NumberOf(PlayerCharacterData &character);

// All persisted fields as a string, for comparing and printing.
std::string Describe(PlayerCharacterData &character);

}
