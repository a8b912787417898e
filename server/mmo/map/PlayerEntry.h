#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/async/Routine.h"
#include "engine/net/wire/WireTypes.h"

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

	// Starts an entry, or queues it until the world is spawned. A refused client is disconnected.
	void SetPlayerReady(const PendingSpawnPlayerCharacter &request);
	// Unlocks an account, then calls `onReleased`.
	Routine ReleaseAccount(std::string userId, std::function<void()> onReleased = {});

	void Update(); // every frame
	// Unlocks all accounts, once the server has stopped its routines and written its last save.
	void Stop();

	const Component &RoutineOwner() const;

private:
	struct StoredAccount;

	Routine SetPlayerReadyRoutine(PendingSpawnPlayerCharacter request);
	Task<bool> ValidateAccessToken(PendingSpawnPlayerCharacter request);
	Task<bool> AcquireAccount(PendingSpawnPlayerCharacter request);
	// Empty if the connection ends first.
	Task<std::optional<StoredAccount>> ReadAccount(PendingSpawnPlayerCharacter request);
	Task<> WaitForRemoveRelay(std::string characterId);
	bool CanEnter(const PendingSpawnPlayerCharacter &request, const StoredAccount &account) const;
	void Spawn(const PendingSpawnPlayerCharacter &request, const StoredAccount &account);
	bool IsConnected(const PendingSpawnPlayerCharacter &request) const;

	MapNetworkManager &manager;
	std::vector<PendingSpawnPlayerCharacter> pendingSpawnPlayerCharacters;
	// By user id: who is locking, holding or unlocking the account. Locks are not reentrant.
	std::map<std::string, ConnectionId> accountHolders;
};

}
