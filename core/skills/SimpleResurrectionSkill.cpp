/*
 * Brings a dead player back to life with part of their resources and then gives them the skill's
 * buff. CanUse and ApplySkill share the DeadTarget helper, so both accept the same targets: the
 * user's current target, if it is a player and dead. The changes are made on the server only.
 */
#include "core/skills/SimpleResurrectionSkill.h"

#include <cmath>

#include "character/records/CharacterBuff.h"
#include "character/stats/CharacterDataCache.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/util/Saturate.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void SimpleResurrectionSkill::Describe(ClassInfo<SimpleResurrectionSkill> &c)
{
	c.Base<BaseSkill>();
	c.Fields<&SimpleResurrectionSkill::resurrectHpRate, &SimpleResurrectionSkill::resurrectMpRate,
			 &SimpleResurrectionSkill::resurrectPirodoRate, &SimpleResurrectionSkill::resurrectFoodRate,
			 &SimpleResurrectionSkill::resurrectWaterRate, &SimpleResurrectionSkill::buffDistance,
			 &SimpleResurrectionSkill::buff>();
}

float SimpleResurrectionSkill::GetCastDistance(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand) const
{
	// The stopping distance is added on top, so a buffDistance of 3 with a stopping distance of
	// 0.5 allows 3.5.
	return buffDistance.GetAmount(skillLevel) + skillUser.StoppingDistance();
}

namespace
{

// Null when there is no target, when it isn't a player, or when the player is alive.
IPlayerCharacterEntity *DeadTarget(ICharacterEntity &skillUser)
{
	const SceneObject *target = skillUser.GetTargetEntity();
	auto *player = target ? target->Get<IPlayerCharacterEntity>() : nullptr;
	return player && player->IsDead() ? player : nullptr;
}

// Rounds up, so that a small positive rate still gives at least 1: 0.1 of 25 is 2.5 and becomes 3,
// while a rate of 0 stays 0.
int FractionOf(float rate, int maximum)
{
	return TruncateToInt(std::ceil(rate * static_cast<float>(maximum)));
}

}

bool SimpleResurrectionSkill::CanUse(ICharacterEntity *character, short level, bool isLeftHand,
									 GameMessage &gameMessage, bool isItem) const
{
	return BaseSkill::CanUse(character, level, isLeftHand, gameMessage, isItem) && DeadTarget(*character);
}

void SimpleResurrectionSkill::ApplySkill(ICharacterEntity &skillUser, short skillLevel, bool isLeftHand,
										 const CharacterItem *weapon, int hitIndex, DamageAmounts damageAmounts,
										 std::optional<Vector3> aimPosition)
{
	// Looked up again, because the target may have changed or come back to life since CanUse.
	IPlayerCharacterEntity *target = DeadTarget(skillUser);
	if (!target || !skillUser.IsServer())
		return;
	const CharacterDataCache &cache = CharacterDataCacheManager::GetCaches(*target);
	// The resources are set before ReturnToLife, so the player comes back with these amounts
	// already in place.
	target->SetCurrentHp(FractionOf(resurrectHpRate, cache.MaxHp));
	target->SetCurrentMp(FractionOf(resurrectMpRate, cache.MaxMp));
	target->SetCurrentPirodo(FractionOf(resurrectPirodoRate, cache.MaxPirodo));
	target->SetCurrentFood(FractionOf(resurrectFoodRate, cache.MaxFood));
	target->SetCurrentWater(FractionOf(resurrectWaterRate, cache.MaxWater));
	target->ReturnToLife();
	// Comes last, so that the buff goes to a living player. It is recorded by this skill's id and
	// level, with the user as its source.
	target->ApplyBuff(DataId(), BuffType::SkillBuff, skillLevel, &skillUser);
}

}
