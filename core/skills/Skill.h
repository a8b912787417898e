/*
 * Holds a skill's settings and answers the queries declared in BaseSkill from them. The queries
 * build on each other: IsAttack and IsBuff read the type fields, IsDebuff also needs IsAttack, and
 * GetBuff and GetDebuff return this skill's own data only when the matching query is true. Filling
 * in `buff` or `debuff` therefore has no effect on these getters until the type fields enable it.
 */
#pragma once

#include "core/items/ItemCraft.h"
#include "core/rules/DamageInfo.h"
#include "core/skills/BaseSkill.h"
#include "core/skills/Buff.h"

namespace Talvaro
{

// The general-purpose skill. Depending on its fields it attacks, buffs, summons, mounts or crafts, or several of these
// at once. The buff of a passive skill applies for as long as the skill is learned.
class Skill : public BaseSkill
{
public:
	// IsAttack is true for every value but None, so a new enumerator counts as an attack at once.
	enum class SkillAttackType : std::uint8_t
	{
		None = 0,
		Normal = 1, // uses the skill's own damage
		BasedOnWeapon = 2,
	};
	// Every value but None makes IsBuff true, whatever the skill type.
	enum class SkillBuffType : std::uint8_t
	{
		None = 0,
		BuffToUser = 1,
		BuffToNearbyAllies = 2,
		BuffToNearbyCharacters = 3, // except enemies
		BuffToTarget = 4,
		Toggle = 5, // using it again removes the buff
	};

	static void Describe(ClassInfo<Skill> &c);

	SkillType skillType = SkillType::Active;
	SkillAttackType skillAttackType = SkillAttackType::None;
	DamageInfo damageInfo; // of a Normal attack
	DamageIncremental damageAmount;
	std::vector<DamageEffectivenessAttribute> effectivenessAttributes;
	std::vector<DamageInflictionIncremental> weaponDamageInflictions;
	std::vector<DamageIncremental> additionalDamageAmounts;
	bool increaseDamageAmountsWithBuffs = false;
	bool isDebuff = false; // hits apply `debuff` to the target
	Buff debuff;
	std::int16_t useAmmoAmount = 1;
	SkillBuffType skillBuffType = SkillBuffType::None;
	IncrementalFloat buffDistance; // metres
	Buff buff;
	SkillSummon summon;
	SkillMount mount;
	ItemCraft itemCraft;

	bool Validate() override;
	void PrepareRelatesData() override;

	SkillType GetSkillType() const override { return skillType; }
	bool IsAttack() const override { return skillAttackType != SkillAttackType::None; }
	// A passive skill counts as a buff even with skillBuffType None, so GetBuff still returns its
	// `buff`.
	bool IsBuff() const override { return IsPassive() || skillBuffType != SkillBuffType::None; }
	// The flag alone is not enough: with skillAttackType None this is false and GetDebuff falls
	// back to the base class.
	bool IsDebuff() const override { return IsAttack() && isDebuff; }
	float GetCastDistance(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand) const override;
	float GetCastFov(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand) const override;
	std::pair<DamageElement *, MinMaxFloat> GetBaseAttackDamageAmount(ICharacterData &skillUser, short skillLevel,
																	  bool isLeftHand) const override;
	ElementAmounts GetAttackWeaponDamageInflictions(ICharacterData &skillUser, short skillLevel) const override;
	DamageAmounts GetAttackAdditionalDamageAmounts(ICharacterData &skillUser, short skillLevel) const override;
	bool RequiredTarget() const override { return skillBuffType == SkillBuffType::BuffToTarget; }
	// Both parameters are ignored; the setting is the same for each user and level.
	bool IsIncreaseAttackDamageAmountsWithBuffs(ICharacterData &skillUser, short skillLevel) const override
	{
		return increaseDamageAmountsWithBuffs;
	}
	int GetUseAmmoAmount() const override { return useAmmoAmount; }
	const Buff &GetBuff() const override { return IsBuff() ? buff : BaseSkill::GetBuff(); }
	const Buff &GetDebuff() const override { return IsDebuff() ? debuff : BaseSkill::GetDebuff(); }
	// Unlike the buffs, the summon, mount and craft data are returned without checking the skill
	// type.
	const SkillSummon &GetSummon() const override { return summon; }
	const SkillMount &GetMount() const override { return mount; }
	const ItemCraft &GetItemCraft() const override { return itemCraft; }
	SceneObject &GetApplyTransform(ICharacterEntity &skillUser, bool isLeftHand) const override;
	// `damageAmounts` is passed by value, so changes to it don't reach the caller. An empty
	// `aimPosition` means that none was given.
	void ApplySkill(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand, const CharacterItem *weapon,
					int hitIndex, DamageAmounts damageAmounts, std::optional<Vector3> aimPosition) override;

	const AttributeAmounts &CacheEffectivenessAttributes() const;
	const DamageInfo &GetDamageInfo(ICharacterData &skillUser, bool isLeftHand) const;
	float GetEffectivenessDamage(ICharacterData &skillUser) const;

private:
	void ApplySkillBuff(ICharacterEntity &skillUser, short skillLevel);
	void ApplySkillSummon(ICharacterEntity &skillUser, short skillLevel);
	void ApplySkillMount(ICharacterEntity &skillUser, short skillLevel);

	// Mutable, so that const methods can fill it. An empty optional differs from a stored result
	// without attributes.
	mutable std::optional<AttributeAmounts> cacheEffectivenessAttributes;
};

}
