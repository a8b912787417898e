#pragma once

#include "engine/core/scene/Component.h"
#include "entity/combat/IDamageableEntity.h"

namespace Talvaro
{

class DamageableEntity;

// Forwards the hits on this object's collider to an entity, for example from a wall to its building. In Describe,
// subclasses use c.Base<DamageableHitBox>().
class DamageableHitBox : public Component, public IDamageableEntity
{
public:
	static void Describe(ClassInfo<DamageableHitBox> &c);

	Ref<DamageableEntity> entity; // default: the nearest one on this object or its ancestors

	// Null without an entity. Such a hit box counts as dead, so nothing else is called on it.
	BaseGameEntity *Entity() override;
	std::int32_t CurrentHp() const override;
	void SetCurrentHp(std::int32_t value) override;
	SceneObject &OpponentAimTransform() const override;
	bool IsDead() const override;
	void ReceiveDamage(IGameEntity *attacker, const CharacterItem *weapon, const DamageAmounts &damageAmounts,
					   BaseSkill *skill, std::int16_t skillLevel) override;
	bool CanReceiveDamageFrom(IGameEntity *attacker) override;
	void PlayHitEffects(const DamageAmounts &damageAmounts, BaseSkill *skill) override;
	bool IsAwaitingHit() const override;

protected:
	void OnCreate() override;
	void OnStart() override; // for a hit box that was attached to its entity after its creation
};

}
