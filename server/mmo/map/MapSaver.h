#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "character/inventory/StorageId.h"
#include "character/records/Shared.h"
#include "engine/core/async/Routine.h"
#include "engine/core/math/Maths.h"
#include "server/mmo/map/SaveOperation.h"

namespace Talvaro
{

class BuildingEntity;
class PlayerCharacterData;

}

namespace Talvaro::MMO
{

class MapNetworkManager;
struct SaveBatch;

struct MapLocation
{
	std::string mapId;
	Vector3 position{0.0f};
};

// Where a character that leaves this server goes: to another map, to an instance (and stays stored where it was), or
// nowhere.
struct Destination
{
	std::optional<MapLocation> location = {};
	std::string instanceId = {};
};

// Writes a map server's characters, account storages and buildings to the database.
//
// One save runs at a time. It copies everything that has changed in one step of the main loop and writes it in one
// transaction, so the database always holds a state that the world was in: whatever changed hands is stored on both
// sides or on neither. What a failed save held goes into the next one.
//
// Changes of characters and storages are noticed without a call.
class MapSaver
{
public:
	using Player = BasePlayerCharacterEntity;

	explicit MapSaver(MapNetworkManager &owner);
	~MapSaver();

	// Starts a save late in this frame, or as soon as the running one has finished.
	void SaveSoon() { isSaveRequested = true; }
	// Makes the operation part of a save. A player's operations run in order, one in each save.
	void Add(std::shared_ptr<SaveOperation> operation);
	// The same, for a routine that needs the result.
	Task<SaveResult> Run(std::shared_ptr<SaveOperation> operation);

	// --- Characters.
	// For a character that has just been spawned from these rows.
	void AddCharacter(Player &player, Shared<PlayerCharacterData> stored);
	// Waits for the running save, then copies the character and takes it out of the world in one step. `onSaved` runs
	// when that copy is stored and the account is unlocked. Ignored if the character is already leaving.
	void Depart(Player &player, Destination destination, std::function<void()> onSaved = {});
	// Shows the player a balance that was read from the database, plus what they have earned or spent since the
	// last save. Any other change of UserCash counts as that and is applied to the account.
	void SetUserCash(Player &player, std::int32_t balance);

	// --- Buildings that players have placed. Their storages are saved and deleted with them.
	void AddBuilding(BuildingEntity &building, bool isStored);
	void RemoveBuilding(const std::string &id);

	// --- For the manager.
	void Start(); // once the saved world is loaded
	void Update();
	// Writes the last save, blocking, unlocks the buildings and forgets everything.
	void Stop();
	// Writes nothing more, not even the last save.
	void Abandon() { isAbandoned = true; }

	bool IsSaving() const { return job != nullptr; }
	bool HasCharacters() const { return !characters.empty(); } // in the world, or not stored yet
	std::uint64_t StartedSaves() const { return startedSaves; }
	std::uint64_t LandedSaves() const { return landedSaves; }

	const Component &RoutineOwner() const;

private:
	enum class Scope
	{
		Possessions, // leaves out characters that have only moved, fought or aged
		Everything,
		Last, // also compares what has reported no change
	};
	struct Character;
	struct Building;
	struct Transaction;

	Character *Find(const Player &player) const;
	void Precopy();
	void BeginSave(Scope scope);
	void CopyDepartures();
	std::vector<std::shared_ptr<SaveOperation>> BeginOperations(); // returns those that are cancelled
	void CopyCharacters(Scope scope);
	void CopyBuildings(Scope scope);
	void CopyStorages();
	void AddToBatch(Character &character);
	void FinishSave();
	void FinishCharacters(bool hasLanded);
	void LeaveOut(Character &character, const std::string &reason);
	void FinishBuildings(bool hasLanded);
	void FinishOperations(const SaveBatch &finished, bool hasLanded);
	static void Finish(SaveOperation &operation, SaveResult result);
	void OnStorageChanged(const StorageId &id);
	double Now() const;

	MapNetworkManager &manager;

	std::vector<std::unique_ptr<Character>> characters; // in the world, or gone and not stored yet
	std::map<std::string, std::unique_ptr<Building>> buildings;
	std::set<std::string> removedBuildings;
	std::set<StorageId> changedStorages;
	std::vector<std::shared_ptr<SaveOperation>> waitingOperations;

	// The running save.
	std::shared_ptr<SaveBatch> batch;
	std::unique_ptr<Transaction> job;
	bool isPeriodic = false;
	bool triesUnwritable = false; // includes the characters that earlier ones left out

	double saveStartTime = 0.0;  // of the running save; unscaled, as the others
	double lastSaveTime = 0.0;   // of the last periodic save that landed
	double retryTime = 0.0;      // no save starts earlier, after a failure
	double unwritableTryTime = 0.0;
	double precopyCredit = 0.0;  // characters that are due
	std::size_t precopyNext = 0; // index into `characters`
	std::uint64_t startedSaves = 0, landedSaves = 0;
	bool isSaveRequested = false;
	bool isSaveSlow = false;       // logged, and no save has landed since
	bool checksCharacters = false; // in the next save: see SaveBatch
	bool isRunning = false;
	bool isAbandoned = false;
};

}
