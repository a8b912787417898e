/*
 * Carries out the general-purpose skill: buffs, summons, a mount, a melee or ranged attack, or the
 * crafting of an item. ApplySkill is the entry point and branches on the kind of skill; for an
 * active one it first runs the buff, summon and mount steps on the server and then launches the
 * attack, if there is one. What counts as the attack is chosen by skillAttackType, which the
 * distance, angle, damage and DamageInfo lookups all switch on, so a new attack type has to be
 * handled in each of them.
 */
#include "core/skills/Skill.h"

#include "character/records/CharacterBuff.h"
#include "character/records/CharacterLookups.h"
#include "character/records/CharacterSummon.h"
#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameDataMigration.h"
#include "core/game/GameInstance.h"
#include "core/rules/GameDataHelpers.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Skill::Describe(ClassInfo<Skill> &c)
{
	c.Base<BaseSkill>();
	c.Fields<&Skill::skillType, &Skill::skillAttackType, &Skill::damageInfo, &Skill::damageAmount,
			 &Skill::effectivenessAttributes, &Skill::weaponDamageInflictions, &Skill::additionalDamageAmounts,
			 &Skill::increaseDamageAmountsWithBuffs, &Skill::isDebuff, &Skill::debuff, &Skill::useAmmoAmount,
			 &Skill::skillBuffType, &Skill::buffDistance, &Skill::buff, &Skill::summon, &Skill::mount,
			 &Skill::itemCraft>();
}

bool Skill::Validate()
{
	return BaseSkill::Validate() || GameDataMigration::MigrateBuffArmor(buff) ||
		   GameDataMigration::MigrateBuffArmor(debuff);
}

void Skill::PrepareRelatesData()
{
	BaseSkill::PrepareRelatesData();
	// Everything the skill can bring into play is registered ahead of use: the summoned monster,
	// the mount, and the crafted item together with its ingredients.
	GameInstance::AddCharacterEntities({summon.monsterEntity});
	GameInstance::AddVehicleEntities({mount.mountEntity});
	std::vector<BaseItem *> items{itemCraft.craftingItem};
	for (const ItemAmount &required : itemCraft.craftRequirements)
		items.push_back(required.item);
	GameInstance::AddItems(items);
	damageInfo.PrepareRelatesData();
}

float Skill::GetCastDistance(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand) const
{
	// Without an attack the reach is that of the buff. In each case the user's stopping distance
	// is added, so a buffDistance of 5 and a stopping distance of 0.5 give 5.5.
	float distance = 0.0f;
	switch (skillAttackType)
	{
	case SkillAttackType::None:
		distance = buffDistance.GetAmount(skillLevel);
		break;
	case SkillAttackType::Normal:
		distance = damageInfo.GetDistance();
		break;
	case SkillAttackType::BasedOnWeapon:
		distance = skillUser.GetAttackDistance(isLeftHand);
		break;
	}
	return distance + skillUser.StoppingDistance();
}

float Skill::GetCastFov(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand) const
{
	switch (skillAttackType)
	{
	case SkillAttackType::Normal:
		return damageInfo.GetFov();
	case SkillAttackType::BasedOnWeapon:
		return skillUser.GetAttackFov(isLeftHand);
	case SkillAttackType::None:
		break;
	}
	// A skill without an attack can be cast in every direction.
	return 360.0f;
}

std::pair<DamageElement *, MinMaxFloat> Skill::GetBaseAttackDamageAmount(ICharacterData &skillUser, short skillLevel,
																		 bool isLeftHand) const
{
	switch (skillAttackType)
	{
	case SkillAttackType::Normal:
		return GameDataHelpers::MakeDamage(damageAmount, skillLevel, 1.0f, GetEffectivenessDamage(skillUser));
	case SkillAttackType::BasedOnWeapon:
		return GetWeaponDamage(skillUser, isLeftHand);
	case SkillAttackType::None:
		break;
	}
	return {};
}

