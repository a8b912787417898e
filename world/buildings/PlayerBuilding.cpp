#include "world/buildings/PlayerBuilding.h"

#include "character/inventory/Inventory.h"
#include "core/game/GameInstance.h"
#include "core/items/IItem.h"
#include "core/util/GenericUtils.h"
#include "engine/core/math/Argon2.h"
#include "engine/core/object/Describe.h"
#include "engine/physics/collision/Colliders.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/BuildingRegistry.h"
#include "session/manager/PlayerRegistry.h"
#include "world/buildings/CampFireEntity.h"
#include "world/buildings/DoorEntity.h"
#include "world/buildings/LineOfSight.h"
#include "world/buildings/PlacementCheck.h"
#include "world/buildings/WorkbenchEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

constexpr std::size_t lockCodeHashMemory = 19 << 20; // bytes
constexpr double secondsPerCode = 60.0;
constexpr int maxCodes = 5; // at once

// The ground that a building takes, in square metres: a metre round it too, or scattered fences could keep a field.
float GroundOf(const BuildingEntity &building)
{
	const auto *box = building.Get<BoxCollider>();
	const Vector3 size = (box ? box->Size() : Zero) + 2.0f;
	return size.x * size.z;
}

// Whether one more would be too many on the map or, if it takes `ground`, too much there.
bool HasAllBuildings(const BaseGameNetworkManager &session, const BasePlayerCharacterEntity &player, float ground)
{
	const PlayerRegistry &players = session.PlayerCharacters();
	const BuildingRegistry &buildings = session.Buildings();
	const int maxBuildings = player.CurrentGameInstance()->maxBuildings;
	int count = 0;
	float total = ground;
	for (const BuildingEntity *building : buildings.GetBuildingEntities())
		if (players.AllowanceOf(building->CreatorId()) == players.AllowanceOf(player.Id()))
		{
			++count;
			if (building->IsOnGround(building->Position(), buildings.TryGetBuildingEntity(building->ParentId())))
				total += GroundOf(*building);
		}
	return (maxBuildings > 0 && count >= maxBuildings) ||
		   (ground > 0.0f && buildings.maxGround > 0 && total > static_cast<float>(buildings.maxGround));
}
}

void PlayerBuilding::Describe(ClassInfo<PlayerBuilding> &c)
{
	c.Base<Component>();
}

void PlayerBuilding::NetFuncBuild(std::int16_t itemIndex, Vector3 position, Quaternion rotation,
								  ObjectId parentObjectId)
{
	BasePlayerCharacterEntity &builder = Player();
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	const auto &items = builder.NonEquipItems();
	if (!session || !builder.CanDoActions() || itemIndex < 0 || itemIndex >= items.Count() ||
		IsEmptySlot(items[itemIndex]))
		return;
	if (!(std::abs(glm::length(rotation) - 1.0f) < 0.01f))
		return;
	const IBuildingItem *item = items[itemIndex]->GetBuildingItem();
	const Ref<IBuildingEntity> named = item ? item->BuildingEntity() : nullptr;
	const auto *prefab =
		named ? dynamic_cast<BuildingEntity *>(GameInstance::BuildingEntities().Find(named->DataId()).Get()) : nullptr;
	if (!prefab)
		return;
	if (!CanPlaceBuilding(*prefab, builder, position, rotation, parentObjectId))
		return builder.SendGameMessage(GameMessage::NoAvailableBuilding);
	const auto *parent = session->Find<BuildingEntity>(parentObjectId);
	if (HasAllBuildings(*session, builder, prefab->IsOnGround(position, parent) ? GroundOf(*prefab) : 0.0f))
		return builder.SendGameMessage(GameMessage::TooManyBuildings);
	if (!DecreaseItemsByIndex(builder, itemIndex, 1))
		return;

	BuildingSaveData record;
	record.id = GenericUtils::GetUniqueId();
	if (parent)
		record.parentId = parent->Id();
	record.dataId = prefab->DataId();
	record.currentHp = prefab->maxHp;
	record.position = position;
	record.rotation = rotation;
	record.creatorId = builder.Id();
	record.creatorName = builder.CharacterName();
	session->Buildings().CreateBuildingEntity(record, false);
	session->SaveCharacters({&builder});
}

