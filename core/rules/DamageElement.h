#pragma once

#include "core/game/BaseGameData.h"

namespace Talvaro
{

class ICharacterEntity;
class PoolDescriptor;

// A kind of damage, fire for example, with its own resistance and armor.
class DamageElement : public BaseGameData
{
public:
	static void Describe(ClassInfo<DamageElement> &c);

	float maxResistanceAmount = 0.0f;                  // no character resists more than this
	std::vector<Ref<PoolDescriptor>> damageHitEffects; // templates

	const std::vector<Ref<PoolDescriptor>> &GetDamageHitEffects() const { return damageHitEffects; }
	// By the gameplay rule.
	float GetDamageReducedByResistance(ICharacterEntity &damageReceiver, float damageAmount);

	void PrepareRelatesData() override;
};

}
