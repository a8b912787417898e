/*
 * Writes one save in a fixed order: earned cash, operations, characters, instances, buildings,
 * storages and removed buildings. Each operation and each trial of a character runs in a nested
 * Transact, so a failure there undoes only its own rows, while an error that aborts the
 * transaction is rethrown and ends the attempt. The batch keeps just the operations' results and
 * the unwritable map, and both are set anew in each attempt.
 */
#include "server/mmo/map/SaveBatch.h"

#include "character/records/PlayerCharacterData.h"
#include "engine/core/text/Log.h"
#include "server/database/sql/DatabaseError.h"

namespace Talvaro::MMO
{

void SaveBatch::Write(BaseDatabase &database)
{
	unwritable.clear();
	if (checksCharacters)
		FindUnwritable(database);

	// First, since a purchase in this save may spend it.
	for (const EarnedCash &earned : earnedCash)
		database.IncreaseCash(earned.userId, earned.amount);

	// A copy, because a retry has to start from the characters as they were before the operations:
	// one that was applied in the lost attempt may be refused in the next.
	std::vector<CharacterUpdate> updates = characters;
	for (Operation &entry : operations)
	{
		// Without this test, the operation's rows could be stored while its character is left out
		// below.
		const bool isWritten = !entry.characterIfApplied || !unwritable.contains(entry.characterIfApplied->id);
		entry.result = isWritten ? Write(database, *entry.operation) : SaveResult::Failed;
		if (entry.result == SaveResult::Applied && entry.characterIfApplied)
			updates[entry.character] = {entry.characterIfApplied, CharacterTable::All};
	}
	// Only after the loop, since erasing shifts the entries that the operations find by index.
	std::erase_if(updates, [this](const CharacterUpdate &update) { return unwritable.contains(update.character->id); });
	database.UpdateCharacters(updates);
	for (const auto &[characterId, instanceId] : instances)
		database.UpdateCharacterInstance(characterId, instanceId);

	for (const Building &building : buildings)
	{
		if (building.isNew)
		{
			// Nobody else knows the id yet, so the lock is free, or ours from an earlier attempt.
			if (locksNewBuildings)
				database.TryLock(BuildingLock(building.data.id));
			database.CreateBuilding(sceneName, building.data);
		}
		database.UpdateBuilding(sceneName, building.data);
	}
	for (const Storage &storage : storages)
		database.UpdateStorageItems(storage.id.storageType, storage.id.storageOwnerId, storage.items);
	for (const std::string &id : removedBuildings)
	{
		database.DeleteBuilding(sceneName, id);
		database.UpdateStorageItems(StorageType::Building, id, {});
	}
}

void SaveBatch::FindUnwritable(BaseDatabase &database)
{
	for (const CharacterUpdate &update : characters)
		try
		{
			database.Transact(
				[&]
				{
					database.UpdateCharacters({{update.character, CharacterTable::All}});
					// Undoes the trial even if it succeeds. Write stores the characters later,
					// with the changes of the applied operations.
					return false;
				});
		}
		catch (const DatabaseError &error)
		{
			// No further trial could run in an aborted transaction, so the caller has to deal with
			// it.
			if (error.AbortsTransaction())
				throw;
			unwritable[update.character->id] = error.what();
		}
	// Then the fault is the database's, and the whole save fails.
	if (unwritable.size() == characters.size())
		unwritable.clear();
}

SaveResult SaveBatch::Write(BaseDatabase &database, SaveOperation &operation)
{
	try
	{
		// False from the operation rolls back its savepoint and counts as a refusal, not as an
		// error.
		return database.Transact([&] { return operation.Write(database); }) ? SaveResult::Applied : SaveResult::Refused;
	}
	catch (const DatabaseError &error)
	{
		if (error.AbortsTransaction())
			throw;
		LogError("[MapSaver] An operation failed and is left out of the save: {}", error.what());
		return SaveResult::Failed;
	}
}

}
