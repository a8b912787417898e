#include "core/items/ZoomWeaponAbility.h"

#include "engine/core/object/Describe.h"
#include "engine/ui/paint/Picture.h"

namespace Talvaro
{

namespace
{

// Identifies this ability to SetIsHide.
constexpr std::uint8_t hideSetter = 1;

}

void ZoomWeaponAbility::Describe(ClassInfo<ZoomWeaponAbility> &c)
{
	c.Base<BaseWeaponAbility>();
	c.Fields<&ZoomWeaponAbility::zoomingFov, &ZoomWeaponAbility::disableRenderersOnZoom,
			 &ZoomWeaponAbility::zoomCrosshair>();
}

void ZoomWeaponAbility::Setup(IPlayerController *newController, Shared<CharacterItem> newWeapon)
{
	BaseWeaponAbility::Setup(newController, std::move(newWeapon));
	shooter = newController && newController->IsShooter() ? newController : nullptr;
	if (shooter)
		shooter->SetupZoomCrosshair();
}

void ZoomWeaponAbility::Desetup()
{
	if (!shooter)
		return;
	// Otherwise the zoomed FOV and the hidden model would carry over to the next weapon.
	if (isZooming)
	{
		SetZoomVisuals(false);
		shooter->SetGameplayCameraFov(shooter->CameraFov());
		zoomInterpTime = 0.0f;
		isZooming = false;
	}
	shooter->SetActiveZoomCrosshair(false);
}

void ZoomWeaponAbility::OnPreActivate()
{
	if (!shooter)
		return;
	// When zooming in again during a zoom-out, keep the view mode saved the first time.
	if (!isZooming)
		preActivateViewMode = shooter->ViewMode();
	isZooming = true;
	shooter->SetViewMode(ControllerViewMode::Fps);
	shooter->SetZoomCrosshairSprite(zoomCrosshair);
}

WeaponAbilityState ZoomWeaponAbility::UpdateActivation(WeaponAbilityState state, float deltaTime)
{
	if (!shooter)
		return state;

	const bool isActivating = state == WeaponAbilityState::Activating;
	if (isActivating || state == WeaponAbilityState::Deactivating)
	{
		zoomInterpTime += deltaTime * ZOOM_SPEED;
		const float fov = isActivating ? zoomingFov : shooter->CameraFov();
		shooter->SetGameplayCameraFov(Lerp(shooter->GameplayCameraFov(), fov, zoomInterpTime));
		if (zoomInterpTime >= 1.0f)
		{
			zoomInterpTime = 0.0f;
			state = isActivating ? WeaponAbilityState::Activated : WeaponAbilityState::Deactivated;
		}
	}

	SetZoomVisuals(isActivating || state == WeaponAbilityState::Activated);
	if (state == WeaponAbilityState::Deactivated)
		isZooming = false;
	return state;
}

void ZoomWeaponAbility::SetZoomVisuals(bool isActive)
{
	shooter->SetActiveZoomCrosshair(isActive);
	if (isActive)
	{
		shooter->SetActiveCrosshair(false);
		if (disableRenderersOnZoom)
			shooter->SetIsHide(hideSetter, true);
		return;
	}
	shooter->SetActiveCrosshair(!shooter->IsCrosshairHidden());
	shooter->SetIsHide(hideSetter, false);
	shooter->SetViewMode(preActivateViewMode);
}

}
