// ShooterPlayerCharacterController: the aim, and the actions at it.
#include "control/shooter/ShooterPlayerCharacterController.h"

#include <span>

#include "character/stats/CharacterDataCache.h"
#include "control/aiming/AreaSkillControls.h"
#include "control/input/InputManager.h"
#include "core/game/GameInstance.h"
#include "core/items/IItem.h"
#include "core/skills/BaseAreaSkill.h"
#include "core/util/GameplayUtils.h"
#include "core/util/PhysicUtils.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "entity/vehicles/VehicleEntity.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"
#include "ui/game/hud/BaseUISceneGameplay.h"
#include "world/buildings/BuildingArea.h"
#include "world/buildings/BuildingEntity.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/drops/ItemDropEntity.h"
#include "world/npcs/NpcEntity.h"
#include "world/npcs/PlayerNpc.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

constexpr float ActAtOnceAngle = 15.0f;  // degrees between facing and aim
constexpr float BuildRayLength = 100.0f; // metres

// A click may begin and end within one frame.
bool IsDown(const char *button)
{
	return InputManager::GetButton(button) || InputManager::GetButtonDown(button);
}

bool IsPrimaryAttackDown()
{
	return IsDown("Fire1") || IsDown("Attack");
}

bool IsSingleFire(const IWeaponItem *weapon)
{
	return weapon && weapon->GetFireType() == FireType::SingleFire;
}

}

bool ShooterPlayerCharacterController::IsInFront(Vector3 position) const
{
	return Angle(cameraForward, Character().MovementTransform().Position() - position) > 135.0f;
}

void ShooterPlayerCharacterController::Attack(bool isLeftHand)
{
	if (PlayerCharacterEntity())
		SendAttack(isLeftHand);
}

bool ShooterPlayerCharacterController::FindTarget(const SceneObject &target, float distance, LayerMask layerMask)
{
	const int count = PlayerCharacterEntity() ? OverlapObjects(Character().Position(), distance, layerMask) : 0;
	return std::any_of(raycasts.begin(), raycasts.begin() + count,
					   [&](const QueryHit &hit) { return hit.Object() == &target; });
}

int ShooterPlayerCharacterController::OverlapObjects(Vector3 position, float distance, LayerMask layerMask)
{
	return PhysicUtils::SortedOverlapSphereNonAlloc(position, distance, raycasts, layerMask);
}

bool ShooterPlayerCharacterController::GetPrimaryAttackButtonDown()
{
	return InputManager::GetButtonDown("Fire1") || InputManager::GetButtonDown("Attack");
}

std::optional<Vector3> ShooterPlayerCharacterController::UpdateAreaSkillAimControls(Vector2 aimAxes, BaseSkill &skill,
																					short skillLevel,
																					SceneObject *targetObject)
{
	const auto *areaSkill = dynamic_cast<BaseAreaSkill *>(&skill);
	if (!areaSkill)
		return {};
	return AreaSkillControls::UpdateAimControls_Shooter(aimAxes, *areaSkill, skillLevel, targetObject);
}

// --- Placing a building

