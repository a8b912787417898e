/*
 * Connects a damage element to the active gameplay rule, which holds the resistance formula, and
 * registers the element's hit effects for pooling.
 */
#include "core/rules/DamageElement.h"

#include "core/game/GameInstance.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/scene/PoolDescriptor.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void DamageElement::Describe(ClassInfo<DamageElement> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&DamageElement::maxResistanceAmount, &DamageElement::damageHitEffects>();
}

float DamageElement::GetDamageReducedByResistance(ICharacterEntity &damageReceiver, float damageAmount)
{
	// Passes itself along, because the rule needs the element both to look up the receiver's
	// values and to read the cap.
	return GameInstance::Singleton()->GameplayRule()->GetDamageReducedByResistance(damageReceiver, damageAmount, this);
}

void DamageElement::PrepareRelatesData()
{
	GameInstance::AddPoolingObjects(damageHitEffects);
}

}
