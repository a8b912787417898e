#pragma once

#include "core/items/BaseWeaponAbility.h"

namespace Talvaro
{

// Aim down sights: switches to first person and narrows the field of view.
class ZoomWeaponAbility : public BaseWeaponAbility
{
public:
	static constexpr float ZOOM_SPEED = 1.25f; // transitions per second

	static void Describe(ClassInfo<ZoomWeaponAbility> &c);

	float zoomingFov = 20.0f;            // field of view while zoomed, in degrees
	bool disableRenderersOnZoom = false; // hides the player's own model
	Picture *zoomCrosshair = nullptr;

	void Setup(IPlayerController *newController, Shared<CharacterItem> newWeapon) override;
	void Desetup() override;
	void OnPreActivate() override;
	WeaponAbilityState UpdateActivation(WeaponAbilityState state, float deltaTime) override;

private:
	void SetZoomVisuals(bool isActive);

	Ref<IPlayerController> shooter; // null for other controllers, which disables the ability
	float zoomInterpTime = 0.0f;
	ControllerViewMode preActivateViewMode = ControllerViewMode::Tps;
	bool isZooming = false; // from OnPreActivate until the zoom-out has finished
};

}
