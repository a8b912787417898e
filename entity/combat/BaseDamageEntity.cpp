#include "entity/combat/BaseDamageEntity.h"

#include "core/contracts/IGameEntity.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseDamageEntity::Describe(ClassInfo<BaseDamageEntity> &c)
{
	c.Base<BasePooledEntity>();
}

void BaseDamageEntity::Setup(const DamagePayload &payload)
{
	attacker = payload.attacker;
	if (payload.weapon)
		weapon = *payload.weapon;
	else
		weapon.reset();
	damageAmounts = payload.damageAmounts;
	skill = payload.skill;
	skillLevel = payload.skillLevel;
}

void BaseDamageEntity::ApplyDamageTo(IDamageableEntity &target)
{
	if (const DamagePayload payload = Payload(); payload.CanHit(target))
		payload.ApplyTo(target);
}

DamagePayload BaseDamageEntity::Payload() const
{
	return {attacker, weapon ? &*weapon : nullptr, damageAmounts, skill, skillLevel};
}

}
