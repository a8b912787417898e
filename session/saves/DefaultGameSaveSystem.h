#pragma once

#include "core/contracts/BaseGameSaveSystem.h"

namespace Talvaro
{

// Keeps local games in files of the peer's data folder. docs/saves.md describes them.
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
	bool isReadyToSave = false; // the saved world has been loaded, and can't be lost by saving
};

}
