/*
 * Describes a damage element, leaves its resistance calculation to the current gameplay rule and
 * registers its hit effects for pooling.
 */
#include "core/DamageElement.h"

#include "core/BaseGameplayRule.h"
#include "core/GameInstance.h"
#include "core/PoolDescriptor.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void DamageElement::Describe(ClassInfo<DamageElement> &c)
{
	c.Base<BaseGameData>();
	c.Field("maxResistanceAmount", &DamageElement::maxResistanceAmount);
	c.Field("damageHitEffects", &DamageElement::damageHitEffects);
}

float DamageElement::GetDamageReducedByResistance(ICharacterEntity &damageReceiver, float damageAmount)
{
	// The element passes itself so that the rule knows whose resistance applies. Needs a
	// GameInstance with a gameplay rule.
	return GameInstance::Singleton()->GameplayRule()->GetDamageReducedByResistance(damageReceiver, damageAmount, this);
}

void DamageElement::PrepareRelatesData()
{
	GameInstance::AddPoolingObjects(damageHitEffects);
}

}
