// PlayerCharacterController: moving the ghost of a building.
#include "control/pointclick/PlayerCharacterController.h"

#include "control/camera/FollowCameraControls.h"
#include "control/input/InputManager.h"
#include "core/game/GameInstance.h"
#include "core/util/GameplayUtils.h"
#include "core/util/PhysicUtils.h"
#include "engine/visual/scene/Camera.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"
#include "world/buildings/BuildingArea.h"
#include "world/buildings/BuildingEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

// Metres.
constexpr float GhostStartDistance = 4.0f;
constexpr float AreaSearchDepth = 100.0f;

bool IsInView(const Camera &camera, Vector3 position)
{
	constexpr float hotkeyBar = 0.15f; // covers this part of the screen's height
	const Vector3 point = camera.WorldToViewport(position);
	return point.z > 0.0f && point.x > 0.0f && point.x < 1.0f && point.y > hotkeyBar && point.y < 1.0f;
}
}

std::optional<Vector3> PlayerCharacterController::UpdateBuildAimControls(Vector2 aimAxes,
																		 const Ref<IBuildingEntity> &building)
{
	const auto *prefab = dynamic_cast<const BuildingEntity *>(building.Get());
	if (!prefab || !PlayerCharacterEntity())
		return {};
	if (EnsureConstructingBuilding(*prefab))
		FindAndSetBuildingAreaFromCharacterDirection();
	BuildingEntity &ghost = *ConstructingBuildingEntity();
	if (const float yaw = ReadBuildRotation(buildRotateAngle); yaw != 0.0f)
		ghost.SetRotation(FromEuler({0.0f, yaw, 0.0f}) * ghost.Rotation());

	const FollowCameraControls *rig = CacheGameplayCameraControls();
	if (!InputManager::IsMobile())
		FindAndSetBuildingAreaAt(InputManager::MousePosition());
	else if (rig && aimAxes != Vector2(0.0f, 0.0f)) // a plain tap leaves the ghost ahead of the character
		FindAndSetBuildingAreaBelow(
			Character().MovementTransform().Position() +
				GameplayUtils::GetDirectionByAxes(rig->CacheCameraTransform(), aimAxes.x, aimAxes.y) *
					ghost.buildDistance,
			50.0f);
	return ghost.Position();
}

Vector3 PlayerCharacterController::GetBuildingPlacePosition(Vector3 position) const
{
	if (!buildGridSnap || buildGridSize <= 0.0f)
		return position;
	const auto snap = [&](float value) { return RoundHalfEven(value / buildGridSize) * buildGridSize; };
	return {snap(position.x), position.y, snap(position.z)};
}

Vector3 PlayerCharacterController::GetBuildingPlaceEulerAngles(Vector3 eulerAngles) const
{
	return {0.0f, buildRotationSnap ? RoundHalfEven(eulerAngles.y / 90.0f) * 90.0f : eulerAngles.y, 0.0f};
}

void PlayerCharacterController::UseBuildingItem(const BuildingEntity &prefab)
{
	targetPosition.reset();
	isFollowingTarget = false;
	StopMove();
	if (EnsureConstructingBuilding(prefab)) // an aimed ghost stays where it was aimed
		FindAndSetBuildingAreaFromCharacterDirection();
	ShowConstructBuildingDialog();
}

bool PlayerCharacterController::SetBuildingArea(const QueryHit *hit)
{
	if (!hit)
		return false;
	BuildingEntity &ghost = *ConstructingBuildingEntity();
	ghost.SetPosition(GetBuildingPlacePosition(
		GameplayUtils::ClampPosition(Character().MovementTransform().Position(), hit->point, ghost.buildDistance)));
	ghost.SetBuildingArea(hit->Object()->Get<BuildingArea>());
	return true;
}

