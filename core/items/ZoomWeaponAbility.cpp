#include "core/items/ZoomWeaponAbility.h"

#include "engine/core/object/Describe.h"
#include "engine/ui/paint/Picture.h"

namespace Talvaro
{

namespace
{

// Who asks for the figure to be hidden; others have keys of their own.
constexpr std::uint8_t HideSetter = 1;

}

void ZoomWeaponAbility::Describe(ClassInfo<ZoomWeaponAbility> &c)
{
	c.Base<BaseWeaponAbility>();
	c.Field("zoomingFov", &ZoomWeaponAbility::zoomingFov);
	c.Field("disableRenderersOnZoom", &ZoomWeaponAbility::disableRenderersOnZoom);
	c.Field("zoomCrosshair", &ZoomWeaponAbility::zoomCrosshair);
}

void ZoomWeaponAbility::Setup(IPlayerController *newController, Shared<CharacterItem> newWeapon)
{
	BaseWeaponAbility::Setup(newController, std::move(newWeapon));
	view = dynamic_cast<IShooterView *>(newController);
	if (view)
		view->SetupZoomCrosshair();
}

void ZoomWeaponAbility::Desetup()
{
	if (!view)
		return;
	// Otherwise the narrow view and the hidden figure would stay with the next weapon.
	if (isZooming)
	{
		ShowActive(false);
		view->SetGameplayCameraFov(view->CameraFov());
		zoomInterpTime = 0.0f;
		isZooming = false;
	}
	view->SetActiveZoomCrosshair(false);
}

void ZoomWeaponAbility::OnPreActivate()
{
	if (!view)
		return;
	// Zooming in again before the last zoom has ended: the view mode from before it still counts.
	if (!isZooming)
		preActivateViewMode = view->ViewMode();
	isZooming = true;
	view->SetViewMode(ControllerViewMode::Fps);
	view->SetZoomCrosshairSprite(zoomCrosshair);
}

WeaponAbilityState ZoomWeaponAbility::UpdateActivation(WeaponAbilityState state, float deltaTime)
{
	if (!view)
		return state;

	const bool isActivating = state == WeaponAbilityState::Activating;
	if (isActivating || state == WeaponAbilityState::Deactivating)
	{
		zoomInterpTime += deltaTime * ZOOM_SPEED;
		const float fov = isActivating ? zoomingFov : view->CameraFov();
		view->SetGameplayCameraFov(Lerp(view->GameplayCameraFov(), fov, zoomInterpTime));
		if (zoomInterpTime >= 1.0f)
		{
			zoomInterpTime = 0.0f;
			state = isActivating ? WeaponAbilityState::Activated : WeaponAbilityState::Deactivated;
		}
	}

	ShowActive(isActivating || state == WeaponAbilityState::Activated);
	if (state == WeaponAbilityState::Deactivated)
		isZooming = false;
	return state;
}

void ZoomWeaponAbility::ShowActive(bool isActive)
{
	view->SetActiveZoomCrosshair(isActive);
	if (isActive)
	{
		view->SetActiveCrosshair(false);
		if (disableRenderersOnZoom)
			view->SetIsHide(HideSetter, true);
		return;
	}
	view->SetActiveCrosshair(!view->IsCrosshairHidden());
	view->SetIsHide(HideSetter, false);
	view->SetViewMode(preActivateViewMode);
}

}
