#include "control/base/BasePlayerCharacterController.h"

#include "character/inventory/EquipWeapons.h"
#include "character/records/CharacterHotkey.h"
#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "control/base/NearbyEntityDetector.h"
#include "control/camera/FollowCameraControls.h"
#include "control/input/InputManager.h"
#include "core/actors/Harvestable.h"
#include "core/actors/VehicleSeat.h"
#include "core/game/GameInstance.h"
#include "core/items/ItemExtension.h"
#include "core/items/WeaponType.h"
#include "core/skills/SimpleAreaFishingSkill.h"
#include "core/util/PhysicUtils.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/input/Input.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/scene/Outline.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "entity/vehicles/VehicleEntity.h"
#include "model/base/CharacterModelManager.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/game/hud/BaseUISceneGameplay.h"
#include "world/buildings/BuildingArea.h"
#include "world/buildings/DoorEntity.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/buildings/StorageEntity.h"
#include "world/buildings/WorkbenchEntity.h"
#include "world/drops/ItemDropEntity.h"
#include "world/harvesting/Fishing_Main.h"
#include "world/harvesting/HarvestableEntity.h"
#include "world/npcs/NpcEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerItems.h"
#include "world/player/PlayerStorage.h"

namespace Talvaro
{

namespace
{

// Seconds.
constexpr double ActionReplyTimeout = 1.0; // the server refuses an action silently
constexpr double AutoReloadInterval = 0.5;
constexpr double UnlockingTimeout = 2.0;

// Nearer than this, in metres, the camera would be inside the player's model.
constexpr float HideModelDistance = 0.7f, ShowModelDistance = 0.9f;
constexpr std::uint8_t HideSetterCamera = 2;

// Metres.
constexpr float PickDistance = 100.0f;
constexpr float LootSearchRadius = 10.0f;

// An entity that is part of the scene is not destroyed when it despawns; it lies dormant.
BaseGameEntity *IfSpawned(BaseGameEntity *entity)
{
	return entity && entity->Self().IsActive() ? entity : nullptr;
}

bool IsInAction(const BaseCharacterEntity &character)
{
	return character.IsPlayingActionAnimation() || character.action.isAttackingOrUsingSkill;
}

}

void BasePlayerCharacterController::Describe(ClassInfo<BasePlayerCharacterController> &c)
{
	c.Base<Component>();
	c.Fields<&BasePlayerCharacterController::gameplayCameraPrefab,
			 &BasePlayerCharacterController::minimapCameraPrefab>();
}

BasePlayerCharacterController *BasePlayerCharacterController::Singleton()
{
	return Application::Current().Get<Ref<BasePlayerCharacterController>>();
}

BasePlayerCharacterEntity *BasePlayerCharacterController::GetOwningCharacter()
{
	const BasePlayerCharacterController *controller = Singleton();
	return controller ? controller->PlayerCharacterEntity() : nullptr;
}

BasePlayerCharacterEntity *BasePlayerCharacterController::PlayerCharacterEntity() const
{
	return playerCharacterEntity;
}

void BasePlayerCharacterController::SetPlayerCharacterEntity(BasePlayerCharacterEntity *value)
{
	if (!value || !value->IsOwnerClient())
		return;
	Desetup(playerCharacterEntity);
	playerCharacterEntity = value;
	Setup(*value);
}

IPlayerCharacterEntity *BasePlayerCharacterController::OwningCharacter() const
{
	return PlayerCharacterEntity();
}

void BasePlayerCharacterController::SetOwningCharacter(IPlayerCharacterEntity &character)
{
	SetPlayerCharacterEntity(dynamic_cast<BasePlayerCharacterEntity *>(&character));
}

FollowCameraControls *BasePlayerCharacterController::CacheGameplayCameraControls() const
{
	return gameplayCameraControls;
}

FollowCameraControls *BasePlayerCharacterController::CacheMinimapCameraControls() const
{
	return minimapCameraControls;
}

Camera *BasePlayerCharacterController::CacheGameplayCamera() const
{
	return gameplayCameraControls ? gameplayCameraControls->CacheCamera() : nullptr;
}

Camera *BasePlayerCharacterController::CacheMiniMapCamera() const
{
	return minimapCameraControls ? minimapCameraControls->CacheCamera() : nullptr;
}

BaseUISceneGameplay *BasePlayerCharacterController::CacheUISceneGameplay() const
{
	return uiSceneGameplay;
}

BaseGameEntity *BasePlayerCharacterController::SelectedEntity() const
{
	return IfSpawned(selectedEntity);
}

BaseGameEntity *BasePlayerCharacterController::TargetEntity() const
{
	return IfSpawned(targetEntity);
}

BuildingEntity *BasePlayerCharacterController::TargetBuildingEntity() const
{
	return dynamic_cast<BuildingEntity *>(TargetEntity());
}

// --- Hotkeys

void BasePlayerCharacterController::UseHotkey(HotkeyType type, const std::string &relateId,
											  std::optional<Vector3> aimPosition)
{
	ClearQueueUsingSkill();
	if (!playerCharacterEntity || relateId.empty())
		return;
	if (type == HotkeyType::Item)
		UseItem(relateId, aimPosition);
	else if (type == HotkeyType::Skill)
	{
		BaseSkill *skill = GameInstance::Skills().Find(BaseGameData::MakeDataId(relateId));
		if (const auto *level = skill ? Character().Caches().Skills.Find(skill) : nullptr)
		{
			WarnOfSeat(&VehicleSeat::canUseSkill);
			UseSkill({.aimPosition = aimPosition, .skill = skill, .level = *level});
		}
	}
}

void BasePlayerCharacterController::UseItem(const std::string &id, std::optional<Vector3> aimPosition)
{
	BasePlayerCharacterEntity &character = Character();
	ItemLocation location;
	const bool isEquipped = IsEquipped(character, id, location);
	const auto index = static_cast<std::int16_t>(location.itemIndex);
	const CharacterItem &item = *location.item;
	// The server refuses it during a blow, and an attack goes on until its target is down.
	if ((isEquipped || (index >= 0 && item.GetEquipmentItem())) && !character.CanDoActions())
		queuedEquipmentId = id;
	else if (isEquipped)
		character.Equipment().RequestUnEquipItem(location.inventoryType, index, location.equipWeaponSet);
	else if (index < 0)
		return;
	else if (item.GetEquipmentItem())
		character.Equipment().RequestEquipItem(index);
	else if (const ISkillItem *scroll = item.GetSkillItem())
	{
		if (!scroll->UsingSkill())
			return;
		WarnOfSeat(&VehicleSeat::canUseSkill);
		UseSkill({aimPosition, scroll->UsingSkill(), scroll->UsingSkillLevel(), id});
	}
	else if (const IBuildingItem *building = item.GetBuildingItem())
	{
		const auto *prefab = dynamic_cast<const BuildingEntity *>(building->BuildingEntity().Get());
		if (!prefab)
			return;
		if (constructingPrefab != prefab)
			DestroyConstructingBuilding();
		buildingItemId = id;
		UseBuildingItem(*prefab);
	}
	else if (item.GetUsableItem())
		character.Items().RequestUseItem(index);
}

int BasePlayerCharacterController::IndexOfItem(const std::string &id) const
{
	if (!playerCharacterEntity || id.empty())
		return -1;
	return IndexOf(Character().NonEquipItems(),
				   [&](const CharacterItem &item) { return item.id == id && !IsEmptySlot(&item); });
}

// --- The target building

void BasePlayerCharacterController::DeselectBuilding()
{
	isEditingBuilding = false;
	targetEntity = nullptr;
}

void BasePlayerCharacterController::DestroyBuilding()
{
	if (const BuildingEntity *building = TargetBuildingEntity(); building && playerCharacterEntity)
	{
		Character().Building().RequestDestroyBuilding(building->GetObjectId());
		DeselectBuilding();
	}
}

void BasePlayerCharacterController::SetBuildingPassword()
{
	if (BuildingEntity *building = TargetBuildingEntity())
	{
		AskForPassword(*building, true,
					   [](BasePlayerCharacterEntity &player, ObjectId id, const std::string &password)
					   { player.Building().RequestSetBuildingPassword(id, password); });
		DeselectBuilding();
	}
}

void BasePlayerCharacterController::LockBuilding()
{
	if (const BuildingEntity *building = TargetBuildingEntity(); building && playerCharacterEntity)
	{
		Character().Building().RequestLockBuilding(building->GetObjectId());
		DeselectBuilding();
	}
}

void BasePlayerCharacterController::UnlockBuilding()
{
	if (const BuildingEntity *building = TargetBuildingEntity(); building && playerCharacterEntity)
	{
		Character().Building().RequestUnlockBuilding(building->GetObjectId());
		DeselectBuilding();
	}
}

// --- What is near

bool BasePlayerCharacterController::HasLoot(const DamageableEntity &entity)
{
	return entity.useLootBag && !entity.LootBag().IsEmpty() && entity.IsDead();
}

BaseGameEntity *BasePlayerCharacterController::ActivationTarget() const
{
	// The portal comes first: friends who wait beside it would otherwise take every press.
	if (!playerCharacterEntity || Character().WarpingPortal())
		return nullptr;
	const NearbyEntityDetector &nearby = *activatableEntityDetector;
	if (BasePlayerCharacterEntity *player = nearby.players.Nearest())
		return player;
	if (NpcEntity *npc = nearby.npcs.Nearest())
		return npc;
	if (BuildingEntity *building = nearby.buildings.Nearest())
		return building;
	return Character().PassengingVehicleEntity() ? nullptr : nearby.vehicles.Nearest();
}

ItemDropEntity *BasePlayerCharacterController::PickUpTarget() const
{
	return itemDropEntityDetector->itemDrops.Nearest();
}

DamageableEntity *BasePlayerCharacterController::LootTarget() const
{
	return lootableEntityDetector->lootableEntities.Nearest(HasLoot);
}

void BasePlayerCharacterController::EnterVehicle(const BaseGameEntity &vehicle)
{
	if (!Character().PassengingVehicleEntity())
		Character().RequestEnterVehicle(vehicle.GetObjectId());
	else
		ShowNotice("UI_HUD_GET_OFF_FIRST");
}

void BasePlayerCharacterController::ActivateBuilding()
{
	if (BuildingEntity *building = TargetBuildingEntity())
	{
		ActivateBuilding(*building);
		DeselectBuilding();
	}
}

void BasePlayerCharacterController::ActivateBuilding(BuildingEntity &building)
{
	if (!playerCharacterEntity)
		return;
	const auto open = [&](PasswordRequest request)
	{
		if (building.Lockable() && building.IsLocked())
			AskForPassword(building, false, request);
		else
			request(Character(), building.GetObjectId(), {});
	};
	if (const auto *door = dynamic_cast<DoorEntity *>(&building); door && door->IsOpen())
		Character().Building().RequestCloseDoor(door->GetObjectId());
	else if (door)
		open([](BasePlayerCharacterEntity &player, ObjectId id, const std::string &password)
			 { player.Building().RequestOpenDoor(id, password); });
	else if (dynamic_cast<StorageEntity *>(&building))
		open([](BasePlayerCharacterEntity &player, ObjectId id, const std::string &password)
			 { player.Storage().RequestOpenStorage(id, password); });
	else if (auto *workbench = dynamic_cast<WorkbenchEntity *>(&building); workbench && uiSceneGameplay)
		uiSceneGameplay->ShowWorkbenchDialog(workbench);
}

void BasePlayerCharacterController::AskForPassword(BuildingEntity &building, bool isNewPassword,
												   PasswordRequest request)
{
	TextInput input;
	input.title =
		Localize(isNewPassword ? UITextKeys::UI_SET_BUILDING_PASSWORD : UITextKeys::UI_ENTER_BUILDING_PASSWORD);
	input.description = Localize(isNewPassword ? UITextKeys::UI_SET_BUILDING_PASSWORD_DESCRIPTION
											   : UITextKeys::UI_ENTER_BUILDING_PASSWORD_DESCRIPTION);
	input.contentType = ContentType::Pin;
	input.characterLimit = 6;
	input.onConfirm =
		[=, this, id = building.GetObjectId(), locked = Ref<BuildingEntity>(&building)](const std::string &password)
	{
		if (!playerCharacterEntity)
			return;
		request(Character(), id, password);
		if (!isNewPassword)
			WarnOfLock(locked);
	};
	UISceneGlobal::ShowPasswordDialog(*this, std::move(input));
}

// --- Dialogs

void BasePlayerCharacterController::ShowConstructBuildingDialog()
{
	if (uiSceneGameplay)
		uiSceneGameplay->ShowConstructBuildingDialog(constructingBuildingEntity);
}

void BasePlayerCharacterController::HideConstructBuildingDialog()
{
	if (uiSceneGameplay)
		uiSceneGameplay->HideConstructBuildingDialog();
}

void BasePlayerCharacterController::ShowCurrentBuildingDialog()
{
	if (uiSceneGameplay)
		uiSceneGameplay->ShowCurrentBuildingDialog(TargetBuildingEntity());
}

void BasePlayerCharacterController::HideCurrentBuildingDialog()
{
	if (uiSceneGameplay)
		uiSceneGameplay->HideCurrentBuildingDialog();
}

void BasePlayerCharacterController::HideNpcDialog()
{
	if (uiSceneGameplay)
		uiSceneGameplay->HideNpcDialog();
}

// --- Requests

void BasePlayerCharacterController::ReloadAmmo()
{
	if (!playerCharacterEntity)
		return;
	const EquipWeapons &weapons = *Character().GetEquipWeapons();
	if (!weapons.rightHand->IsAmmoFull())
		Character().AttackComponent().RequestReload(false);
	else if (!weapons.leftHand->IsAmmoFull())
		Character().AttackComponent().RequestReload(true);
}

void BasePlayerCharacterController::ReloadIfEmpty()
{
	BasePlayerCharacterEntity &character = Character();
	const double now = App().clock.UnscaledTime();
	if (now < nextAutoReloadTime)
		return;
	const EquipWeapons &weapons = *character.GetEquipWeapons();
	for (const bool isLeftHand : {false, true})
	{
		const CharacterItem &weapon = isLeftHand ? *weapons.leftHand : *weapons.rightHand;
		if (weapon.IsAmmoEmpty() && character.AttackComponent().CanAttack() &&
			ItemExtension::CanAttack(weapon.GetWeaponItem(), &character))
		{
			nextAutoReloadTime = now + AutoReloadInterval;
			character.AttackComponent().RequestReload(isLeftHand);
			return;
		}
	}
}

bool BasePlayerCharacterController::SendAttack(bool isLeftHand)
{
	if (IsAwaitingAction())
		return false;
	WarnOfSeat(&VehicleSeat::canAttack);
	if (BaseSkill *fishing = FishingSkill())
	{
		const auto *line = Character().GetInChildren<Fishing_Main>();
		if (!line || !line->IsLineOut())
			return SendSkill({.skill = fishing}, isLeftHand);
		ShowNotice("UI_HUD_LINE_IS_OUT");
		return false;
	}
	if (!Character().AttackComponent().RequestAttack(isLeftHand))
		return false;
	WarnOfTool(isLeftHand);
	AwaitAction();
	return true;
}

bool BasePlayerCharacterController::SendSkill(const UsingSkillData &use, bool isLeftHand)
{
	if (!use.skill || IsAwaitingAction())
		return false;
	bool isSent = false;
	if (use.itemId.empty())
	{
		CharacterSkillComponent &skills = Character().SkillComponent();
		std::optional<Vector3> aim = use.aimPosition;
		if (use.skill == FishingSkill() && skills.CanUseSkill() && !AimCast(aim))
			return false;
		isSent = aim ? skills.RequestUseSkill(use.skill->DataId(), isLeftHand, *aim)
					 : skills.RequestUseSkill(use.skill->DataId(), isLeftHand);
	}
	else if (const auto index = static_cast<std::int16_t>(IndexOfItem(use.itemId)); index >= 0)
	{
		PlayerItems &items = Character().Items();
		isSent = use.aimPosition ? items.RequestUseSkillItem(index, isLeftHand, *use.aimPosition)
								 : items.RequestUseSkillItem(index, isLeftHand);
	}
	if (isSent)
		AwaitAction();
	return isSent;
}

BaseSkill *BasePlayerCharacterController::FishingSkill() const
{
	const IWeaponItem *weapon = Character().GetEquipWeapons()->GetRightHandWeaponItem();
	for (const auto &[skill, level] : Character().Caches().Skills)
		if (weapon && dynamic_cast<SimpleAreaFishingSkill *>(skill) &&
			std::ranges::count(skill->availableWeapons, weapon->GetWeaponType()) > 0)
			return skill;
	return nullptr;
}

bool BasePlayerCharacterController::AimCast(std::optional<Vector3> &aim) const
{
	const auto *fishing = Character().GetInChildren<Fishing_Main>();
	if (!fishing)
		return true;
	aim = fishing->FindCast(aim);
	if (!aim)
	{
		ShowNotice("UI_HUD_NO_OPEN_WATER");
		return false;
	}
	const Vector3 offset = *aim - Character().MovementTransform().Position();
	Character().SetLookRotation(LookRotation({offset.x, 0.0f, offset.z}));
	return true;
}

void BasePlayerCharacterController::ShowNotice(TextKey text) const
{
	if (uiSceneGameplay)
		uiSceneGameplay->ShowNotice(Localize(text));
}

bool BasePlayerCharacterController::IsAwaitingAction() const
{
	return App().clock.UnscaledTime() < awaitActionUntil;
}

void BasePlayerCharacterController::AwaitAction()
{
	if (!Character().IsServer()) // a host has its answer already
		awaitActionUntil = App().clock.UnscaledTime() + ActionReplyTimeout;
}

void BasePlayerCharacterController::WarnOfSeat(bool VehicleSeat::*permission) const
{
	if (Character().PassengingVehicleEntity() && !(Character().PassengingVehicleSeat().*permission))
		ShowNotice("UI_HUD_GET_OFF_FIRST");
}

void BasePlayerCharacterController::WarnOfTool(bool isLeftHand) const
{
	const auto *target = dynamic_cast<HarvestableEntity *>(SelectedEntity());
	const Shared<CharacterItem> weapon = Character().AttackComponent().GetAttackingData(isLeftHand).weapon;
	if (!uiSceneGameplay || !target || !target->harvestable ||
		target->harvestable->CacheHarvestEffectivenesses().Contains(weapon->GetWeaponItem()->GetWeaponType()))
		return;
	std::string tools;
	for (const auto &[type, effectiveness] : target->harvestable->CacheHarvestEffectivenesses())
		tools += (tools.empty() ? "" : ", ") + type->Title();
	uiSceneGameplay->ShowNotice(Localize("UI_HUD_WRONG_TOOL", tools));
}

Routine BasePlayerCharacterController::WarnOfLock(Ref<BuildingEntity> building)
{
	const double end = App().clock.UnscaledTime() + UnlockingTimeout;
	while (App().clock.UnscaledTime() < end)
	{
		co_await NextFrame{};
		const auto *door = dynamic_cast<DoorEntity *>(building.Get());
		if (!building || !uiSceneGameplay || (door ? door->IsOpen() : uiSceneGameplay->IsStorageDialogVisible()))
			co_return;
	}
	uiSceneGameplay->ShowNotice(Localize("UI_BUILDING_STAYS_LOCKED"));
}

// --- Life cycle

BasePlayerCharacterEntity &BasePlayerCharacterController::Character() const
{
	return *playerCharacterEntity;
}

GameInstance &BasePlayerCharacterController::Game()
{
	return *GameInstance::Singleton();
}

bool BasePlayerCharacterController::Is2D()
{
	return Game().GetDimensionType() == DimensionType::Dimension2D;
}

void BasePlayerCharacterController::OnCreate()
{
	App().Get<Ref<BasePlayerCharacterController>>() = this;
	SetCurrent(this);
	awakeHook(*this);
	if (gameplayCameraPrefab)
		gameplayCameraControls = &Instantiate(*gameplayCameraPrefab);
	if (minimapCameraPrefab)
		minimapCameraControls = &Instantiate(*minimapCameraPrefab);
	const GameInstance &game = Game();
	const bool isTouch = InputManager::IsMobile() && game.uiSceneGameplayMobilePrefab;
	if (const SceneObject *prefab = isTouch ? game.uiSceneGameplayMobilePrefab : game.UISceneGameplayPrefab())
		uiSceneGameplay = Instantiate(*prefab).Get<BaseUISceneGameplay>();

	NearbyEntityDetector &activatable = MakeDetector("_ActivatingEntityDetector", game.conversationDistance);
	activatable.findPlayer = activatable.findOnlyAlivePlayers = true;
	activatable.findNpc = activatable.findVehicle = true;
	activatable.findBuilding = activatable.findOnlyAliveBuildings = activatable.findOnlyActivatableBuildings = true;
	activatableEntityDetector = &activatable;
	itemDropEntityDetector = &MakeDetector("_ItemDropEntityDetector", game.pickUpItemDistance);
	itemDropEntityDetector->findItemDrop = true;
	lootableEntityDetector = &MakeDetector("_LootableEntityDetector", LootSearchRadius);
	lootableEntityDetector->findLootableEntity = true;
}

NearbyEntityDetector &BasePlayerCharacterController::MakeDetector(const char *name, float radius)
{
	auto &detector = SceneObject::Make(App(), name).Add<NearbyEntityDetector>();
	detector.detectingRadius = radius;
	detectors.emplace_back(&detector);
	return detector;
}

void BasePlayerCharacterController::Setup(BasePlayerCharacterEntity &character)
{
	// An action too short to be seen in any frame still reaches its trigger.
	character.AttackComponent().onAttackRoutine.Add(this, &BasePlayerCharacterController::OnActionStarted);
	character.SkillComponent().onUseSkillRoutine.Add(this, &BasePlayerCharacterController::OnActionStarted);
	for (FollowCameraControls *rig : {gameplayCameraControls.Get(), minimapCameraControls.Get()})
		if (rig)
			rig->target = &character.CameraTargetTransform();
	if (uiSceneGameplay)
		uiSceneGameplay->OnControllerSetup(character);
	onSetup(this);
}

void BasePlayerCharacterController::Desetup(BasePlayerCharacterEntity *character)
{
	for (FollowCameraControls *rig : {gameplayCameraControls.Get(), minimapCameraControls.Get()})
		if (rig)
			rig->target = nullptr;
	if (character)
	{
		character->AttackComponent().onAttackRoutine.RemoveAll(this);
		character->SkillComponent().onUseSkillRoutine.RemoveAll(this);
		if (std::exchange(isModelHidden, false))
			character->ModelManager().SetIsHide(HideSetterCamera, false);
		if (uiSceneGameplay)
			uiSceneGameplay->OnControllerDesetup(*character);
	}
	onDesetup(this);
}

void BasePlayerCharacterController::OnUpdate()
{
	if (playerCharacterEntity && playerCharacterEntity->IsOwnerClient())
		UpdateController();
}

void BasePlayerCharacterController::UpdateController()
{
	const BasePlayerCharacterEntity &character = Character();
	for (FollowCameraControls *rig : {gameplayCameraControls.Get(), minimapCameraControls.Get()})
		if (rig)
			rig->target = &character.CameraTargetTransform();
	pointer.Update(App().Get<Input>(), [this](Vector2 point) { return IsOverUi(point); });
	selectedEntity = SelectedEntity();
	if (IsInAction(character))
		OnActionStarted();
	if (!queuedEquipmentId.empty() && character.CanDoActions())
		UseItem(std::exchange(queuedEquipmentId, {}), {});
	if (character.IsDead())
	{
		queuedEquipmentId.clear();
		ClearQueueUsingSkill();
		UICharacterHotkeys::FinishHotkeyAimControls(true);
	}
	if (constructingBuildingEntity &&
		(character.IsDead() || (!buildingItemId.empty() && IndexOfItem(buildingItemId) < 0)))
		CancelBuild();
}

bool BasePlayerCharacterController::IsOverUi(Vector2 screenPoint) const
{
	return uiSceneGameplay && uiSceneGameplay->IsPointerOverUIObject(screenPoint);
}

std::span<const QueryHit> BasePlayerCharacterController::Pick(Vector2 screenPoint, LayerMask layers)
{
	const Camera *camera = CacheGameplayCamera();
	if (!camera)
		return {};
	const Vector3 point = camera->ScreenToWorld({screenPoint, 0.0f});
	const int count = Is2D() ? PhysicUtils::SortedLinecastNonAlloc2D(point, point, raycasts, layers)
							 : PhysicUtils::SortedRaycastNonAlloc3D(camera->ScreenPointToRay(screenPoint), raycasts,
																	PickDistance, layers);
	return std::span(raycasts).first(static_cast<std::size_t>(count));
}

void BasePlayerCharacterController::OnLateUpdate()
{
	BasePlayerCharacterEntity *character = playerCharacterEntity;
	BaseGameEntity *shown = character && !character->IsDead() ? SelectedEntity() : nullptr;
	SetOutlined(shown);
	if (uiSceneGameplay)
		uiSceneGameplay->SetTargetEntity(shown);

	const FollowCameraControls *rig = gameplayCameraControls;
	if (!character || !rig)
		return;
	const bool isTooNear = rig->enableWallHitSpring && rig->CurrentDistance() > 0.0f &&
						   rig->CurrentDistance() < (isModelHidden ? ShowModelDistance : HideModelDistance);
	if (std::exchange(isModelHidden, isTooNear) != isTooNear)
		character->ModelManager().SetIsHide(HideSetterCamera, isTooNear);
}

void BasePlayerCharacterController::SetOutlined(BaseGameEntity *entity)
{
	Outline *wanted = entity ? entity->Get<Outline>() : nullptr;
	if (entity && !wanted) // a template only needs one to choose another look
	{
		wanted = &entity->Self().Add<Outline>();
		wanted->width = 0.045f;
	}
	if (outline && outline != wanted)
		outline->SetEnabled(false);
	if ((outline = wanted))
		wanted->SetEnabled(true);
}

void BasePlayerCharacterController::OnDestroy()
{
	UICharacterHotkeys::FinishHotkeyAimControls(true);
	DestroyConstructingBuilding();
	SetOutlined(nullptr);
	Desetup(playerCharacterEntity);
	destroyHook(*this);
	for (const Component *part :
		 std::initializer_list<const Component *>{gameplayCameraControls, minimapCameraControls, uiSceneGameplay})
		if (part)
			part->Self().Destroy();
	for (const NearbyEntityDetector *detector : detectors)
		if (detector)
			detector->Self().Destroy();
	auto &input = App().Get<Input>();
	input.isCursorLocked = false;
	input.isCursorVisible = true;
}

}
