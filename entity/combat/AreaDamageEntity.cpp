/*
 * Stores the attack's payload, then starts the timed area that deals it, and decides who may
 * become a member.
 */
#include "entity/combat/AreaDamageEntity.h"

#include "core/contracts/ICharacterEntity.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void AreaDamageEntity::Describe(ClassInfo<AreaDamageEntity> &c)
{
	c.Base<BaseDamageEntity>();
}

void AreaDamageEntity::Setup(ICharacterEntity &skillUser, const CharacterItem *usedWeapon, const DamageAmounts &amounts,
							 BaseSkill &usedSkill, std::int16_t level, float areaDuration, float interval)
{
	Setup({&skillUser, usedWeapon, amounts, &usedSkill, level});
	Begin(areaDuration, interval, interval);
}

bool AreaDamageEntity::CanEnter(IDamageableEntity &target, const SceneObject &object) const
{
	// Tested only on entry: a refused target never becomes a member, so no pulse reaches it.
	return !target.HasHitBoxes() && !Payload().IsPartOfAttacker(object);
}

}
