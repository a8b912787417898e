#pragma once

#include <string>
#include <vector>

#include "character/records/PlayerCharacterData.h"

// The characters of this device, each in a file of its own in the peer's data folder.
namespace Talvaro
{

// Also makes the character's cash that of all others on this device. One without an id is not written.
void SavePersistentCharacterData(IPlayerCharacterData &character);

// Without a file the record stays as it is. Gives the reason when there is one that can't be read, or nothing.
std::string LoadPersistentCharacterData(PlayerCharacterData &character, const std::string &fileName);
std::string LoadPersistentCharacterDataById(PlayerCharacterData &character, const std::string &id);

// All that can be read, the latest saved first. The others are named in the log.
std::vector<PlayerCharacterData> LoadAllPersistentCharacterData();

// With the worlds and storages that it has hosted.
void DeletePersistentCharacterData(const std::string &id);
void DeletePersistentCharacterData(const IPlayerCharacterData *character);

}
