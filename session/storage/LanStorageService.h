#pragma once

#include "core/contracts/BaseGameSaveSystem.h"
#include "session/storage/StorageService.h"

namespace Talvaro
{

// A LAN host's storages: kept in memory, loaded and saved by the save system.
class LanStorageService : public StorageService
{
public:
	using StorageService::StorageService;

	StorageItems storageItems;

	void Clear() override { storageItems.clear(); }
};

}
