#pragma once

#include <string>
#include <vector>

#include "character/records/PlayerCharacterData.h"

// The local characters, stored one per file in the peer's data folder.
namespace Talvaro
{

// Whether this game has the character's template and class.
bool IsPlayable(const IPlayerCharacterData &character);
// Checks a record whose values another player's game may have set: its sizes, amounts and known data. Returns the text
// key of why it can be neither saved nor admitted, or null if it is sound. Otherwise it may have been changed.
const char *FindCharacterFault(PlayerCharacterData &character);

// Also sets the cash shared by all local characters to this character's. A character without a valid id is not written.
void SavePersistentCharacterData(IPlayerCharacterData &character);

// Returns an error message, or an empty string on success. A missing file succeeds and leaves the record unchanged.
std::string LoadPersistentCharacterData(PlayerCharacterData &character, const std::string &fileName);
std::string LoadPersistentCharacterDataById(PlayerCharacterData &character, const std::string &id);

// Loads all readable characters, most recently saved first. Damaged files are reported and skipped.
std::vector<PlayerCharacterData> LoadAllPersistentCharacterData();

// Whether the shared cash goes with this character. One that can't be listed still keeps it.
bool IsLastPersistentCharacter(const std::string &id);
// Also deletes the character's world and storage files.
void DeletePersistentCharacterData(const std::string &id);
void DeletePersistentCharacterData(const IPlayerCharacterData *character);

}
