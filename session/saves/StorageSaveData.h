#pragma once

#include <string>
#include <vector>

#include "character/inventory/StorageCharacterItem.h"

namespace Talvaro
{

// The contents of all storages of one host, across all maps.
class StorageSaveData
{
public:
	std::vector<StorageCharacterItem> storageItems;

	// Moves the items to the I/O thread, which leaves this object empty.
	void SavePersistentData(const std::string &id);
	// Returns an error message, or an empty string on success. A missing file succeeds with empty storages.
	std::string LoadPersistentData(const std::string &id);
};

}
