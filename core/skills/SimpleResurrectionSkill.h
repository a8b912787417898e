/*
 * Declares an active skill that needs a target and revives it. The share of each resource restored
 * is the same at every skill level, while the reach and the buff's values grow with the level
 * settings. It counts as a buff and never as an attack, so its damage queries return empty
 * results.
 */
#pragma once

#include "core/skills/BaseSkill.h"
#include "core/skills/Buff.h"

namespace Talvaro
{

// Resurrects a dead player with a fraction of their maximum HP, MP and other resources.
class SimpleResurrectionSkill : public BaseSkill
{
public:
	static void Describe(ClassInfo<SimpleResurrectionSkill> &c);

	// The rates are fractions of the target's maximum, not percentages: 0.1 restores a tenth.
	float resurrectHpRate = 0.1f;
	float resurrectMpRate = 0.1f;
	float resurrectPirodoRate = 0.1f;
	float resurrectFoodRate = 0.1f;
	float resurrectWaterRate = 0.1f;
	IncrementalFloat buffDistance; // metres to the target
	Buff buff;

	SkillType GetSkillType() const override { return SkillType::Active; }
	bool IsAttack() const override { return false; }
	bool IsBuff() const override { return true; }
	bool IsDebuff() const override { return false; }
	// The skill works on the user's selected target and has no fallback to the user.
	bool RequiredTarget() const override { return true; }
	const Buff &GetBuff() const override { return buff; }
	float GetCastDistance(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand) const override;
	// A full circle, so the user needn't face the target.
	float GetCastFov(ICharacterEntity &, short, bool) const override { return 360.0f; }
	std::pair<DamageElement *, MinMaxFloat> GetBaseAttackDamageAmount(ICharacterData &, short, bool) const override
	{
		return {};
	}
	ElementAmounts GetAttackWeaponDamageInflictions(ICharacterData &, short) const override { return {}; }
	DamageAmounts GetAttackAdditionalDamageAmounts(ICharacterData &, short) const override { return {}; }
	// On top of the base checks, the current target must be a dead player.
	bool CanUse(ICharacterEntity *character, short level, bool isLeftHand, GameMessage &gameMessage,
				bool isItem = false) const override;
	void ApplySkill(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand, const CharacterItem *weapon,
					int hitIndex, DamageAmounts damageAmounts, std::optional<Vector3> aimPosition) override;
};

}