bool PlayerCharacterController::FindAndSetBuildingAreaBelow(Vector3 point, float height)
{
	const auto layers = static_cast<LayerMask>(Game().GetBuildLayerMask());
	const int count =
		Is2D() ? PhysicUtils::SortedLinecastNonAlloc2D(point, point, raycasts, layers)
			   : PhysicUtils::SortedRaycastNonAlloc3D(point + Up * height, -Up, raycasts, AreaSearchDepth, layers);
	return SetBuildingArea(FindBuildingArea(std::span(raycasts).first(static_cast<std::size_t>(count)), nullptr));
}

void PlayerCharacterController::FindAndSetBuildingAreaFromCharacterDirection()
{
	BuildingEntity &ghost = *ConstructingBuildingEntity();
	const SceneObject &character = Character().MovementTransform();
	Vector3 ahead = character.Forward();
	const Camera *camera = CacheGameplayCamera();
	if (Is2D())
	{
		const auto facing = static_cast<int>(GameplayUtils::GetDirectionTypeByVector2(Character().Direction2D()));
		const auto faces = [&](DirectionType2D side) { return (facing & static_cast<int>(side)) ? 1.0f : 0.0f; };
		ahead = {faces(DirectionType2D::Right) - faces(DirectionType2D::Left),
				 faces(DirectionType2D::Up) - faces(DirectionType2D::Down), 0.0f};
	}
	else
	{
		Vector3 eulerAngles = character.EulerAngles();
		// After a walk towards the camera, the ghost would start below the screen or behind it.
		if (camera && !IsInView(*camera, character.Position() + ahead * GhostStartDistance))
		{
			eulerAngles = camera->Self().EulerAngles();
			ahead = FromEuler({0.0f, eulerAngles.y, 0.0f}) * Forward;
		}
		ghost.SetRotation(FromEuler(GetBuildingPlaceEulerAngles(eulerAngles)));
	}
	const Vector3 point = character.Position() + ahead * GhostStartDistance;
	ghost.SetBuildingArea(nullptr);
	if (!FindAndSetBuildingAreaBelow(point, 2.5f))
		ghost.SetPosition(GetBuildingPlacePosition(point));
}

void PlayerCharacterController::FindAndSetBuildingAreaAt(Vector2 screenPoint)
{
	const std::span<const QueryHit> hits = Pick(screenPoint, Game().GetBuildLayerMask());
	if (hits.empty())
		return;
	const Ray ray = CacheGameplayCamera()->ScreenPointToRay(screenPoint);
	SetBuildingArea(FindBuildingArea(hits, Is2D() ? nullptr : &ray));
}

// A finger that lands on the ghost drags it. Elsewhere a drag turns the camera, and a tap calls the ghost there.
void PlayerCharacterController::UpdateGhostDrag()
{
	const BuildingEntity *ghost = ConstructingBuildingEntity();
	const auto isGhost = [&](const QueryHit &hit)
	{ return hit.Object()->IsDescendantOf(ghost->Self()) && !hit.Object()->Get<BuildingArea>(); };
	if (!ghost || !InputManager::IsMobile() || pointer.IsGesture())
		isDraggingGhost = false;
	else if (pointer.WasPressed())
		isDraggingGhost = !IsOverUi(pointer.Position()) &&
						  std::ranges::any_of(Pick(pointer.Position(), Game().GetBuildLayerMask()), isGhost);
	else
		isDraggingGhost = isDraggingGhost && pointer.IsHeld();
}

void PlayerCharacterController::UpdateBuilding()
{
	BuildingEntity *ghost = ConstructingBuildingEntity();
	if (!ghost || UICharacterHotkeys::UsingHotkey())
		return;
	const bool isTap = pointer.WasReleased() && !pointer.IsGesture() &&
					   glm::distance(pressPosition, pointer.Position()) <= DragDistance;
	const bool isMoving =
		InputManager::IsMobile() ? isDraggingGhost || isTap : pointer.IsHeld() || pointer.WasPressed();
	if (isMoving && !IsOverUi(pointer.Position()))
		FindAndSetBuildingAreaAt(pointer.Position());
	if (const float yaw = ReadBuildRotation(buildRotateAngle); yaw != 0.0f)
		ghost->SetRotation(FromEuler({0.0f, yaw, 0.0f}) * ghost->Rotation());
}

}
