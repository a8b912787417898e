#pragma once

#include "character/records/Shared.h"
#include "core/contracts/IPlayerController.h"
#include "engine/core/content/Content.h"

namespace Talvaro
{

class CharacterItem;

enum class WeaponAbilityState
{
	Deactivated = 0,
	Activated = 1,
	Deactivating = 2,
	Activating = 3,
};

// Something that a weapon can do besides attacking, while it is alone in the player's hands. The shooter controller
// drives it: Setup when the weapon is taken up, OnPreActivate and OnPreDeactivate when its key goes down and up, then
// UpdateActivation in each frame until the change is done.
class BaseWeaponAbility : public Asset
{
public:
	static void Describe(ClassInfo<BaseWeaponAbility> &c);

	virtual void Setup(IPlayerController *newController, Shared<CharacterItem> newWeapon);
	// The weapon is put away, whatever the ability is doing.
	virtual void Desetup() = 0;
	virtual void OnPreActivate() {}
	virtual WeaponAbilityState UpdateActivation(WeaponAbilityState state, float deltaTime) { return state; }
	virtual void OnPreDeactivate() {}

protected:
	Ref<IPlayerController> controller;
	Shared<CharacterItem> weapon;
};

}
