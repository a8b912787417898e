#include "server/mmo/map/MapSaver.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "character/records/CopyRecords.h"
#include "character/records/PlayerCharacterData.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "server/database/jobs/DatabaseJobs.h"
#include "server/database/sql/DatabaseError.h"
#include "server/mmo/instance/MMOServerInstance.h"
#include "server/mmo/map/CharacterSnapshot.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "server/mmo/map/PlayerEntry.h"
#include "server/mmo/map/SaveBatch.h"
#include "session/manager/BuildingRegistry.h"
#include "session/storage/StorageService.h"
#include "world/buildings/BuildingEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

namespace
{

using Clock = std::chrono::steady_clock;
using Seconds = std::chrono::duration<double>;

constexpr double saveRetryDelay = 0.25; // seconds
constexpr double unwritableTryDelay = 60.0;
constexpr double slowSaveDuration = 20.0;
constexpr double precopyPeriod = 1.0;   // seconds in which every character is compared once
constexpr int maxWaitingOperations = 64; // of one player

// What can change once a building stands. Of the time that a fire has burned, only whether it burns.
bool HasSameState(const BuildingEntity &building, const BuildingSaveData &copy)
{
	return building.Position() == copy.position && building.CurrentHp() == copy.currentHp &&
		   building.IsLocked() == copy.isLocked && building.LockPassword() == copy.lockPassword &&
		   building.FarmData() == copy.farmData && (building.ProcessingTime() > 0.0f) == (copy.processingTime > 0.0f);
}

}

struct MapSaver::Character
{
	Character(Player &entity, Shared<PlayerCharacterData> stored)
		: player(&entity), userId(entity.userId), snapshot(entity, std::move(stored)), storedCash(entity.UserCash())
	{
	}

	StorageId AccountStorage() const { return {StorageType::Player, userId}; }

	Ref<Player> player;
	const std::string userId;
	CharacterSnapshot snapshot;
	std::int32_t storedCash;     // the part of UserCash that the database has
	std::int32_t earnedCash = 0; // the rest, when the copy was taken; negative if more was spent
	bool isInBatch = false;
	bool isUnwritable = false; // left out of most saves, with their account locked

	bool isDeparting = false;
	bool hasLeft = false; // the snapshot is final
	Destination destination;
	std::function<void()> onSaved;
};

struct MapSaver::Building
{
	Ref<BuildingEntity> entity;
	BuildingSaveData copy;
	bool hasRow = false;
	bool isUnsaved = false;
};

struct MapSaver::Transaction : SaveJob
{
	using SaveJob::SaveJob;
};

MapSaver::MapSaver(MapNetworkManager &owner) : manager(owner) {}

MapSaver::~MapSaver() = default;

const Component &MapSaver::RoutineOwner() const
{
	return manager;
}

void MapSaver::Add(std::shared_ptr<SaveOperation> operation)
{
	if (!isRunning)
		return Finish(*operation, SaveResult::Cancelled);
	if (operation->requester &&
		std::ranges::count(waitingOperations, operation->requester, &SaveOperation::requester) >= maxWaitingOperations)
		return Finish(*operation, SaveResult::Failed);
	waitingOperations.push_back(std::move(operation));
	SaveSoon();
}

Task<SaveResult> MapSaver::Run(std::shared_ptr<SaveOperation> operation)
{
	Add(operation);
	while (!operation->result)
		co_await NextFrame{};
	co_return *operation->result;
}

// --- Characters

void MapSaver::AddCharacter(Player &player, Shared<PlayerCharacterData> stored)
{
	characters.push_back(std::make_unique<Character>(player, std::move(stored)));
}

void MapSaver::Depart(Player &player, Destination destination, std::function<void()> onSaved)
{
	Character *character = Find(player);
	if (!character || std::exchange(character->isDeparting, true))
		return;
	character->destination = std::move(destination);
	character->onSaved = std::move(onSaved);
	SaveSoon();
}

