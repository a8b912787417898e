/*
 * Declares an attack skill whose damage comes from an area placed in the scene rather than from a
 * direct hit. Its base damage is either its own, scaled by the user's attributes, or that of the
 * user's weapon, as skillAttackType selects. It always counts as an attack and may carry a debuff
 * as well.
 */
#pragma once

#include "core/skills/BaseAreaSkill.h"
#include "core/skills/Buff.h"

namespace Talvaro
{

class IAreaDamageEntity;

// Places an area that periodically damages the characters inside it.
class SimpleAreaAttackSkill : public BaseAreaSkill
{
public:
	enum class SkillAttackType : std::uint8_t
	{
		Normal = 0,
		BasedOnWeapon = 1,
	};

	static void Describe(ClassInfo<SimpleAreaAttackSkill> &c);

	SkillAttackType skillAttackType = SkillAttackType::Normal;
	// The object must also be a PoolDescriptor, since both preparing and applying the skill reach
	// it through that type.
	Ref<IAreaDamageEntity> areaDamageEntity; // template
	// Used as base damage only when skillAttackType is Normal, as are the effectiveness attributes
	// below.
	DamageIncremental damageAmount;
	std::vector<DamageEffectivenessAttribute> effectivenessAttributes;
	std::vector<DamageInflictionIncremental> weaponDamageInflictions;
	std::vector<DamageIncremental> additionalDamageAmounts;
	bool increaseDamageAmountsWithBuffs = false;
	bool isDebuff = false;
	Buff debuff;
	// At 0 the skill spends no ammo when applied.
	std::int16_t useAmmoAmount = 0;

	void PrepareRelatesData() override;

	bool IsAttack() const override { return true; }
	bool IsBuff() const override { return false; }
	bool IsDebuff() const override { return isDebuff; }
	// A debuff that is configured but not switched on by isDebuff is never handed out; the base
	// class's answer is returned in its place.
	const Buff &GetDebuff() const override { return isDebuff ? debuff : BaseSkill::GetDebuff(); }
	int GetUseAmmoAmount() const override { return useAmmoAmount; }
	std::pair<DamageElement *, MinMaxFloat> GetBaseAttackDamageAmount(ICharacterData &skillUser, short skillLevel,
																	  bool isLeftHand) const override;
	ElementAmounts GetAttackWeaponDamageInflictions(ICharacterData &skillUser, short skillLevel) const override;
	DamageAmounts GetAttackAdditionalDamageAmounts(ICharacterData &skillUser, short skillLevel) const override;
	bool IsIncreaseAttackDamageAmountsWithBuffs(ICharacterData &skillUser, short skillLevel) const override
	{
		return increaseDamageAmountsWithBuffs;
	}
	void ApplySkill(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand, const CharacterItem *weapon,
					int hitIndex, DamageAmounts damageAmounts, std::optional<Vector3> aimPosition) override;

	const AttributeAmounts &CacheEffectivenessAttributes() const;

private:
	// Mutable so that the const accessor above can have it filled when the attributes are needed.
	mutable std::optional<AttributeAmounts> cacheEffectivenessAttributes;
};

}
