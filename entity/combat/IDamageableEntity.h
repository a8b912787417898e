#pragma once

#include <cstdint>

#include "core/contracts/IGameEntity.h"
#include "core/rules/AmountMap.h"

namespace Talvaro
{

class CharacterItem;
class SceneObject;

// Anything that can be hit: a damageable entity, or a hit box that stands in for one. Damage delivery uses only this
// interface. `attacker`, `weapon` and `skill` may be null.
class IDamageableEntity : public virtual IGameEntity
{
public:
	virtual std::int32_t CurrentHp() const = 0;
	virtual void SetCurrentHp(std::int32_t value) = 0;
	virtual SceneObject &OpponentAimTransform() const = 0; // where attackers aim
	virtual bool IsDead() const = 0;

	// Server.
	virtual void ReceiveDamage(IGameEntity *attacker, const CharacterItem *weapon, const DamageAmounts &damageAmounts,
							   BaseSkill *skill, std::int16_t skillLevel) = 0;
	virtual bool CanReceiveDamageFrom(IGameEntity *attacker) = 0;
	// Client: selects the effects by the skill and the elements. They play when the server confirms the hit.
	virtual void PlayHitEffects(const DamageAmounts &damageAmounts, BaseSkill *skill) = 0;

	// True for a character that has hit boxes: attacks pass through its own collider.
	virtual bool HasHitBoxes() const { return false; }
	// Remote client: the server has confirmed a hit that this peer's copy of the attack has not delivered yet. If it
	// was lethal, the attack may still land on the corpse.
	virtual bool IsAwaitingHit() const { return false; }
};

}
