#pragma once

#include <string>
#include <vector>

#include "character/inventory/StorageCharacterItem.h"

namespace Talvaro
{

// What lies in all storages of one host, whatever the map.
class StorageSaveData
{
public:
	std::vector<StorageCharacterItem> storageItems;

	// Leaves it empty: the items go to the thread that writes them.
	void SavePersistentData(const std::string &id);
	// Without a file all storages are empty. Gives the reason when there is one that can't be read, or nothing.
	std::string LoadPersistentData(const std::string &id);
};

}
