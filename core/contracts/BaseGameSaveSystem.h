#pragma once

#include <map>
#include <string>
#include <vector>

#include "character/inventory/StorageId.h"
#include "character/records/Records.h"
#include "engine/core/async/Routine.h"
#include "engine/core/content/Content.h"

namespace Talvaro
{

class BuildingSaveData;
class CharacterItem;
class IBuildingSaveData;
class IPlayerCharacterData;
class PlayerCharacterData;

// The items of every storage in a session, in slot order.
using StorageItems = std::map<StorageId, Records<CharacterItem>>;

// What the save system needs from the hosting session. The implementation must be an Object, since it is held by Ref.
class ISavedSession
{
public:
	virtual ~ISavedSession() = default;

	virtual std::string CurrentMapId() const = 0;
	virtual StorageItems &Storages() = 0;
	// The buildings on the current map.
	virtual std::vector<const IBuildingSaveData *> Buildings() const = 0;
	virtual void ClearBuildings() = 0;
	virtual void RestoreBuilding(const BuildingSaveData &building) = 0;
	// Called when the saved world is corrupt: it can't be played and must not be overwritten.
	virtual void StopHost() = 0;
};

// Persistence of a local game: the player's characters and, per host character, the storages and each map's buildings.
// Saving takes a snapshot and returns without waiting for the disk.
class BaseGameSaveSystem : public Asset
{
public:
	static void Describe(ClassInfo<BaseGameSaveSystem> &c);

	virtual void OnServerStart() = 0;
	// Host: restores the current map's buildings and all storages. Neither is saved before this has finished. Throws if
	// the save is corrupt.
	virtual Task<> PreSpawnEntities(const std::string &hostCharacterId, Ref<ISavedSession> session) = 0;
	virtual void SaveWorld(const std::string &hostCharacterId, const ISavedSession &session) = 0;
	virtual void SaveStorage(const std::string &hostCharacterId, const StorageItems &storageItems) = 0;

	virtual void SaveCharacter(IPlayerCharacterData &character) = 0;
	virtual std::vector<PlayerCharacterData> LoadCharacters() = 0; // the last saved first
};

}
