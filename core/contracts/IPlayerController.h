#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"
#include "engine/physics/collision/Layers.h"

namespace Talvaro
{

class BaseSkill;
class IBuildingEntity;
class IPlayerCharacterEntity;
class Picture;
class SceneObject;
struct QueryHit;

enum class ControllerViewMode
{
	Tps = 0, // third person
	Fps = 1, // first person
};

// What items, skills and weapon abilities need from the local player's controller.
class IPlayerController
{
public:
	virtual ~IPlayerController() = default;

	// The current peer's controller, or null.
	static IPlayerController *Current();
	static void SetCurrent(IPlayerController *controller);

	virtual IPlayerCharacterEntity *OwningCharacter() const = 0;
	// Called by the player's entity on the controller that it has instantiated. Ignored unless the local client owns
	// it.
	virtual void SetOwningCharacter(IPlayerCharacterEntity &character) {}

	// All that lies under a screen point, nearest first, as the player sees it: past their own figure, the unseen
	// bounds of the map and what the camera has faded or cut away. Valid until the next call.
	virtual std::span<const QueryHit> Pick(Vector2 screenPoint, LayerMask layers) { return {}; }
	// Whether a hit of Pick hides what lies behind it. Trunks and posts don't.
	virtual bool IsOpaque(const QueryHit &hit) const { return true; }

	// Returns the aim position while the player places a building.
	virtual std::optional<Vector3> UpdateBuildAimControls(Vector2 aimAxes, const Ref<IBuildingEntity> &building) = 0;
	virtual void FinishBuildAimControls(bool isCancel) = 0;
	// Returns the aim position of an area skill and moves the marker `targetObject`, if any, there.
	virtual std::optional<Vector3> UpdateAreaSkillAimControls(Vector2 aimAxes, BaseSkill &skill, short skillLevel,
															  SceneObject *targetObject) = 0;

	// Camera and crosshair, for weapon abilities. Only a controller that reports IsShooter overrides the rest.
	virtual bool IsShooter() const { return false; }
	virtual ControllerViewMode ViewMode() const { return ControllerViewMode::Tps; }
	virtual void SetViewMode(ControllerViewMode value) {}
	virtual float CameraFov() const { return 0.0f; }         // degrees, of the view mode without zoom
	virtual float GameplayCameraFov() const { return 0.0f; } // degrees, including zoom
	virtual void SetGameplayCameraFov(float value) {}
	virtual bool IsCrosshairHidden() const { return false; } // by the weapon's CrosshairSetting
	virtual void SetActiveCrosshair(bool isActive) {}
	virtual void SetupZoomCrosshair() {} // makes it keep its aspect ratio and ignore the pointer
	virtual void SetZoomCrosshairSprite(Picture *sprite) {}
	virtual void SetActiveZoomCrosshair(bool isActive) {}
	// Hides the player's own model. `setter` identifies the caller, so that requests don't cancel each other.
	virtual void SetIsHide(std::uint8_t setter, bool isHide) {}
};

}
