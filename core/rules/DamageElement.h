#pragma once

#include "core/game/BaseGameData.h"

namespace Talvaro
{

class ICharacterEntity;
class PoolDescriptor;

// A damage element, fire for example, with its own resistance and armor values.
class DamageElement : public BaseGameData
{
public:
	static void Describe(ClassInfo<DamageElement> &c);

	float maxResistanceAmount = 0.0f;                  // resistance cap
	std::vector<Ref<PoolDescriptor>> damageHitEffects; // templates

	const std::vector<Ref<PoolDescriptor>> &GetDamageHitEffects() const { return damageHitEffects; }
	// Delegates to the gameplay rule.
	float GetDamageReducedByResistance(ICharacterEntity &damageReceiver, float damageAmount);

	void PrepareRelatesData() override;
};

}