void MapSaver::SetUserCash(Player &player, std::int32_t balance)
{
	Character *character = Find(player);
	if (!character)
		return;
	const std::int64_t earned = std::int64_t{player.UserCash()} - character->storedCash;
	character->storedCash = balance;
	player.SetUserCash(static_cast<std::int32_t>(std::clamp<std::int64_t>(balance + earned, 0, INT32_MAX)));
}

MapSaver::Character *MapSaver::Find(const Player &player) const
{
	const Ref<Player> wanted(const_cast<Player *>(&player));
	const auto found = std::ranges::find_if(characters, [&](const auto &character)
											{ return character->player == wanted && !character->hasLeft; });
	return found == characters.end() ? nullptr : found->get();
}

// --- Buildings

void MapSaver::AddBuilding(BuildingEntity &building, bool isStored)
{
	buildings[building.Id()] =
		std::make_unique<Building>(Building{&building, BuildingSaveData(building), isStored, !isStored});
	if (!isStored)
		SaveSoon();
}

void MapSaver::RemoveBuilding(const std::string &id)
{
	// What is part of an instance's scene has the same id on the ordinary map, which owns its storage.
	if (buildings.erase(id) == 0 && manager.IsInstanceMap())
		return;
	removedBuildings.insert(id);
	SaveSoon();
}

void MapSaver::OnStorageChanged(const StorageId &id)
{
	const bool isOwned =
		id.storageType == StorageType::Player || (id.storageType == StorageType::Building &&
												  (!manager.IsInstanceMap() || buildings.contains(id.storageOwnerId)));
	if (isRunning && isOwned)
		changedStorages.insert(id);
}

// --- The cycle

void MapSaver::Start()
{
	isRunning = true;
	manager.Storages().onChanged.Add(&manager, [this](const StorageId &id) { OnStorageChanged(id); });
}

void MapSaver::Update()
{
	if (job && job->IsDone())
		FinishSave();
	if (job && !isSaveSlow && Now() - saveStartTime > slowSaveDuration)
	{
		isSaveSlow = true;
		LogError("[MapSaver] A save has been under way for {} s: nothing on this map is saved until it ends",
				 slowSaveDuration);
	}
	if (job || !isRunning || isAbandoned)
		return;
	Precopy();
	const double now = Now();
	if (now < retryTime)
		return;
	if (now - lastSaveTime > manager.autoSaveDuration)
		BeginSave(Scope::Everything);
	else if (isSaveRequested)
		BeginSave(checksCharacters ? Scope::Everything : Scope::Possessions);
}

void MapSaver::Stop()
{
	if (std::exchange(isRunning, false))
	{
		manager.Storages().onChanged.RemoveAll(&manager);
		const auto deadline =
			Clock::now() + std::chrono::duration_cast<Clock::duration>(Seconds(manager.lastSaveTimeout));
		const auto finishRunningSave = [&]
		{
			manager.Database().Jobs().WaitUntil(deadline);
			if (job && job->IsDone())
				FinishSave();
			return !job;
		};
		bool isIdle = isAbandoned || finishRunningSave();
		for (const auto &operation : std::exchange(waitingOperations, {}))
			Finish(*operation, SaveResult::Cancelled);
		const std::uint64_t landedBefore = landedSaves;
		while (isIdle && !isAbandoned)
		{
			BeginSave(Scope::Last);
			isIdle = finishRunningSave();
			if (landedSaves != landedBefore || Clock::now() >= deadline)
				break;
			std::this_thread::sleep_for(Seconds(saveRetryDelay));
		}
		if (landedSaves == landedBefore && !isAbandoned)
			MMOServerInstance::Fail("[MapSaver] The last save failed: the changes since the previous one are lost");
	}
	if (manager.IsInstanceMap())
	{
		for (const auto &[id, building] : buildings)
			removedBuildings.insert(id);
		for (const std::string &id : removedBuildings)
			UnlockJob(manager.Database(), BuildingLock(id)).Start();
	}
	job = nullptr;
	batch = nullptr;
	characters.clear();
	buildings.clear();
	removedBuildings.clear();
	changedStorages.clear();
	isSaveRequested = isSaveSlow = isAbandoned = false;
}

