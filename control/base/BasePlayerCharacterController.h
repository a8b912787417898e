#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "control/input/WorldPointer.h"
#include "core/contracts/IPlayerController.h"
#include "core/language/TextKeys.h"
#include "core/util/DevExtUtils.h"
#include "engine/core/async/Routine.h"
#include "engine/core/object/Event.h"
#include "engine/core/scene/Component.h"
#include "engine/net/wire/WireTypes.h"
#include "engine/physics/collision/Query.h"

namespace Talvaro
{

class BaseGameEntity;
class BasePlayerCharacterEntity;
class BaseUISceneGameplay;
class BuildingEntity;
class Camera;
class DamageableEntity;
class FollowCameraControls;
class GameInstance;
class ItemDropEntity;
class NearbyEntityDetector;
class Outline;
enum class HotkeyType : std::uint8_t;
struct Ray;
struct VehicleSeat;

// Turns the local player's input into requests of their character. The character creates it when it becomes owned by
// this client; it creates the camera rigs and the HUD, and destroys them with itself. It changes no game state.
class BasePlayerCharacterController : public Component, public IPlayerController
{
public:
	static void Describe(ClassInfo<BasePlayerCharacterController> &c);

	static inline DevExtHook<BasePlayerCharacterController> awakeHook{"BasePlayerCharacterController", "Awake"};
	static inline DevExtHook<BasePlayerCharacterController> destroyHook{"BasePlayerCharacterController", "OnDestroy"};

	// The current peer's controller and the local player's character. Both are null outside a game and on a server.
	static BasePlayerCharacterController *Singleton();
	static BasePlayerCharacterEntity *GetOwningCharacter();

	// A skill use that waits for its target or its turn.
	struct UsingSkillData
	{
		std::optional<Vector3> aimPosition;
		BaseSkill *skill = nullptr; // null: nothing is queued
		std::int16_t level = 0;
		std::string itemId; // of the skill item, whose inventory index may change meanwhile; empty for a learned skill
	};

	// Templates; both optional.
	Ref<FollowCameraControls> gameplayCameraPrefab, minimapCameraPrefab;

	Event<BasePlayerCharacterController *> onSetup, onDesetup;

	BasePlayerCharacterEntity *PlayerCharacterEntity() const;
	void SetPlayerCharacterEntity(BasePlayerCharacterEntity *value); // ignored unless this client owns it
	IPlayerCharacterEntity *OwningCharacter() const final;
	void SetOwningCharacter(IPlayerCharacterEntity &character) final;

	// Each is null without its template.
	FollowCameraControls *CacheGameplayCameraControls() const;
	FollowCameraControls *CacheMinimapCameraControls() const;
	Camera *CacheGameplayCamera() const;
	Camera *CacheMiniMapCamera() const;
	BaseUISceneGameplay *CacheUISceneGameplay() const;

	// The selected entity is outlined and shown in the HUD; the target is the one being acted on.
	BaseGameEntity *SelectedEntity() const;
	BaseGameEntity *TargetEntity() const;
	BuildingEntity *TargetBuildingEntity() const; // null unless the target is a building

	// What the keys "Activate", "PickUpItem" and "Loot" act on: the nearest, or null. The HUD's prompts name it.
	virtual BaseGameEntity *ActivationTarget() const; // none in a portal, which the key enters then
	virtual ItemDropEntity *PickUpTarget() const;
	virtual DamageableEntity *LootTarget() const;
	// Whether it is dead and has something in its loot bag.
	static bool HasLoot(const DamageableEntity &entity);

	void EnterVehicle(const BaseGameEntity &vehicle); // or tells a rider to get off first

	// --- Hotkeys. `relateId` is the id of a skill or of an item in the character's possession.
	virtual void UseHotkey(HotkeyType type, const std::string &relateId, std::optional<Vector3> aimPosition);
	const UsingSkillData &QueueUsingSkill() const { return queueUsingSkill; }
	void SetQueueUsingSkill(UsingSkillData value) { queueUsingSkill = std::move(value); }
	void ClearQueueUsingSkill() { queueUsingSkill = {}; }

	// --- Placing a building. The ghost is a local copy of its template; null while nothing is being placed.
	BuildingEntity *ConstructingBuildingEntity() const;
	virtual BuildingEntity &InstantiateConstructingBuilding(const BuildingEntity &prefab); // replaces the ghost
	virtual void DestroyConstructingBuilding();
	// Requests the building if the ghost can stand where it is. The placement ends either way.
	virtual void ConfirmBuild();
	virtual void CancelBuild();
	void RotateBuild(); // by 90 degrees
	// Where a ghost stands that is moved to the position.
	virtual Vector3 GetBuildingPlacePosition(Vector3 position) const { return position; }
	void FinishBuildAimControls(bool isCancel) override;

	// --- The target building. These do nothing without one, and deselect it afterwards.
	bool IsEditingBuilding() const { return isEditingBuilding; }
	virtual void DeselectBuilding();
	virtual void DestroyBuilding();
	virtual void SetBuildingPassword(); // asks for the code
	virtual void LockBuilding();
	virtual void UnlockBuilding();
	void ActivateBuilding();
	// Opens or closes a door, opens a storage or a workbench. Asks for the code of what is locked.
	void ActivateBuilding(BuildingEntity &building);

