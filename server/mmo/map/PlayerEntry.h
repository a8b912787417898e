#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/core/async/Routine.h"
#include "engine/net/wire/WireTypes.h"
#include "server/database/sql/BaseDatabase.h"

namespace Talvaro::MMO
{

class MapNetworkManager;

// A client's ready message.
struct PendingSpawnPlayerCharacter
{
	ConnectionId connectionId = NoConnection;
	std::string userId, accessToken, selectCharacterId;
};

// Admits players to a map server. An account is on one server of the cluster at a time, with one connection: its lock
// is taken before anything of it is read, and returned when its last save has landed.
//
// Everything is read first; the character is then spawned and registered in one step.
class PlayerEntry
{
public:
	static constexpr double AccountTimeout = 30.0; // seconds that a player waits for their account

	explicit PlayerEntry(MapNetworkManager &owner) : manager(owner) {}

	// A client tells who it is before it loads the scene, which may take long. It thereby keeps its place on a full
	// server.
	Routine Introduce(ConnectionId connection, std::string userId, std::string accessToken);
	bool IsIntroduced(ConnectionId connection) const;
	void Forget(ConnectionId connection) { introductions.erase(connection); }

	// Starts an entry, or queues it until the world is spawned. A refused client is disconnected.
	void SetPlayerReady(const PendingSpawnPlayerCharacter &request);
	// The last save of a player who has left has landed and returned their lock. Calls `sendOn`, if there is one, and
	// disconnects a client that is still there after a while.
	Routine OnAccountReturned(std::string userId, std::function<void()> sendOn);

	void Update(); // every frame
	// Unlocks all accounts, once the server has stopped its routines and written its last save.
	void Stop();

	const Component &RoutineOwner() const;

private:
	Routine SetPlayerReadyRoutine(PendingSpawnPlayerCharacter request);
	// Empty if the player is refused or gone.
	Task<std::optional<TakenAccount>> TakeAccount(PendingSpawnPlayerCharacter request);
	Routine ReleaseAccount(std::string userId);
	Task<> WaitForRemoveRelay(std::string characterId);
	bool CanEnter(const PendingSpawnPlayerCharacter &request, const TakenAccount &account) const;
	void Spawn(const PendingSpawnPlayerCharacter &request, const TakenAccount &account);
	bool IsConnected(const PendingSpawnPlayerCharacter &request) const;

	MapNetworkManager &manager;
	std::unordered_map<ConnectionId, std::string> introductions; // user ids, empty until they are checked
	std::vector<PendingSpawnPlayerCharacter> pendingSpawnPlayerCharacters;
	// By user id: who holds the account or is unlocking it.
	std::map<std::string, ConnectionId> accountHolders;
};

}
