/*
 * Picks the pooled effect for an impact by tag and registers the effects for pooling.
 */
#include "core/scene/ImpactEffects.h"

#include "core/game/GameInstance.h"
#include "core/scene/PoolDescriptor.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void ImpactEffect::Describe(ClassInfo<ImpactEffect> &c)
{
	c.Fields<&ImpactEffect::tag, &ImpactEffect::effect>();
}

void ImpactEffects::Describe(ClassInfo<ImpactEffects> &c)
{
	c.Base<Asset>();
	c.Fields<&ImpactEffects::defaultEffect, &ImpactEffects::effects>();
}

PoolDescriptor *ImpactEffects::TryGetEffect(std::string_view tag) const
{
	// Searching backwards lets a later entry override an earlier one with the same tag. Entries
	// without an effect are passed over, so they cannot hide an earlier match.
	for (auto entry = effects.rbegin(); entry != effects.rend(); ++entry)
		if (entry->effect && entry->tag.tag == tag)
			return entry->effect;
	return defaultEffect;
}

void ImpactEffects::PrepareRelatesData() const
{
	for (const ImpactEffect &entry : effects)
		GameInstance::AddPoolingObjects({entry.effect});
	GameInstance::AddPoolingObjects({defaultEffect});
}

}
