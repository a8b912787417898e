#pragma once

#include "core/skills/BaseAreaSkill.h"
#include "core/skills/Buff.h"

namespace Talvaro
{

// Casts a fishing line at the aim position.
class SimpleAreaFishingSkill : public BaseAreaSkill
{
public:
	enum class SkillAttackType : std::uint8_t
	{
		Normal = 0,
		BasedOnWeapon = 1,
	};

	static void Describe(ClassInfo<SimpleAreaFishingSkill> &c);

	// Unused; kept so that legacy assets load.
	SkillAttackType skillAttackType = SkillAttackType::Normal;
	DamageIncremental damageAmount;
	std::vector<DamageEffectivenessAttribute> effectivenessAttributes;
	std::vector<DamageInflictionIncremental> weaponDamageInflictions;
	std::vector<DamageIncremental> additionalDamageAmounts;
	bool increaseDamageAmountsWithBuffs = false;
	bool isDebuff = false;
	Buff debuff;
	std::int16_t useAmmoAmount = 0;

	bool IsAttack() const override { return false; }
	bool IsBuff() const override { return false; }
	bool IsDebuff() const override { return false; }
	std::pair<DamageElement *, MinMaxFloat> GetBaseAttackDamageAmount(ICharacterData &, short, bool) const override
	{
		return {};
	}
	ElementAmounts GetAttackWeaponDamageInflictions(ICharacterData &, short) const override { return {}; }
	DamageAmounts GetAttackAdditionalDamageAmounts(ICharacterData &, short) const override { return {}; }
	// Aims at the surface of water, where other area skills aim at its bed.
	std::optional<Vector3> UpdateAimControls(Vector2 aimAxes, short skillLevel) override;
	// Also needs a bait: the server lands no fish without one.
	bool CanUse(ICharacterEntity *character, short level, bool isLeftHand, GameMessage &gameMessage,
				bool isItem = false) const override;
	void ApplySkill(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand, const CharacterItem *weapon,
					int hitIndex, DamageAmounts damageAmounts, std::optional<Vector3> aimPosition) override;
};

}
