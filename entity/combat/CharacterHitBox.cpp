#include "entity/combat/CharacterHitBox.h"

#include "core/util/MinMaxFloat.h"
#include "engine/core/object/Describe.h"
#include "entity/combat/DamageableEntity.h"

namespace Talvaro
{

void CharacterHitBox::Describe(ClassInfo<CharacterHitBox> &c)
{
	c.Base<DamageableHitBox>();
	c.Field("characterEntity", &CharacterHitBox::entity);
	c.Fields<&CharacterHitBox::damageRate>();
}

void CharacterHitBox::ReceiveDamage(IGameEntity *attacker, const CharacterItem *weapon,
									const DamageAmounts &damageAmounts, BaseSkill *skill, std::int16_t skillLevel)
{
	if (IsDead() || !entity->IsServer() || !CanReceiveDamageFrom(attacker))
		return;
	DamageAmounts scaled = damageAmounts;
	for (auto &[element, amount] : scaled)
		amount = amount * damageRate;
	entity->ReceiveDamageFunction(attacker, weapon, scaled, skill, skillLevel);
}

}
