// BasePlayerCharacterController: placing a building.
#include "control/base/BasePlayerCharacterController.h"

#include <algorithm>

#include "control/input/InputManager.h"
#include "core/game/GameInstance.h"
#include "core/util/GameplayUtils.h"
#include "core/util/PhysicUtils.h"
#include "engine/net/replication/NetworkTransform.h"
#include "engine/physics/collision/Collider.h"
#include "engine/visual/scene/Camera.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"
#include "world/buildings/BuildingArea.h"
#include "world/buildings/BuildingEntity.h"
#include "world/buildings/PlayerBuilding.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

constexpr float GroundSearchDepth = 100.0f; // metres

}

BuildingEntity *BasePlayerCharacterController::ConstructingBuildingEntity() const
{
	return constructingBuildingEntity;
}

BuildingEntity &BasePlayerCharacterController::InstantiateConstructingBuilding(const BuildingEntity &prefab)
{
	if (constructingBuildingEntity)
		DestroyConstructingBuilding();
	// Inactive at first, so that it is never solid.
	BuildingEntity &ghost = Instantiate(prefab, {.active = false});
	if (auto *transform = ghost.Get<NetworkTransform>(); transform && ghost.isTower)
		transform->SetEnabled(false);
	ghost.SetupAsBuildMode();
	ghost.Self().SetActive(true);
	constructingBuildingEntity = &ghost;
	constructingPrefab = &prefab;
	return ghost;
}

bool BasePlayerCharacterController::EnsureConstructingBuilding(const BuildingEntity &prefab)
{
	if (constructingBuildingEntity && constructingPrefab == &prefab)
		return false;
	InstantiateConstructingBuilding(prefab);
	return true;
}

const QueryHit *BasePlayerCharacterController::FindBuildingArea(std::span<const QueryHit> hits, const Ray *aim) const
{
	const QueryHit *found = nullptr;
	float smallestAngle = 0.0f;
	for (const QueryHit &hit : hits)
	{
		const auto *area = hit.Object()->Get<BuildingArea>();
		if (!area || !constructingBuildingEntity->FitsArea(*area))
			continue;
		if (!aim || !area->snapBuildingObject)
			return found ? found : &hit;
		const float angle = Angle(aim->direction, hit.collider->WorldBounds().Center() - aim->origin);
		if (found && angle >= smallestAngle)
			continue;
		found = &hit;
		smallestAngle = angle;
	}
	return found;
}

void BasePlayerCharacterController::DestroyConstructingBuilding()
{
	buildingItemId.clear();
	if (!constructingBuildingEntity)
		return;
	constructingBuildingEntity->Self().Destroy();
	HideConstructBuildingDialog();
}

void BasePlayerCharacterController::ConfirmBuild()
{
	const BuildingEntity *ghost = constructingBuildingEntity;
	const int index = IndexOfItem(buildingItemId);
	if (ghost && index >= 0 && ghost->CanBuild())
	{
		const BaseGameEntity *parent = ghost->GetBuildingArea()->Entity();
		if (Character().Building().RequestBuild(static_cast<std::int16_t>(index), ghost->Position(), ghost->Rotation(),
												parent ? parent->GetObjectId() : ObjectId{}))
			ghost->onBuildConfirmed();
	}
	DestroyConstructingBuilding();
}

void BasePlayerCharacterController::CancelBuild()
{
	DestroyConstructingBuilding();
}

void BasePlayerCharacterController::RotateBuild()
{
	if (BuildingEntity *ghost = constructingBuildingEntity)
		ghost->SetRotation(ghost->Rotation() * FromEuler({0.0f, 90.0f, 0.0f}));
}

void BasePlayerCharacterController::FinishBuildAimControls(bool isCancel)
{
	if (isCancel)
		CancelBuild();
}

void BasePlayerCharacterController::MoveGhostTo(Vector2 screenPoint)
{
	const std::span<const QueryHit> hits = Pick(screenPoint, Game().GetBuildLayerMask());
	if (hits.empty())
		return;
	const Ray ray = CacheGameplayCamera()->ScreenPointToRay(screenPoint);
	if (const QueryHit *area = FindBuildingArea(hits, Is2D() ? nullptr : &ray))
		MoveGhostTo(*area);
	else if (const auto solid = std::ranges::find_if_not(hits, &QueryHit::IsTrigger); solid != hits.end())
		MoveGhostTo(*solid);
}

