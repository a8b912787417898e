#pragma once

#include "session/storage/StorageService.h"

namespace Talvaro
{

// A LAN host's storages, which its save system loads and saves. Players get a notice for what they take out. Guild
// storages take nothing in.
class LanStorageService : public StorageService
{
public:
	using StorageService::StorageService;

	void CloseStorage(Player &player) override;

protected:
	// What guests leave behind stays in the host's save file, so that it is limited in all and for each.
	bool CanStoreMore(const Player &player) const override;
	void Execute(const StorageId &id, Player *player, const Change &change) override;
	void ApplyToInventory(Player &player, const InventoryChange &change) override;

private:
	std::string OwnerOf(const StorageId &id) const;
};

}
