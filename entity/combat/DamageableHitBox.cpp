/*
 * Passes combat calls on to the entity it stands for, so that a hit on this collider counts as a
 * hit on that entity. Without an entity it reads as dead, refuses damage and ignores calls that
 * would change anything.
 */
#include "entity/combat/DamageableHitBox.h"

#include "engine/core/object/Describe.h"
#include "entity/combat/DamageableEntity.h"

namespace Talvaro
{

void DamageableHitBox::Describe(ClassInfo<DamageableHitBox> &c)
{
	c.Base<Component>();
	c.Fields<&DamageableHitBox::entity>();
}

BaseGameEntity *DamageableHitBox::Entity()
{
	return entity;
}

std::int32_t DamageableHitBox::CurrentHp() const
{
	return entity ? entity->CurrentHp() : 0;
}

void DamageableHitBox::SetCurrentHp(std::int32_t value)
{
	if (entity)
		entity->SetCurrentHp(value);
}

SceneObject &DamageableHitBox::OpponentAimTransform() const
{
	return entity ? entity->OpponentAimTransform() : Self();
}

bool DamageableHitBox::IsDead() const
{
	return !entity || entity->IsDead();
}

void DamageableHitBox::ReceiveDamage(IGameEntity *attacker, const CharacterItem *weapon,
									 const DamageAmounts &damageAmounts, BaseSkill *skill, std::int16_t skillLevel)
{
	if (entity)
		entity->ReceiveDamage(attacker, weapon, damageAmounts, skill, skillLevel);
}

bool DamageableHitBox::CanReceiveDamageFrom(IGameEntity *attacker)
{
	return entity && entity->CanReceiveDamageFrom(attacker);
}

void DamageableHitBox::PlayHitEffects(const DamageAmounts &damageAmounts, BaseSkill *skill)
{
	if (entity)
		entity->PlayHitEffects(damageAmounts, skill);
}

bool DamageableHitBox::IsAwaitingHit() const
{
	return entity && entity->IsAwaitingHit();
}

void DamageableHitBox::OnCreate()
{
	// An entity that was assigned beforehand takes precedence over the search.
	if (!entity)
		entity = GetInParents<DamageableEntity>();
}

void DamageableHitBox::OnStart()
{
	// The qualified call bypasses a subclass's override of OnCreate, so only the search is
	// repeated, and it does nothing once an entity is known.
	DamageableHitBox::OnCreate();
}

}