// Brings a few snapshots up to date in each frame, so that little is left to copy in the frame that starts a save.
void MapSaver::Precopy()
{
	const auto count = static_cast<double>(characters.size());
	precopyCredit = std::min(precopyCredit + count * manager.App().clock.UnscaledDeltaTime() / precopyPeriod, count);
	for (; precopyCredit >= 1.0; precopyCredit -= 1.0)
	{
		Character &character = *characters[precopyNext++ % characters.size()];
		if (character.player && !character.hasLeft)
			character.snapshot.UpdateAllLists(*character.player);
	}
}

// --- Copying

void MapSaver::BeginSave(Scope scope)
{
	isSaveRequested = false;
	isPeriodic = scope != Scope::Possessions;
	batch = std::make_shared<SaveBatch>();
	batch->sceneName = manager.onlineScene;
	batch->locksNewBuildings = manager.IsInstanceMap();
	batch->checksCharacters = std::exchange(checksCharacters, false);
	if (scope == Scope::Last)
		for (const auto &character : characters)
			batch->checksCharacters |= std::exchange(character->isUnwritable, false);
	triesUnwritable = scope == Scope::Everything && Now() >= unwritableTryTime &&
					  std::ranges::any_of(characters, &Character::isUnwritable);
	if (triesUnwritable)
	{
		batch->checksCharacters = true;
		unwritableTryTime = Now() + unwritableTryDelay;
	}

	CopyDepartures();
	const auto cancelled = BeginOperations();
	CopyCharacters(scope);
	CopyBuildings(scope);
	CopyStorages();
	for (const auto &character : characters)
	{
		if (!character->hasLeft || character->isUnwritable)
			continue;
		batch->returnedLocks.push_back(AccountLock(character->userId));
		if (const std::string &instanceId = character->destination.instanceId; !instanceId.empty())
			batch->instances.emplace_back(character->snapshot.Data()->id, instanceId);
	}

	// Even an empty save runs: it verifies the locks.
	job = std::make_unique<Transaction>(
		manager.Database(),
		[contents = batch](BaseDatabase &database)
		{
			contents->Write(database);
			return true;
		},
		batch->returnedLocks);
	job->Start();
	saveStartTime = Now();
	++startedSaves;
	for (const auto &operation : cancelled)
		Finish(*operation, SaveResult::Cancelled);
}

void MapSaver::CopyDepartures()
{
	for (const auto &character : characters)
	{
		if (!character->isDeparting || character->hasLeft || !character->player)
			continue;
		Player &player = *character->player;
		character->snapshot.UpdateAllLists(player);
		AddToBatch(*character);
		character->hasLeft = true;
		manager.RemoveFromWorld(player);
	}
}

std::vector<std::shared_ptr<SaveOperation>> MapSaver::BeginOperations()
{
	std::vector<std::shared_ptr<SaveOperation>> cancelled;
	for (auto &operation : std::exchange(waitingOperations, {}))
	{
		Player *player = operation->requester;
		Character *character = player ? Find(*player) : nullptr;
		if (character && character->isUnwritable)
			character = nullptr;
		SaveBatch::Operation entry{operation};
		if (character)
		{
			if (std::ranges::any_of(batch->operations,
									[&](const auto &begun) { return begun.operation->requester == player; }))
			{
				Add(std::move(operation));
				continue;
			}
			AddToBatch(*character);
			entry.character = static_cast<std::size_t>(
				std::ranges::find(batch->characters, character->snapshot.Data(), &CharacterUpdate::character) -
				batch->characters.begin());
		}
		if ((operation->hasRequester && !character) || !operation->Begin())
		{
			cancelled.push_back(std::move(operation));
			continue;
		}
		if (character)
		{
			entry.characterIfApplied = std::make_shared<PlayerCharacterData>(*player);
			operation->PayOut(*entry.characterIfApplied);
		}
		batch->operations.push_back(std::move(entry));
	}
	return cancelled;
}

