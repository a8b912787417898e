/*
 * Declares a skill that does no damage and places an area that carries a buff. The attack queries
 * all return empty results, so code that handles skills in general can call them without first
 * checking the kind of skill.
 */
#pragma once

#include "core/skills/BaseAreaSkill.h"
#include "core/skills/Buff.h"

namespace Talvaro
{

class IAreaBuffEntity;

// Places an area that periodically buffs the characters inside it.
class SimpleAreaBuffSkill : public BaseAreaSkill
{
public:
	static void Describe(ClassInfo<SimpleAreaBuffSkill> &c);

	Ref<IAreaBuffEntity> areaBuffEntity; // template
	// What GetBuff returns at every level; the level only matters when the buff's values are read.
	Buff buff;

	void PrepareRelatesData() override;

	bool IsAttack() const override { return false; }
	bool IsBuff() const override { return true; }
	bool IsDebuff() const override { return false; }
	const Buff &GetBuff() const override { return buff; }
	std::pair<DamageElement *, MinMaxFloat> GetBaseAttackDamageAmount(ICharacterData &, short, bool) const override
	{
		return {};
	}
	ElementAmounts GetAttackWeaponDamageInflictions(ICharacterData &, short) const override { return {}; }
	DamageAmounts GetAttackAdditionalDamageAmounts(ICharacterData &, short) const override { return {}; }
	void ApplySkill(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand, const CharacterItem *weapon,
					int hitIndex, DamageAmounts damageAmounts, std::optional<Vector3> aimPosition) override;
};

}