std::optional<Vector3> ShooterPlayerCharacterController::UpdateBuildAimControls(Vector2 aimAxes,
																				const Ref<IBuildingEntity> &building)
{
	const auto *prefab = dynamic_cast<const BuildingEntity *>(building.Get());
	if (!prefab || !PlayerCharacterEntity())
		return {};
	if (EnsureConstructingBuilding(*prefab))
		buildYRotate = 0.0f;
	buildYRotate += ReadBuildRotation(buildRotateAngle);

	BuildingEntity &ghost = *ConstructingBuildingEntity();
	const Vector3 position = Character().MovementTransform().Position();
	aimPosition = centerRay.origin + centerRay.direction * (centerOriginToCharacterDistance + ghost.buildDistance);
	const int count =
		PhysicUtils::SortedRaycastNonAlloc3D(centerRay, raycasts, BuildRayLength, Game().GetBuildLayerMask());
	auto end = std::remove_if(raycasts.begin(), raycasts.begin() + count,
							  [&](const QueryHit &hit)
							  { return !IsInFront(hit.point) || hit.Object()->IsDescendantOf(ghost.Self()); });
	// A wall would hide the ghost behind it. Only the frames of a house reach through, since they stand out.
	const auto wall = std::find_if(raycasts.begin(), end,
								   [](const QueryHit &hit) { return !hit.IsTrigger() && hit.normal.y < 0.5f; });
	if (wall != end)
		end = std::remove_if(wall + 1, end,
							 [](const QueryHit &hit)
							 {
								 const auto *area = hit.Object()->Get<BuildingArea>();
								 return !area || !area->snapBuildingObject;
							 });
	const std::span<const QueryHit> hits(raycasts.begin(), end);
	const auto endOfReach = std::ranges::find_if(hits, [&](const QueryHit &hit)
												 { return Distance(position, hit.point) > ghost.buildDistance; });
	const float yaw = ToEuler(LookRotation(cameraForward)).y + buildYRotate;
	ghost.SetRotation(FromEuler({0.0f, yaw, 0.0f}));
	if (const QueryHit *area = FindBuildingArea({hits.begin(), endOfReach}, &centerRay))
	{
		aimPosition = area->point;
		MoveGhostTo(*area);
		return ghost.Position();
	}
	const QueryHit *farArea = FindBuildingArea(hits, &centerRay);
	if (!hits.empty())
		aimPosition = (farArea ? *farArea : hits.back()).point;
	PutGhostOnGround(GameplayUtils::ClampPosition(position, aimPosition, ghost.buildDistance));
	ghost.isTooFar = farArea && !ghost.GetBuildingArea();
	return ghost.Position();
}

void ShooterPlayerCharacterController::UseBuildingItem(const BuildingEntity &prefab)
{
	mustReleaseFireKey = true;
	if (showConfirmConstructionUI && ConstructingBuildingEntity())
		ShowConstructBuildingDialog();
	else
		ConfirmBuild();
}

// --- The aim

void ShooterPlayerCharacterController::UpdateTarget_BattleMode()
{
	BasePlayerCharacterEntity &character = Character();
	float reach = 0.0f;
	pressAttackRight = pressAttackLeft = pressWeaponAbility = false;
	// The click that ends an aim is no shot, whichever of the hotkey bar and the controller sees it first.
	const bool isUsingHotkey = !InputManager::IsMobile() && UICharacterHotkeys::UsingHotkey();
	if (std::exchange(wasUsingHotkey, isUsingHotkey) || isUsingHotkey)
	{
		mustReleaseFireKey = true;
		isLeftHandAttacking = false;
	}
	if (!isUsingHotkey)
	{
		pressAttackRight = IsPrimaryAttackDown();
		pressAttackLeft = !weaponAbility && leftHandWeapon && IsDown("Fire2");
		pressWeaponAbility = weaponAbility && InputManager::GetButtonDown("Fire2");
		if ((pressAttackRight || pressAttackLeft) && turningState == TurningState::None)
			isLeftHandAttacking = !pressAttackRight;
		const BaseSkill *skill = queueUsingSkill.skill;
		reach = skill && skill->IsAttack()
					? skill->GetCastDistance(character, queueUsingSkill.level, isLeftHandAttacking)
					: character.GetAttackDistance(isLeftHandAttacking);
	}
	aimPosition = centerRay.origin + centerRay.direction * (reach + centerOriginToCharacterDistance);
	FindAimTarget();
	aimDirection = DirectionTo(aimPosition);
	character.SetTargetEntity(selectedEntity);
}

Vector3 ShooterPlayerCharacterController::DirectionTo(Vector3 position) const
{
	const Vector3 offset = position - Character().MovementTransform().Position();
	const Vector3 direction = Normalized({offset.x, 0.0f, offset.z});
	return direction == Zero ? cameraForward : direction;
}

