/*
 * Decides whether an attack may hit a target and hands the hit over, with effects requested before
 * damage.
 */
#include "entity/combat/DamagePayload.h"

#include "entity/base/BaseGameEntity.h"
#include "entity/combat/IDamageableEntity.h"

namespace Talvaro
{

bool DamagePayload::CanHit(IDamageableEntity &target) const
{
	return (!target.IsDead() || target.IsAwaitingHit()) && target.CanReceiveDamageFrom(attacker);
}

void DamagePayload::ApplyTo(IDamageableEntity &target) const
{
	// Must come before the damage: on a host the result can arrive inside ReceiveDamage, and it
	// plays only effects that are already selected.
	target.PlayHitEffects(damageAmounts, skill);
	if (target.Entity()->IsServer())
		target.ReceiveDamage(attacker, weapon, damageAmounts, skill, skillLevel);
}

bool DamagePayload::IsPartOfAttacker(const SceneObject &object) const
{
	const BaseGameEntity *entity = attacker ? attacker->Entity() : nullptr;
	return entity && (object.IsDescendantOf(entity->Self()) || object.IsDescendantOf(entity->MovementTransform()));
}

}