void MapSaver::CopyCharacters(Scope scope)
{
	for (const auto &character : characters)
	{
		if (character->isInBatch)
			continue;
		Player *player = character->player;
		if (!player && !std::exchange(character->hasLeft, true))
			LogError("[MapSaver] Character [{}] was destroyed in the world: its last copy is saved",
					 character->snapshot.Data()->id);
		if (!character->hasLeft)
		{
			if (scope == Scope::Possessions && !character->snapshot.HaveChangedPossessions(*player))
				continue;
			if (scope == Scope::Last)
				character->snapshot.UpdateAllLists(*player);
		}
		AddToBatch(*character);
	}
}

void MapSaver::AddToBatch(Character &character)
{
	if (character.isInBatch)
		return;
	if (!character.hasLeft)
	{
		Player &player = *character.player;
		character.snapshot.Update(player);
		if (const auto &location = character.destination.location)
			character.snapshot.SetLocation(location->mapId, location->position);
		character.earnedCash = player.UserCash() - character.storedCash;
	}
	if (character.isUnwritable && !triesUnwritable)
		return;
	character.isInBatch = true;
	batch->characters.push_back({character.snapshot.Data(), character.snapshot.UnsavedTables()});
	if (character.earnedCash != 0)
		batch->earnedCash.push_back({character.userId, character.earnedCash});
}

void MapSaver::CopyBuildings(Scope scope)
{
	for (const auto &[id, building] : buildings)
	{
		// A crop or animal that has changed is stored together with the seed, or with what it gave the player.
		const bool holdsPossessions =
			!building->copy.farmData.empty() || changedStorages.contains({StorageType::Building, id});
		if (scope == Scope::Possessions && !building->isUnsaved && !holdsPossessions)
			continue;
		if (const BuildingEntity *entity = building->entity; entity && !HasSameState(*entity, building->copy))
		{
			CloneTo(*entity, building->copy);
			building->isUnsaved = true;
		}
		if (building->isUnsaved)
			batch->buildings.push_back({building->copy, !building->hasRow});
	}
	batch->removedBuildings.assign(removedBuildings.begin(), removedBuildings.end());
	removedBuildings.clear();
	if (batch->locksNewBuildings)
		for (const std::string &id : batch->removedBuildings)
			batch->returnedLocks.push_back(BuildingLock(id));
}

void MapSaver::CopyStorages()
{
	const StorageItems &lists = manager.Storages().storageItems;
	for (const StorageId &id : std::exchange(changedStorages, {}))
	{
		const auto list = lists.find(id);
		if (list == lists.end()) // it went with its building
			continue;
		auto &items = batch->storages.emplace_back(SaveBatch::Storage{id, {}}).items;
		for (const Shared<CharacterItem> &item : list->second)
			items.push_back(CopyRecord(item));
	}
}

// --- Results

void MapSaver::FinishSave()
{
	const auto finishedJob = std::move(job);
	const bool hasLanded = finishedJob->Result();
	if (finishedJob->IsError())
	{
		const auto kind = finishedJob->ErrorKind();
		if (kind == DatabaseError::Kind::LockLost || kind == DatabaseError::Kind::CommitUnknown)
			Abandon();
		if (kind == DatabaseError::Kind::LockLost)
			MMOServerInstance::Fail("[MapSaver] Another server has taken over what this one holds: it ends unsaved");
		else if (kind == DatabaseError::Kind::CommitUnknown)
			MMOServerInstance::Fail("[MapSaver] The last save may be lost: the database did not say whether it landed");
	}
	if (hasLanded)
	{
		++landedSaves;
		if (isPeriodic)
			lastSaveTime = saveStartTime;
		if (std::exchange(isSaveSlow, false))
			LogInfo("[MapSaver] Saving works again");
	}
	else
	{
		checksCharacters = finishedJob->IsError() && !DatabaseError::AbortsTransaction(finishedJob->ErrorKind());
		for (const SaveBatch::Storage &storage : batch->storages)
			changedStorages.insert(storage.id);
		retryTime = Now() + saveRetryDelay;
		SaveSoon();
	}
	FinishBuildings(hasLanded);
	FinishCharacters(hasLanded);
	const auto finished = std::move(batch);
	FinishOperations(*finished, hasLanded);
	finished->operations.clear(); // here, not on the worker that drops the job
}

