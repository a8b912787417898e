#pragma once

#include <deque>
#include <map>

#include "engine/core/async/Routine.h"
#include "session/storage/StorageService.h"

namespace Talvaro::MMO
{

class MapNetworkManager;

// A map server's storages and banks.
//
// Account and building storages belong to this server: they change in memory and are saved with their owners. Guild
// storages, treasuries and bank balances live in the database, and each change of them is an operation of a save, which
// stores the player's half in the same transaction. What a player hands in leaves them when that save begins and comes
// back unless it lands; what they take out reaches them only when it has landed.
class MapStorageService : public StorageService
{
public:
	explicit MapStorageService(MapNetworkManager &owner);

	const Component &RoutineOwner() const;

	void Clear() override;

protected:
	void Execute(const StorageId &id, Player *player, const Change &change) override;
	void TransferGold(Player &player, GoldBank bank, std::int32_t deposit) override;

private:
	class GoldTransfer;
	class GuildStorageMove;

	struct GuildRequest
	{
		Ref<Player> player;
		bool isOpening = false; // has no player and moves nothing
		Change change;
	};
	struct GuildQueue
	{
		std::deque<GuildRequest> requests; // the first is being served
		Routine server;
	};

	// Serves the requests on a guild storage one after another, each on the rows as they are stored by then. Other map
	// servers change the same rows: a request that finds them changed begins again.
	Routine ServeGuildStorage(StorageId id);
	void ShowGuildStorage(const StorageId &id, ItemList items);
	void RefuseUnavailable(const StorageId &id, const GuildRequest &request);

	MapNetworkManager &map;
	std::map<StorageId, GuildQueue> guildQueues; // no queue is empty
};

}
