#pragma once

#include "core/contracts/BaseGameSaveSystem.h"

namespace Talvaro
{

// Saves local games to files in the peer's data folder. The format is described in docs/saves.md.
class DefaultGameSaveSystem : public BaseGameSaveSystem
{
public:
	static void Describe(ClassInfo<DefaultGameSaveSystem> &c);

	void OnServerStart() override { isReadyToSave = false; }
	Task<> PreSpawnEntities(const std::string &hostCharacterId, Ref<ISavedSession> session) override;
	void SaveWorld(const std::string &hostCharacterId, const ISavedSession &session) override;
	void SaveStorage(const std::string &hostCharacterId, const StorageItems &storageItems) override;
	void SaveCharacter(IPlayerCharacterData &character) override;
	std::vector<PlayerCharacterData> LoadCharacters() override;

private:
	bool isReadyToSave = false; // set once the world is loaded, so that an early save cannot erase it
};

}