void PlayerBuilding::NetFuncDestroyBuilding(ObjectId objectId)
{
	if (BuildingEntity *building = FindUsable(objectId); building && building->CanBePulledDownBy(Player()))
		building->Destroy();
}

void PlayerBuilding::NetFuncOpenDoor(ObjectId objectId, const std::string &password)
{
	if (auto *door = FindUsable<DoorEntity>(objectId))
		WhenUnlocked(*door, password, [door] { door->SetIsOpen(true); });
}

void PlayerBuilding::NetFuncCloseDoor(ObjectId objectId)
{
	if (auto *door = FindUsable<DoorEntity>(objectId))
		door->SetIsOpen(false);
}

void PlayerBuilding::NetFuncTurnOnCampFire(ObjectId objectId)
{
	if (auto *fire = FindUsable<CampFireEntity>(objectId))
		fire->TurnOn();
}

void PlayerBuilding::NetFuncTurnOffCampFire(ObjectId objectId)
{
	if (auto *fire = FindUsable<CampFireEntity>(objectId))
		fire->TurnOff();
}

void PlayerBuilding::NetFuncCraftItemByWorkbench(ObjectId objectId, std::int32_t dataId)
{
	if (const auto *workbench = FindUsable<WorkbenchEntity>(objectId))
		workbench->CraftItem(Player(), dataId);
}

void PlayerBuilding::NetFuncSetBuildingPassword(ObjectId objectId, const std::string &password)
{
	BuildingEntity *building = FindOwnLock(objectId);
	if (building && !IsHashing())
		hashing = StoreCode(building, password);
}

void PlayerBuilding::NetFuncLockBuilding(ObjectId objectId)
{
	if (BuildingEntity *building = FindOwnLock(objectId))
		building->SetIsLocked(true);
}

void PlayerBuilding::NetFuncUnlockBuilding(ObjectId objectId)
{
	if (BuildingEntity *building = FindOwnLock(objectId))
		building->SetIsLocked(false);
}

bool PlayerBuilding::IsInReach(const BuildingEntity &building) const
{
	return Talvaro::IsInReach(Player(), building, Player().CurrentGameInstance()->conversationDistance);
}

BuildingEntity *PlayerBuilding::FindUsable(ObjectId objectId) const
{
	const BasePlayerCharacterEntity &user = Player();
	BuildingEntity *building = user.CanDoActions() ? user.Manager()->Find<BuildingEntity>(objectId) : nullptr;
	return building && !building->IsDead() && IsInReach(*building) ? building : nullptr;
}

void PlayerBuilding::WhenUnlocked(BuildingEntity &building, const std::string &code, std::function<void()> use)
{
	if (!building.Lockable() || !building.IsLocked())
		return use();
	if (IsHashing())
		return;
	if (building.codeTries.Take(Player().AllowanceId(), secondsPerCode, maxCodes * secondsPerCode,
								App().clock.UnscaledTime()))
		hashing = VerifyCode(&building, code, std::move(use));
	else
		Player().SendGameMessage(GameMessage::TooManyLockCodes);
}

BuildingEntity *PlayerBuilding::FindOwnLock(ObjectId objectId) const
{
	BuildingEntity *building = FindUsable(objectId);
	return building && building->IsCreator(Player()) && building->Lockable() ? building : nullptr;
}

Routine PlayerBuilding::VerifyCode(Ref<BuildingEntity> building, std::string code, std::function<void()> use)
{
	const std::string stored = building->LockPassword();
	const bool matches = Argon2::IsHash(stored)
							 ? co_await OnWorker([code, stored] { return Argon2::Verify(code, stored); })
							 : !stored.empty() && stored == code; // older saves hold the code itself
	if (!matches)
		co_return Player().SendGameMessage(GameMessage::WrongLockCode);
	if (!building)
		co_return;
	building->codeTries.Refill(Player().AllowanceId());
	if (building->LockPassword() == stored && FindUsable(building->GetObjectId()) == building)
		use();
}

Routine PlayerBuilding::StoreCode(Ref<BuildingEntity> building, std::string code)
{
	// A player who leaves meanwhile ends the routine: then the lock stays as it was.
	std::string hash = co_await OnWorker([code] { return Argon2::Hash(code, lockCodeHashMemory); });
	if (!building)
		co_return;
	building->SetLockPassword(std::move(hash));
	building->SetIsLocked(true);
}
}