void MapSaver::FinishCharacters(bool hasLanded)
{
	std::size_t count = 0;
	for (const auto &character : characters)
	{
		if (!std::exchange(character->isInBatch, false) || !hasLanded)
			continue;
		character->storedCash = static_cast<std::int32_t>(
			std::min<std::int64_t>(std::int64_t{character->storedCash} + character->earnedCash, INT32_MAX));
		character->earnedCash = 0;
		if (const auto found = batch->unwritable.find(character->snapshot.Data()->id); found != batch->unwritable.end())
		{
			LeaveOut(*character, found->second);
			continue;
		}
		if (std::exchange(character->isUnwritable, false))
		{
			LogInfo("[MapSaver] Character [{}] can be written again", character->snapshot.Data()->id);
			if (character->hasLeft) // the save did not return their account
				UnlockJob(manager.Database(), AccountLock(character->userId)).Start();
		}
		const auto applied = std::ranges::find_if(
			batch->operations, [&](const SaveBatch::Operation &entry)
			{ return entry.result == SaveResult::Applied && entry.operation->requester == character->player; });
		const bool hasOperation = applied != batch->operations.end();
		if (hasOperation || character->hasLeft || character->snapshot.UnsavedTables() != 0)
		{
			LogDevelopment("Character [{}] Saved", character->snapshot.Data()->id);
			++count;
		}
		character->snapshot.MarkSaved(hasOperation ? applied->characterIfApplied : nullptr);
		if (character->hasLeft)
		{
			manager.Storages().storageItems.erase(character->AccountStorage());
			manager.Entry().OnAccountReturned(character->userId, std::move(character->onSaved));
		}
	}
	if (!hasLanded)
		return;
	std::erase_if(characters, [](const auto &character) { return character->hasLeft && !character->isUnwritable; });
	if (isPeriodic)
		LogDevelopment("Saved {} character(s)", count);
}

// They can't play on, since they would lose it all, nor come back and double what they have traded away.
void MapSaver::LeaveOut(Character &character, const std::string &reason)
{
	if (std::exchange(character.isUnwritable, true))
		return;
	unwritableTryTime = Now() + unwritableTryDelay;
	const std::string what =
		fmt::format("[MapSaver] Character [{}] can't be written ({})", character.snapshot.Data()->id, reason);
	if (!isRunning)
		return MMOServerInstance::Fail(what + ": what changed since their last save is lost");
	LogError("{}: their player can't come back before that is mended", what);
	if (Player *player = character.player)
		manager.Disconnect(player->GetConnectionId());
	else // a client that waits to be sent to another map is disconnected after a while
		manager.Entry().OnAccountReturned(character.userId, [] {});
}

void MapSaver::FinishBuildings(bool hasLanded)
{
	if (!hasLanded)
		return removedBuildings.insert(batch->removedBuildings.begin(), batch->removedBuildings.end());
	for (const SaveBatch::Building &saved : batch->buildings)
	{
		LogDevelopment("Building [{}] Saved", saved.data.id);
		if (const auto building = buildings.find(saved.data.id); building != buildings.end())
		{
			building->second->hasRow = true;
			building->second->isUnsaved = false;
		}
	}
	if (isPeriodic)
		LogDevelopment("Saved {} building(s)", batch->buildings.size());
}

void MapSaver::FinishOperations(const SaveBatch &finished, bool hasLanded)
{
	for (const SaveBatch::Operation &entry : finished.operations)
	{
		const SaveResult result = hasLanded ? entry.result : SaveResult::Failed;
		if (Player *player = entry.operation->requester)
		{
			if (result == SaveResult::Applied)
				entry.operation->PayOut(*player);
			else
				entry.operation->Refund(*player);
		}
		Finish(*entry.operation, result);
	}
}

void MapSaver::Finish(SaveOperation &operation, SaveResult result)
{
	operation.result = result;
	operation.Finish(result);
}

double MapSaver::Now() const
{
	return manager.App().clock.UnscaledTime();
}

}