void ShooterPlayerCharacterController::FindAimTarget()
{
	BasePlayerCharacterEntity &character = Character();
	const SceneObject &movementTransform = character.MovementTransform();
	const int count = PhysicUtils::SortedRaycastNonAlloc3D(centerRay, raycasts, findTargetRaycastDistance, AllLayers);
	for (const QueryHit &hit : std::span(raycasts).first(static_cast<std::size_t>(count)))
	{
		auto *damageable = hit.Object()->Get<IDamageableEntity>();
		BaseGameEntity *entity = damageable ? damageable->Entity() : hit.Object()->Get<BaseGameEntity>();
		if (!entity || entity == &character || &entity->Self() == &movementTransform)
			continue;
		// What stands between the camera and the character, rather than beside it.
		if (dot(hit.point - movementTransform.Position(), cameraForward) < -0.5f)
			continue;
		const bool canBeAimedAt = !turnForwardWhileDoingAction || IsInFront(hit.point);
		if (damageable)
		{
			if (const auto *other = entity->Get<BaseCharacterEntity>();
				!canBeAimedAt || (other && other->Caches().IsHide))
				continue;
		}
		else
		{
			const float reach =
				std::max(Game().conversationDistance, entity->Get<ItemDropEntity>() ? Game().pickUpItemDistance : 0.0f);
			if (Distance(movementTransform.Position(), hit.point) > reach)
				continue;
		}
		if (canBeAimedAt)
			aimPosition = hit.point;
		selectedEntity = entity;
		return;
	}
}

// --- Actions

BaseGameEntity *ShooterPlayerCharacterController::ActivationTarget() const
{
	const auto canActivate = [this](BaseGameEntity *entity)
	{
		if (const auto *building = dynamic_cast<BuildingEntity *>(entity))
			return building->Activatable() && Character().Building().IsInReach(*building);
		return dynamic_cast<BasePlayerCharacterEntity *>(entity) || dynamic_cast<NpcEntity *>(entity) ||
			   dynamic_cast<VehicleEntity *>(entity);
	};
	for (BaseGameEntity *entity : {SelectedEntity(), BasePlayerCharacterController::ActivationTarget()})
		if (canActivate(entity))
			return entity;
	return nullptr;
}

ItemDropEntity *ShooterPlayerCharacterController::PickUpTarget() const
{
	auto *selected = dynamic_cast<ItemDropEntity *>(SelectedEntity());
	return selected ? selected : BasePlayerCharacterController::PickUpTarget();
}

DamageableEntity *ShooterPlayerCharacterController::LootTarget() const
{
	auto *selected = dynamic_cast<DamageableEntity *>(SelectedEntity());
	return selected && HasLoot(*selected) ? selected : BasePlayerCharacterController::LootTarget();
}

void ShooterPlayerCharacterController::UpdateInputs_BattleMode()
{
	if (mustReleaseFireKey)
	{
		mustReleaseFireKey = isLeftHandAttacking ? IsDown("Fire2") : IsPrimaryAttackDown();
		pressAttackRight = pressAttackLeft = false;
	}
	const bool isAttacking = pressAttackRight || pressAttackLeft;
	const bool isActivating = activateInput.IsPress() || activateInput.IsRelease() || activateInput.IsHold();
	if (queueUsingSkill.skill || isAttacking || isActivating || Character().IsPlayingActionAnimation())
		UpdateActionInputs();
	else
		UpdateIdleInputs();

	if ((pressAttackRight && IsSingleFire(rightHandWeapon)) || (pressAttackLeft && IsSingleFire(leftHandWeapon)))
		mustReleaseFireKey = true;
	if (!isAttacking && !reloadInput.IsPress())
		ReloadIfEmpty();
}

void ShooterPlayerCharacterController::UpdateIdleInputs()
{
	BasePlayerCharacterEntity &character = Character();
	if (pressWeaponAbility)
		IsWeaponAbilityOn() ? DeactivateWeaponAbility() : ActivateWeaponAbility();
	else if (const bool isLootKey = InputManager::GetButtonDown("Loot"); isLootKey || pickupItemInput.IsPress())
	{
		// Each key does the other's work when it has none of its own.
		const ItemDropEntity *drop = PickUpTarget();
		DamageableEntity *corpse = LootTarget();
		if (corpse && (isLootKey || !drop) && CacheUISceneGameplay())
			CacheUISceneGameplay()->OnShowLootBag(corpse);
		else if (drop)
			character.Equipment().RequestPickupItem(drop->GetObjectId());
	}
	else if (reloadInput.IsPress())
		ReloadAmmo();
	else if (exitVehicleInput.IsPress())
		character.RequestExitVehicle();
	else if (switchEquipWeaponSetInput.IsPress())
		character.Equipment().RequestSwitchEquipWeaponSet(character.EquipWeaponSet() + 1);
	else
		FaceMovement();
}

