#include "session/saves/DefaultGameSaveSystem.h"

#include <stdexcept>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "session/saves/PersistentCharacterData.h"
#include "session/saves/SaveFiles.h"
#include "session/saves/SaveRecords.h"

namespace Talvaro
{

namespace
{

std::string WorldFile(const std::string &id, const std::string &map)
{
	return id + "_world_" + map + ".sav";
}

std::string StorageFile(const std::string &id)
{
	return id + "_storage.sav";
}

template <class Data> void Save(const std::string &id, const std::string &fileName, Data &data)
{
	const auto saved = std::make_shared<Data>(std::exchange(data, {}));
	if (SaveFiles::IsValidId(id))
		SaveFiles::Current().Write(fileName, [saved](SaveWriter &writer) { return writer.Serialize(*saved); });
}

template <class Data> std::string Load(const std::string &fileName, Data &data)
{
	data = {};
	const std::string error = ReadSaveFile(SaveFiles::Current(), fileName, data);
	return error.empty() ? error : fileName + " is damaged: " + error;
}

// Stops the host instead of running a partly loaded world. The damaged file is left untouched.
[[noreturn]] void AbortLoad(const Ref<ISavedSession> &session, const std::string &fileName, const std::string &error)
{
	SaveFiles::Current().ReportDamage(fileName);
	if (session)
		session->StopHost();
	throw std::runtime_error(error);
}

}

void WorldSaveData::SavePersistentData(const std::string &id, const std::string &map)
{
	Save(id, WorldFile(id, map), *this);
}

std::string WorldSaveData::LoadPersistentData(const std::string &id, const std::string &map)
{
	return Load(WorldFile(id, map), *this);
}

void StorageSaveData::SavePersistentData(const std::string &id)
{
	Save(id, StorageFile(id), *this);
}

std::string StorageSaveData::LoadPersistentData(const std::string &id)
{
	return Load(StorageFile(id), *this);
}

void DefaultGameSaveSystem::Describe(ClassInfo<DefaultGameSaveSystem> &c)
{
	c.Base<BaseGameSaveSystem>();
}

Task<> DefaultGameSaveSystem::PreSpawnEntities(const std::string &hostCharacterId, Ref<ISavedSession> session)
{
	const std::string id = hostCharacterId;
	isReadyToSave = false;
	session->ClearBuildings();
	session->Storages().clear();

	WorldSaveData world;
	if (const auto error = world.LoadPersistentData(id, session->CurrentMapId()); !error.empty())
		AbortLoad(session, WorldFile(id, session->CurrentMapId()), error);
	co_await NextFrame{};
	if (!session)
		co_return;
	StorageSaveData storages;
	if (const auto error = storages.LoadPersistentData(id); !error.empty())
		AbortLoad(session, StorageFile(id), error);
	co_await NextFrame{};
	if (!session)
		co_return;
	for (const StorageCharacterItem &item : storages.storageItems)
		if (item.storageOwnerId.size() <= SaveFiles::MaxIdLength) // earlier versions let guests choose any id
			session->Storages()[{item.storageType, item.storageOwnerId}].Add(item.characterItem);
	// After the storages: a campfire looks for its fuel, and a pen for its animal, from their first frame on.
	for (const BuildingSaveData &building : world.buildings)
		if (building.currentHp > 0) // skip destroyed buildings, which would never be removed
			session->RestoreBuilding(building);
	isReadyToSave = true;
}

void DefaultGameSaveSystem::SaveWorld(const std::string &hostCharacterId, const ISavedSession &session)
{
	if (!isReadyToSave)
		return;
	WorldSaveData world;
	const auto buildings = session.Buildings();
	world.buildings.reserve(buildings.size());
	for (const IBuildingSaveData *building : buildings)
		if (building->CurrentHp() > 0)
			world.buildings.emplace_back(*building).extraData.clear();
	world.SavePersistentData(hostCharacterId, session.CurrentMapId());
}

void DefaultGameSaveSystem::SaveStorage(const std::string &hostCharacterId, const StorageItems &storageItems)
{
	if (!isReadyToSave)
		return;
	std::size_t count = 0;
	for (const auto &[storage, items] : storageItems)
		count += items.size();
	StorageSaveData storages;
	storages.storageItems.reserve(count);
	for (const auto &[storage, items] : storageItems)
		for (const Shared<CharacterItem> &item : items)
			storages.storageItems.push_back({storage.storageType, storage.storageOwnerId, item->Clone()});
	storages.SavePersistentData(hostCharacterId);
}

void DefaultGameSaveSystem::SaveCharacter(IPlayerCharacterData &character)
{
	SavePersistentCharacterData(character);
}

std::vector<PlayerCharacterData> DefaultGameSaveSystem::LoadCharacters()
{
	return LoadAllPersistentCharacterData();
}

}