ElementAmounts Skill::GetAttackWeaponDamageInflictions(ICharacterData &skillUser, short skillLevel) const
{
	ElementAmounts result;
	// A skill that isn't an attack returns an empty result even if inflictions are configured; the
	// additional damage below follows the same rule.
	if (IsAttack())
		GameDataHelpers::CombineDamageInflictions(result, weaponDamageInflictions, skillLevel);
	return result;
}

DamageAmounts Skill::GetAttackAdditionalDamageAmounts(ICharacterData &skillUser, short skillLevel) const
{
	DamageAmounts result;
	if (IsAttack())
		GameDataHelpers::CombineDamages(result, additionalDamageAmounts, skillLevel, 1.0f);
	return result;
}

SceneObject &Skill::GetApplyTransform(ICharacterEntity &skillUser, bool isLeftHand) const
{
	SceneObject *damage =
		IsAttack() ? skillUser.GetDamageTransform(GetDamageInfo(skillUser, isLeftHand), isLeftHand) : nullptr;
	// Falls back to the base class's transform both for skills that don't attack and when the user
	// has no transform for this damage.
	return damage ? *damage : BaseSkill::GetApplyTransform(skillUser, isLeftHand);
}

const AttributeAmounts &Skill::CacheEffectivenessAttributes() const
{
	return GameDataHelpers::CacheEffectivenessAttributes(cacheEffectivenessAttributes, effectivenessAttributes);
}

const DamageInfo &Skill::GetDamageInfo(ICharacterData &skillUser, bool isLeftHand) const
{
	// Static, because the function returns a reference and needs an object that outlives the call
	// when there is no attack.
	static const DamageInfo none;
	switch (skillAttackType)
	{
	case SkillAttackType::Normal:
		return damageInfo;
	case SkillAttackType::BasedOnWeapon:
		return GetWeaponDamageInfo(skillUser, isLeftHand);
	case SkillAttackType::None:
		break;
	}
	return none;
}

float Skill::GetEffectivenessDamage(ICharacterData &skillUser) const
{
	return GameDataHelpers::GetEffectivenessDamage(CacheEffectivenessAttributes(), &skillUser);
}

void Skill::ApplySkill(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand, const CharacterItem *weapon,
					   int hitIndex, DamageAmounts damageAmounts, std::optional<Vector3> aimPosition)
{
	// Buffs, summons, mounts, ammo and crafting are handled on the server only, whereas the attack
	// is launched wherever this runs.
	const bool isServer = skillUser.IsServer();
	if (IsActive())
	{
		// Skips the effects for a user who has died or a level of 0 or less; the attack below
		// isn't covered by this check.
		if (isServer && !skillUser.IsDead() && skillLevel > 0)
		{
			ApplySkillBuff(skillUser, skillLevel);
			ApplySkillSummon(skillUser, skillLevel);
			ApplySkillMount(skillUser, skillLevel);
		}
		if (!IsAttack())
			return;
		if (isServer && useAmmoAmount > 0)
		{
			DamageAmounts increaseDamages;
			// ReduceAmmo reports the ammo's bonus through increaseDamages. It has to run before
			// the launch, because the damage is passed along there.
			skillUser.ReduceAmmo(weapon, isLeftHand, increaseDamages, useAmmoAmount);
			GameDataHelpers::CombineDamages(damageAmounts, increaseDamages);
		}
		// Without an explicit aim position, the user's current one is used.
		skillUser.LaunchDamageEntity(GetDamageInfo(skillUser, isLeftHand), isLeftHand, weapon, damageAmounts, this,
									 skillLevel, aimPosition.value_or(skillUser.AimPosition()), Zero);
	}
	else if (IsCraftItem() && isServer)
	{
		// Only players can craft, so the skill does nothing for other characters.
		auto *player = dynamic_cast<IPlayerCharacterEntity *>(&skillUser);
		if (!player)
			return;
		GameMessage gameMessage = GameMessage::None;
		// CanCraft gives its reason for refusing through gameMessage, which is then sent to the
		// player.
		if (itemCraft.CanCraft(*player, gameMessage))
			itemCraft.CraftItem(*player);
		else
			player->SendGameMessage(gameMessage);
	}
}

