#pragma once

#include "session/storage/StorageService.h"

namespace Talvaro
{

// A LAN host's storages, which its save system loads and saves. Players get a notice for what they take out.
class LanStorageService : public StorageService
{
public:
	using StorageService::StorageService;

protected:
	void ApplyToInventory(Player &player, const InventoryChange &change) override;
};

}
