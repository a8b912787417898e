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

// A weapon's secondary ability, available while it is the only weapon equipped. The shooter controller calls Setup on
// equip, OnPreActivate and OnPreDeactivate on key down and up, and then UpdateActivation every frame until the
// transition has finished.
class BaseWeaponAbility : public Asset
{
public:
	static void Describe(ClassInfo<BaseWeaponAbility> &c);

	virtual void Setup(IPlayerController *newController, Shared<CharacterItem> newWeapon);
	// Called on unequip, in any state.
	virtual void Desetup() = 0;
	virtual void OnPreActivate() {}
	virtual WeaponAbilityState UpdateActivation(WeaponAbilityState state, float deltaTime) { return state; }
	virtual void OnPreDeactivate() {}

protected:
	Ref<IPlayerController> controller;
	Shared<CharacterItem> weapon;
};

}
