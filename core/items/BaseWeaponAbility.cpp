#include "core/items/BaseWeaponAbility.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseWeaponAbility::Describe(ClassInfo<BaseWeaponAbility> &c)
{
	c.Base<Asset>();
}

void BaseWeaponAbility::Setup(IPlayerController *newController, Shared<CharacterItem> newWeapon)
{
	controller = newController;
	weapon = std::move(newWeapon);
}

}
