/*
 * Lets a player aim at a water surface and cast a fishing line there. UpdateAimControls takes the
 * ground point from the area skill and lifts it to the water above, CanUse adds a check for ammo,
 * and ApplySkill hands over to the player's own fishing.
 */
#include "core/skills/SimpleAreaFishingSkill.h"

#include "character/records/CharacterLookups.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/scene/PoolDescriptor.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"

namespace Talvaro
{

void SimpleAreaFishingSkill::Describe(ClassInfo<SimpleAreaFishingSkill> &c)
{
	c.Base<BaseAreaSkill>();
	c.Fields<&SimpleAreaFishingSkill::skillAttackType, &SimpleAreaFishingSkill::damageAmount,
			 &SimpleAreaFishingSkill::effectivenessAttributes, &SimpleAreaFishingSkill::weaponDamageInflictions,
			 &SimpleAreaFishingSkill::additionalDamageAmounts, &SimpleAreaFishingSkill::increaseDamageAmountsWithBuffs,
			 &SimpleAreaFishingSkill::isDebuff, &SimpleAreaFishingSkill::debuff,
			 &SimpleAreaFishingSkill::useAmmoAmount>();
}

std::optional<Vector3> SimpleAreaFishingSkill::UpdateAimControls(Vector2 aimAxes, short skillLevel)
{
	constexpr float maxDepth = 100.0f; // metres
	const std::optional<Vector3> ground = BaseAreaSkill::UpdateAimControls(aimAxes, skillLevel);
	if (!ground)
		return ground;
	// Cast straight down from 100 m above the ground point to that point, against the water layer
	// only. With the bed at height -5 and the surface at 0, the ray starts at 95 and hits after 95
	// m.
	const auto surface = Application::Current().Get<PhysicsWorld>().Raycast(*ground + Up * maxDepth, -Up, maxDepth,
																			MaskOf(Layers::Water));
	// No water above the point: the plain ground position stands.
	if (!surface)
		return ground;
	// The marker moves along, so that what the player sees matches the position returned.
	if (SceneObject *marker = CacheTargetObject())
		marker->SetPosition(surface->point);
	return surface->point;
}

bool SimpleAreaFishingSkill::CanUse(ICharacterEntity *character, short level, bool isLeftHand, GameMessage &gameMessage,
									bool isItem) const
{
	// Runs first, so its own message is kept when it refuses, and the character is dereferenced
	// only after it has passed.
	if (!BaseAreaSkill::CanUse(character, level, isLeftHand, gameMessage, isItem))
		return false;
	if (character->ValidateAmmo(GetAvailableWeapon(*character, isLeftHand).get(), 1))
		return true;
	gameMessage = GameMessage::NoAmmo;
	return false;
}

void SimpleAreaFishingSkill::ApplySkill(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand,
										const CharacterItem *weapon, int hitIndex, DamageAmounts damageAmounts,
										std::optional<Vector3> aimPosition)
{
	// Other characters can't fish, so for them nothing happens. Without an aim position the line
	// goes where the user is aiming.
	if (auto *player = dynamic_cast<IPlayerCharacterEntity *>(&skillUser))
		player->StartFishing(weapon, isLeftHand, aimPosition.value_or(skillUser.AimPosition()));
}

}
