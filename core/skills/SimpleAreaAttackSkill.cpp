/*
 * Spawns a damage area at the aimed position and hands it the skill's damage and timing.
 * PrepareRelatesData registers the area template for pooling, and ApplySkill later takes an
 * instance from the pool and sets it up. The damage overrides supply the base damage, the weapon
 * damage inflictions and the additional damage for a skill level. After Setup the area works by
 * itself, and ApplySkill deals no damage directly.
 */
#include "core/skills/SimpleAreaAttackSkill.h"

#include "character/records/CharacterLookups.h"
#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameInstance.h"
#include "core/rules/GameDataHelpers.h"
#include "core/scene/PoolSystem.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void SimpleAreaAttackSkill::Describe(ClassInfo<SimpleAreaAttackSkill> &c)
{
	c.Base<BaseAreaSkill>();
	c.Fields<&SimpleAreaAttackSkill::skillAttackType, &SimpleAreaAttackSkill::areaDamageEntity,
			 &SimpleAreaAttackSkill::damageAmount, &SimpleAreaAttackSkill::effectivenessAttributes,
			 &SimpleAreaAttackSkill::weaponDamageInflictions, &SimpleAreaAttackSkill::additionalDamageAmounts,
			 &SimpleAreaAttackSkill::increaseDamageAmountsWithBuffs, &SimpleAreaAttackSkill::isDebuff,
			 &SimpleAreaAttackSkill::debuff, &SimpleAreaAttackSkill::useAmmoAmount>();
}

void SimpleAreaAttackSkill::PrepareRelatesData()
{
	BaseAreaSkill::PrepareRelatesData();
	// The template is held by its area interface, so a cross-cast is needed to reach its pool
	// side; it gives null if the object isn't a PoolDescriptor too.
	GameInstance::AddPoolingObjects({dynamic_cast<PoolDescriptor *>(areaDamageEntity.Get())});
}

std::pair<DamageElement *, MinMaxFloat>
SimpleAreaAttackSkill::GetBaseAttackDamageAmount(ICharacterData &skillUser, short skillLevel, bool isLeftHand) const
{
	switch (skillAttackType)
	{
	case SkillAttackType::Normal:
		// The user's attributes enter through the effectiveness value; the weapon-based case below
		// takes the weapon's damage instead and ignores damageAmount.
		return GameDataHelpers::MakeDamage(
			damageAmount, skillLevel, 1.0f,
			GameDataHelpers::GetEffectivenessDamage(CacheEffectivenessAttributes(), &skillUser));
	case SkillAttackType::BasedOnWeapon:
		return GetWeaponDamage(skillUser, isLeftHand);
	}
	return {};
}

ElementAmounts SimpleAreaAttackSkill::GetAttackWeaponDamageInflictions(ICharacterData &, short skillLevel) const
{
	// Filled for both attack types, so a Normal skill can carry inflictions as well.
	ElementAmounts result;
	GameDataHelpers::CombineDamageInflictions(result, weaponDamageInflictions, skillLevel);
	return result;
}

DamageAmounts SimpleAreaAttackSkill::GetAttackAdditionalDamageAmounts(ICharacterData &, short skillLevel) const
{
	DamageAmounts result;
	GameDataHelpers::CombineDamages(result, additionalDamageAmounts, skillLevel, 1.0f);
	return result;
}

void SimpleAreaAttackSkill::ApplySkill(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand,
									   const CharacterItem *weapon, int hitIndex, DamageAmounts damageAmounts,
									   std::optional<Vector3> aimPosition)
{
	DamageAmounts increaseDamages;
	// Ammo is spent on the server only. Elsewhere, or with a useAmmoAmount of 0, increaseDamages
	// stays as constructed and adds nothing below.
	if (skillUser.IsServer() && useAmmoAmount > 0)
		skillUser.ReduceAmmo(weapon, isLeftHand, increaseDamages, useAmmoAmount);
	auto *area = PoolSystem::GetInstance<IAreaDamageEntity>(dynamic_cast<PoolDescriptor *>(areaDamageEntity.Get()),
															GetAreaPosition(skillUser, skillLevel, aimPosition),
															skillUser.GetSummonRotation());
	if (!area)
		return;
	// The damage is worked out here for the user, level and hand, rather than taken from the
	// damageAmounts argument, and then the ammo's bonus is added.
	DamageAmounts damages = GetAttackDamages(skillUser, skillLevel, isLeftHand);
	GameDataHelpers::CombineDamages(damages, increaseDamages);
	// areaDuration and applyDuration are both resolved for this level before they are handed over,
	// so the area gets plain numbers.
	area->Setup(skillUser, weapon, damages, *this, skillLevel, areaDuration.GetAmount(skillLevel),
				applyDuration.GetAmount(skillLevel));
}

const AttributeAmounts &SimpleAreaAttackSkill::CacheEffectivenessAttributes() const
{
	return GameDataHelpers::CacheEffectivenessAttributes(cacheEffectivenessAttributes, effectivenessAttributes);
}

}
