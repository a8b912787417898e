#pragma once

#include <map>
#include <string>
#include <vector>

#include "character/inventory/StorageId.h"
#include "character/records/Shared.h"
#include "engine/core/async/Routine.h"
#include "engine/core/content/Content.h"

namespace Talvaro
{

class BuildingSaveData;
class CharacterItem;
class IBuildingSaveData;
class IPlayerCharacterData;
class PlayerCharacterData;

// The contents of all storages of a session, each in the order of its slots.
using StorageItems = std::map<StorageId, std::vector<Shared<CharacterItem>>>;

// What the save system asks of the host whose world it keeps. Implemented by an object.
class ISavedSession
{
public:
	virtual ~ISavedSession() = default;

	virtual std::string CurrentMapId() const = 0;
	virtual StorageItems &Storages() = 0;
	// Those that stand on the current map.
	virtual std::vector<const IBuildingSaveData *> Buildings() const = 0;
	virtual void ForgetBuildings() = 0;
	virtual void RestoreBuilding(const BuildingSaveData &building) = 0;
	// Its saved world is damaged: nobody can play in it, and it must not be saved over.
	virtual void StopHost() = 0;
};

// Where a local game is kept: the player's characters, and for each that hosts games, the buildings of each map and the
// storages. Saving copies what there is now and goes on at once.
class BaseGameSaveSystem : public Asset
{
public:
	static void Describe(ClassInfo<BaseGameSaveSystem> &c);

	virtual void OnServerStart() = 0;
	// Host: brings back the buildings of the current map and all storages. Until then nothing of them is saved. Throws
	// when they are damaged.
	virtual Task<> PreSpawnEntities(const std::string &hostCharacterId, Ref<ISavedSession> session) = 0;
	virtual void SaveWorld(const std::string &hostCharacterId, const ISavedSession &session) = 0;
	virtual void SaveStorage(const std::string &hostCharacterId, const StorageItems &storageItems) = 0;

	virtual void SaveCharacter(IPlayerCharacterData &character) = 0;
	virtual std::vector<PlayerCharacterData> LoadCharacters() = 0;
};

}