void Skill::ApplySkillBuff(ICharacterEntity &skillUser, short skillLevel)
{
	// A generic lambda, because the target may be a character or a building, and both take the
	// buff with the same arguments.
	const auto apply = [&](auto &target) { target.ApplyBuff(DataId(), BuffType::SkillBuff, skillLevel, &skillUser); };
	switch (skillBuffType)
	{
	case SkillBuffType::None:
		break;
	case SkillBuffType::BuffToUser:
		apply(skillUser);
		break;
	// Both cases share the search. The first reaches allies only; the second also takes characters
	// who are neither ally nor enemy.
	case SkillBuffType::BuffToNearbyAllies:
	case SkillBuffType::BuffToNearbyCharacters:
		// FindCharacters doesn't filter, so skip the dead and enemies here.
		for (ICharacterEntity *other : skillUser.FindCharacters(buffDistance.GetAmount(skillLevel)))
			if (other != &skillUser && !other->IsDead() &&
				(other->IsAlly(skillUser) ||
				 (skillBuffType == SkillBuffType::BuffToNearbyCharacters && !other->IsEnemy(skillUser))))
				apply(*other);
		// The loop leaves the user out, so the user gets the buff here exactly once, even with
		// nobody nearby.
		apply(skillUser);
		break;
	case SkillBuffType::BuffToTarget:
		// The target may have either interface. A dead character or a destroyed building gets
		// nothing, and there is no fallback to the user.
		if (const SceneObject *target = skillUser.GetTargetEntity())
		{
			auto *character = target->Get<ICharacterEntity>();
			auto *building = target->Get<IBuildingEntity>();
			if (character && !character->IsDead())
				apply(*character);
			else if (building && !building->IsDestroyedBuilding())
				apply(*building);
		}
		break;
	case SkillBuffType::Toggle:
		// A second use switches the buff off. The lookup ignores the level, so a buff applied at
		// an older level is removed rather than replaced.
		if (const int index = IndexOfBuff(skillUser, DataId(), BuffType::SkillBuff); index >= 0)
			skillUser.Buffs().RemoveAt(index);
		else
			apply(skillUser);
		break;
	}
}

// Adds the new summons first and then removes the surplus, so a full stack doesn't block the skill
// but has summons replaced. An amountEachTime of 0 or less adds nothing, but the limit is still
// enforced.
void Skill::ApplySkillSummon(ICharacterEntity &skillUser, short skillLevel)
{
	Records<CharacterSummon> &summons = skillUser.Summons();
	for (int i = summon.amountEachTime.GetAmount(skillLevel); i > 0; --i)
	{
		const auto record = CharacterSummon::Create(SummonType::Skill, DataId());
		record->Summon(skillUser, summon.level.GetAmount(skillLevel), summon.duration.GetAmount(skillLevel));
		summons.Add(record);
	}

	// Counted anew from the records, so summons from earlier uses are included along with those
	// just added.
	int count = 0;
	for (const auto &record : summons)
		count += record->dataId == DataId();
	// With 2 summons present, 2 added and a maxStack of 3, the count is 4 and one is removed.
	for (const int maxStack = summon.maxStack.GetAmount(skillLevel); count > maxStack; --count)
	{
		const int oldest = IndexOfSummon(skillUser, DataId(), SummonType::Skill);
		// No matching record is left to remove, so the loop must end here rather than index with a
		// negative number.
		if (oldest < 0)
			return;
		// Holds its own reference, since the record is taken out of the list before UnSummon is
		// called on it.
		const Shared<CharacterSummon> record = summons[oldest];
		summons.RemoveAt(oldest);
		record->UnSummon(skillUser);
	}
}

void Skill::ApplySkillMount(ICharacterEntity &skillUser, short skillLevel)
{
	// Most kinds of skill can leave the mount unset, in which case this step does nothing.
	if (mount.mountEntity)
		skillUser.Mount(mount.mountEntity);
}

}