void ShooterPlayerCharacterController::UpdateActionInputs()
{
	const BasePlayerCharacterEntity &character = Character();
	const bool isAttacking = pressAttackRight || pressAttackLeft;
	const BaseSkill *skill = queueUsingSkill.skill;
	const TurningState action = skill && skill->IsAttack()  ? TurningState::UseSkill
								: isAttacking               ? TurningState::Attack
								: activateInput.IsRelease() ? TurningState::Activate
															: TurningState::None;
	Vector3 direction = aimDirection;
	if (action == TurningState::Activate || (action == TurningState::None && activateInput.IsPress()))
	{
		activateTarget = ActivationTarget();
		if (activateTarget && activateTarget != selectedEntity) // the nearest, beside the aim
			direction = DirectionTo(activateTarget->Position());
	}

	const Vector3 actionDirection = IsFps() || turnForwardWhileDoingAction ? cameraForward : direction;
	const float angle = Angle(character.MovementTransform().Forward(), direction);
	if (character.IsPlayingActionAnimation())
		targetLookDirection = actionDirection;
	else if (angle > ActAtOnceAngle && !IsFps())
	{
		if (action != TurningState::None || activateInput.IsPress())
			turningState = action;
		calculatedTurnDuration = turnToTargetDuration * (180.0f - angle) / 180.0f;
		targetLookDirection = actionDirection;
		movementState |= StrafeState();
	}
	else if (action != TurningState::None)
		Perform(action);
	else if (activateInput.IsHold())
		HoldActivate();

	if (queueUsingSkill.skill && !queueUsingSkill.skill->IsAttack())
		UseQueuedSkill();
}

void ShooterPlayerCharacterController::FaceMovement()
{
	if (moveDirection != Zero && !IsFps() && turningState == TurningState::None && !IsAwaitingAction())
		targetLookDirection = moveLookDirection;
}

void ShooterPlayerCharacterController::Perform(TurningState action)
{
	turningState = TurningState::None;
	if (action == TurningState::UseSkill)
		UseQueuedSkill();
	else if (action == TurningState::Attack)
		SendAttack(isLeftHandAttacking);
	else if (action == TurningState::Activate)
		Activate();
	if (action == TurningState::UseSkill || action == TurningState::Attack)
		isDoingAction = true;
}

void ShooterPlayerCharacterController::UseQueuedSkill()
{
	if (!IsAwaitingAction())
		SendSkill(std::exchange(queueUsingSkill, {}), isLeftHandAttacking);
}

void ShooterPlayerCharacterController::Activate()
{
	BaseGameEntity *target = std::exchange(activateTarget, nullptr);
	if (target && !target->Self().IsActive()) // despawned during the turn
		return;
	if (auto *player = dynamic_cast<BasePlayerCharacterEntity *>(target); player && CacheUISceneGameplay())
		CacheUISceneGameplay()->SetActivePlayerCharacter(player);
	else if (dynamic_cast<NpcEntity *>(target))
		Character().Npc().RequestNpcActivate(target->GetObjectId());
	else if (auto *building = dynamic_cast<BuildingEntity *>(target))
		ActivateBuilding(*building);
	else if (dynamic_cast<VehicleEntity *>(target))
		EnterVehicle(*target);
	else // otherwise a shooter could not use a portal that waits for a key
		Character().RequestEnterWarp();
}

void ShooterPlayerCharacterController::HoldActivate()
{
	if (!dynamic_cast<BuildingEntity *>(SelectedEntity()))
		return;
	targetEntity = selectedEntity;
	ShowCurrentBuildingDialog();
}

}
