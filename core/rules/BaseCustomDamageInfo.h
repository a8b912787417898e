/*
 * Defines the interface to which a DamageInfo of type Custom hands over: DamageInfo takes
 * distance, angle and preparation from the derived asset, which also supplies the launch and its
 * transforms.
 */
#pragma once

#include <cstdint>

#include "core/rules/AmountMap.h"
#include "engine/core/content/Content.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

class CharacterItem;
class ICharacterEntity;
class SceneObject;

// Base class for custom damage delivery (DamageType::Custom).
class BaseCustomDamageInfo : public Asset
{
public:
	static void Describe(ClassInfo<BaseCustomDamageInfo> &c);

	virtual void LaunchDamageEntity(ICharacterEntity &attacker, bool isLeftHand, const CharacterItem *weapon,
									const DamageAmounts &damageAmounts, BaseSkill *skill, std::int16_t skillLevel,
									Vector3 aimPosition, Vector3 stagger) = 0;
	virtual SceneObject *GetDamageTransform(ICharacterEntity &attacker, bool isLeftHand) const = 0;
	virtual SceneObject *GetDamageEffectTransform(ICharacterEntity &attacker, bool isLeftHand) const = 0;
	virtual float GetDistance() const = 0;
	virtual float GetFov() const = 0;
	// Empty by default, so a derived class overrides it only if it has something to prepare.
	virtual void PrepareRelatesData() {}
};

}