	// --- Dialogs of the HUD.
	void ShowConstructBuildingDialog();
	void HideConstructBuildingDialog();
	void ShowCurrentBuildingDialog();
	void HideCurrentBuildingDialog();
	void HideNpcDialog();

	// Requests a reload of the first hand whose magazine is not full.
	void ReloadAmmo();

protected:
	void OnCreate() override;
	void OnUpdate() final;
	void OnLateUpdate() override;
	void OnDestroy() override;

	virtual void Setup(BasePlayerCharacterEntity &character);
	virtual void Desetup(BasePlayerCharacterEntity *character); // null at the first assignment
	// Every frame while it has a character that this client owns.
	virtual void UpdateController();

	// Called by UseHotkey, with the queue cleared.
	virtual void UseSkill(UsingSkillData use) = 0;
	virtual void UseBuildingItem(const BuildingEntity &prefab) = 0;

	// For code that runs under UpdateController or UseHotkey.
	BasePlayerCharacterEntity &Character() const;
	static GameInstance &Game();
	static bool Is2D();

	// Both return whether a request went out. Until the server starts the action, which takes a round trip, they send
	// no other.
	bool SendAttack(bool isLeftHand);
	bool SendSkill(const UsingSkillData &use, bool isLeftHand);
	// The skill of the fishing rod in hand, or null. A rod is no weapon: SendAttack casts it.
	BaseSkill *FishingSkill() const;
	bool IsAwaitingAction() const;
	// Reloads an empty magazine if there is ammunition, at most twice a second.
	void ReloadIfEmpty();
	// Creates the ghost unless there is one of this template. Returns whether it did.
	bool EnsureConstructingBuilding(const BuildingEntity &prefab);
	// The first hit on an area that the ghost fits, or null. Where the frames of several places overlap in the view, it
	// is the one whose middle is nearest to the aim.
	const QueryHit *FindBuildingArea(std::span<const QueryHit> hits, const Ray *aim) const;
	// These move the ghost and set its area. Where it fits none it shows red, but still follows, so that the player
	// sees what they hold.
	void MoveGhostTo(Vector2 screenPoint);
	void MoveGhostTo(const QueryHit &hit); // or as near to it as the character reaches
	void PutGhostOnGround(Vector3 position, float searchHeight = 2.5f);
	// While the ghost awaits its confirmation: a click or a drag moves it. By touch a finger has to land on it, for
	// elsewhere a drag turns the camera and only a tap calls the ghost.
	void UpdateGhostDrag();
	void UpdateBuilding(float rotateAngle);
	// The yaw that "RotateLeft" or "RotateRight" adds in this frame.
	static float ReadBuildRotation(float step);

	bool IsOverUi(Vector2 screenPoint) const;
	// What lies under a screen point, nearest first.
	std::span<const QueryHit> Pick(Vector2 screenPoint, LayerMask layers);

	NearbyEntityDetector &MakeDetector(const char *name, float radius); // destroyed with the controller

	WorldPointer pointer;
	bool isDraggingGhost = false;
	Ref<BaseGameEntity> selectedEntity, targetEntity;
	bool isEditingBuilding = false; // reaching the target building opens its menu instead of activating it
	UsingSkillData queueUsingSkill;
	std::array<QueryHit, 512> raycasts;

private:
	void UseItem(const std::string &id, std::optional<Vector3> aimPosition);
	int IndexOfItem(const std::string &id) const; // in the inventory, or -1
	void AwaitAction();
	bool AimCast(std::optional<Vector3> &aim) const; // turns to the water, or tells that there is none
	void ShowNotice(TextKey text) const;
	void OnActionStarted() { awaitActionUntil = 0.0; }
	// The server doesn't explain these refusals.
	void WarnOfSeat(bool VehicleSeat::*permission) const;
	void WarnOfTool(bool isLeftHand) const;
	Routine WarnOfLock(Ref<BuildingEntity> building);
	void SetOutlined(BaseGameEntity *entity);
	// Opens the password dialog, and on confirmation sends `request` for the building.
	using PasswordRequest = void (*)(BasePlayerCharacterEntity &, ObjectId objectId, const std::string &password);
	void AskForPassword(BuildingEntity &building, bool isNewPassword, PasswordRequest request);

	Ref<BasePlayerCharacterEntity> playerCharacterEntity;
	Ref<FollowCameraControls> gameplayCameraControls, minimapCameraControls;
	Ref<BaseUISceneGameplay> uiSceneGameplay;
	std::vector<Ref<NearbyEntityDetector>> detectors;
	Ref<NearbyEntityDetector> activatableEntityDetector, itemDropEntityDetector, lootableEntityDetector;
	Ref<Outline> outline; // the one that is switched on
	bool isModelHidden = false;

	Ref<BuildingEntity> constructingBuildingEntity;
	Ref<const BuildingEntity> constructingPrefab;
	bool wasConfirmingBuild = false; // in the last frame
	std::string buildingItemId;      // of the item being placed; empty while it is only aimed
	std::string queuedEquipmentId;   // of the item to put on or take off once the current action has ended

	// Unscaled times.
	double awaitActionUntil = 0.0, nextAutoReloadTime = 0.0;
};

}
