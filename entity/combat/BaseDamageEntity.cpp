/*
 * Keeps its own copy of an attack and rebuilds the payload from it for each target it may hit.
 */
#include "entity/combat/BaseDamageEntity.h"

#include "engine/core/object/Describe.h"
#include "entity/character/BaseCharacterEntity.h"

namespace Talvaro
{

namespace
{

bool IsWildMonster(IGameEntity *entity)
{
	BaseCharacterEntity *character = AsCharacter(entity);
	const IMonsterCharacterEntity *monster = character ? character->AsMonster() : nullptr;
	return monster && !monster->IsSummoned();
}

}

void BaseDamageEntity::Describe(ClassInfo<BaseDamageEntity> &c)
{
	c.Base<BasePooledEntity>();
}

void BaseDamageEntity::Setup(const DamagePayload &payload)
{
	SetLauncher(payload.attacker, payload.skill, payload.skillLevel);
	// Recorded while the attacker exists, because CanHit needs its side after it is gone.
	isFromWildMonster = IsWildMonster(payload.attacker);
	if (payload.weapon)
		weapon = *payload.weapon;
	else
		weapon.reset();
	damageAmounts = payload.damageAmounts;
}

void BaseDamageEntity::ApplyDamageTo(IDamageableEntity &target)
{
	if (CanHit(target))
		Payload().ApplyTo(target);
}

bool BaseDamageEntity::CanHit(IDamageableEntity &target) const
{
	// A launcher that was null from the start has identity 0 and does not count as gone.
	const bool isAttackerGone = !launcher && launcher.Identity() != 0;
	return Payload().CanHit(target) && (!isAttackerGone || IsWildMonster(&target) != isFromWildMonster);
}

DamagePayload BaseDamageEntity::Payload() const
{
	// The payload points at this object's weapon copy, so it must not be kept past the next Setup.
	return {launcher, weapon ? &*weapon : nullptr, damageAmounts, skill, skillLevel};
}

}
