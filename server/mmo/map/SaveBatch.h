#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "character/inventory/StorageId.h"
#include "character/records/BuildingSaveData.h"
#include "server/database/sql/BaseDatabase.h"
#include "server/mmo/map/SaveOperation.h"

namespace Talvaro::MMO
{

// The contents of one save. The main loop fills it and leaves it alone until the transaction has ended.
struct SaveBatch
{
	struct Operation
	{
		std::shared_ptr<SaveOperation> operation;
		// The player's entry in `characters`, and the copy that replaces it if the operation is applied.
		std::size_t character = 0;
		Shared<PlayerCharacterData> characterIfApplied;
		SaveResult result = SaveResult::Failed; // set by Write
	};
	struct EarnedCash
	{
		std::string userId;
		std::int32_t amount;
	};
	struct Building
	{
		BuildingSaveData data;
		bool isNew;
	};
	struct Storage
	{
		StorageId id;
		std::vector<Shared<CharacterItem>> items;
	};

	std::vector<EarnedCash> earnedCash;
	std::vector<Operation> operations;
	std::vector<CharacterUpdate> characters;
	std::vector<std::pair<std::string, std::string>> instances; // by character id: where those who leave are sent
	std::vector<Storage> storages;
	std::string sceneName;
	std::vector<Building> buildings;
	std::vector<std::string> removedBuildings;
	bool locksNewBuildings = false;         // on an instance server, which does not own the scene's buildings
	std::vector<std::string> returnedLocks; // of what this server no longer has

	// Set after a save that a statement has failed: leaves out the characters whose rows can't be written, so that they
	// don't hold up the others.
	bool checksCharacters = false;
	std::map<std::string, std::string> unwritable; // set by Write: the reason by character id

	// Runs on a worker thread, inside the transaction, and again if that is retried.
	void Write(BaseDatabase &database);

private:
	void FindUnwritable(BaseDatabase &database);
	static SaveResult Write(BaseDatabase &database, SaveOperation &operation);
};

}