void BasePlayerCharacterController::MoveGhostTo(const QueryHit &hit)
{
	BuildingEntity &ghost = *constructingBuildingEntity;
	auto *area = hit.Object()->Get<BuildingArea>();
	const Vector3 aimed = hit.point;
	const Vector3 position =
		GameplayUtils::ClampPosition(Character().MovementTransform().Position(), aimed, ghost.buildDistance);
	const bool isFitting = area && ghost.FitsArea(*area);
	if (isFitting && (position == aimed || area->snapBuildingObject))
	{
		ghost.SetPosition(GetBuildingPlacePosition(position));
		ghost.SetBuildingArea(area);
		return;
	}
	PutGhostOnGround(position);
	ghost.isTooFar = isFitting && !ghost.GetBuildingArea();
}

void BasePlayerCharacterController::PutGhostOnGround(Vector3 position, float searchHeight)
{
	const auto layers = static_cast<LayerMask>(Game().GetBuildLayerMask());
	const int count = Is2D() ? PhysicUtils::SortedLinecastNonAlloc2D(position, position, raycasts, layers)
							 : PhysicUtils::SortedRaycastNonAlloc3D(position + Up * searchHeight, -Up, raycasts,
																	GroundSearchDepth, layers);
	const QueryHit *area = FindBuildingArea(std::span(raycasts).first(static_cast<std::size_t>(count)), nullptr);
	const Vector3 ground = area ? area->point
								: GameplayUtils::FindGround(position + Up * 0.01f, GroundSearchDepth,
															Game().GetHarvestableSpawnGroundDetectionLayerMask());
	BuildingEntity &ghost = *constructingBuildingEntity;
	ghost.SetPosition(GetBuildingPlacePosition(ground));
	ghost.SetBuildingArea(area ? area->Object()->Get<BuildingArea>() : nullptr);
}

void BasePlayerCharacterController::UpdateGhostDrag()
{
	const BuildingEntity *ghost = constructingBuildingEntity;
	const auto isGhost = [&](const QueryHit &hit)
	{ return hit.Object()->IsDescendantOf(ghost->Self()) && !hit.Object()->Get<BuildingArea>(); };
	// The press that ends an aim is no drag, whichever of the hotkey bar and the controller sees it first.
	const bool isConfirming = ghost && !UICharacterHotkeys::UsingHotkey();
	if (!std::exchange(wasConfirmingBuild, isConfirming) || !isConfirming || pointer.IsGesture())
		isDraggingGhost = false;
	else if (pointer.WasPressed())
		isDraggingGhost = !IsOverUi(pointer.Position()) &&
						  (!InputManager::IsMobile() ||
						   std::ranges::any_of(Pick(pointer.Position(), Game().GetBuildLayerMask()), isGhost));
	else
		isDraggingGhost = isDraggingGhost && pointer.IsHeld();
}

void BasePlayerCharacterController::UpdateBuilding(float rotateAngle)
{
	BuildingEntity *ghost = constructingBuildingEntity;
	if (!ghost || UICharacterHotkeys::UsingHotkey())
		return;
	const bool isTap = InputManager::IsMobile() && pointer.WasReleased() && !pointer.IsGesture() && !pointer.IsDrag();
	if ((isDraggingGhost || isTap) && !IsOverUi(pointer.Position()))
		MoveGhostTo(pointer.Position());
	if (const float yaw = ReadBuildRotation(rotateAngle); yaw != 0.0f)
		ghost->SetRotation(FromEuler({0.0f, yaw, 0.0f}) * ghost->Rotation());
}

float BasePlayerCharacterController::ReadBuildRotation(float step)
{
	return InputManager::GetButtonDown("RotateLeft") ? -step : InputManager::GetButtonDown("RotateRight") ? step : 0.0f;
}

}
