#pragma once

#include "core/items/BaseWeaponAbility.h"

namespace Talvaro
{

// Looks through the weapon's sight.
class ZoomWeaponAbility : public BaseWeaponAbility
{
public:
	static constexpr float ZOOM_SPEED = 1.25f; // whole zooms a second

	static void Describe(ClassInfo<ZoomWeaponAbility> &c);

	float zoomingFov = 20.0f;            // field of view while zoomed, in degrees
	bool disableRenderersOnZoom = false; // hide the own figure
	Picture *zoomCrosshair = nullptr;

	void Setup(IPlayerController *newController, Shared<CharacterItem> newWeapon) override;
	void Desetup() override;
	void OnPreActivate() override;
	WeaponAbilityState UpdateActivation(WeaponAbilityState state, float deltaTime) override;

private:
	void ShowActive(bool isActive);

	Ref<IPlayerController> shooter; // null for other controllers, which disables the ability
	float zoomInterpTime = 0.0f;
	ControllerViewMode preActivateViewMode = ControllerViewMode::Tps;
	bool isZooming = false; // since OnPreActivate, until the normal view is back
};

}
