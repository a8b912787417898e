#pragma once

#include "entity/combat/DamageableHitBox.h"

namespace Talvaro
{

// A body part of a character with its own damage multiplier. Place it on a child object with a collider, on the
// character layer. A character that has hit boxes takes damage only through them.
class CharacterHitBox : public DamageableHitBox
{
public:
	static void Describe(ClassInfo<CharacterHitBox> &c);

	float damageRate = 1.0f;

	void ReceiveDamage(IGameEntity *attacker, const CharacterItem *weapon, const DamageAmounts &damageAmounts,
					   BaseSkill *skill, std::int16_t skillLevel) override;
};

}
