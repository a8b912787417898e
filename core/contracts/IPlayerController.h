#pragma once

#include <cstdint>
#include <optional>

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

class BaseSkill;
class CharacterItem;
class IBuildingEntity;
class ICharacterEntity;
class IPlayerCharacterEntity;
class Picture;
class SceneObject;

// How the local player steers, as far as items, skills and weapon abilities need it. The controllers fill this in.
class IPlayerController
{
public:
	virtual ~IPlayerController() = default;

	// The one of the current peer, or none.
	static IPlayerController *Current();
	static void SetCurrent(IPlayerController *controller);

	virtual IPlayerCharacterEntity *OwningCharacter() const = 0;

	// Where the player points while placing a building.
	virtual std::optional<Vector3> UpdateBuildAimControls(Vector2 aimAxes, const Ref<IBuildingEntity> &building) = 0;
	virtual void FinishBuildAimControls(bool isCancel) = 0;
	// Where the player points with an area skill; the marker, if any, is shown there.
	virtual std::optional<Vector3> UpdateAreaSkillAimControls(Vector2 aimAxes, BaseSkill &skill, short skillLevel,
															  SceneObject *targetObject) = 0;
};

enum class ControllerViewMode
{
	Tps = 0, // over the shoulder
	Fps = 1, // through the character's eyes
};

// The view of the shooter controller, for abilities of weapons.
class IShooterView
{
public:
	virtual ~IShooterView() = default;

	virtual ControllerViewMode ViewMode() const = 0;
	virtual void SetViewMode(ControllerViewMode value) = 0;
	virtual float CameraFov() const = 0;         // of the current view mode, without a zoom
	virtual float GameplayCameraFov() const = 0; // as it is now
	virtual void SetGameplayCameraFov(float value) = 0;
	virtual bool IsCrosshairHidden() const = 0; // by the weapon's setting
	virtual void SetActiveCrosshair(bool isActive) = 0;
	virtual void SetupZoomCrosshair() = 0; // keeps its aspect ratio and lets the pointer through
	virtual void SetZoomCrosshairSprite(Picture *sprite) = 0;
	virtual void SetActiveZoomCrosshair(bool isActive) = 0;
	virtual void SetIsHide(std::uint8_t setter, bool isHide) = 0; // the own figure
};

}
