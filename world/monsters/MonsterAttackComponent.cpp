#include "world/monsters/MonsterAttackComponent.h"

#include "core/actors/MonsterCharacter.h"
#include "engine/core/object/Describe.h"
#include "model/animation/AnimActionType.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"

namespace Talvaro
{

void MonsterAttackComponent::Describe(ClassInfo<MonsterAttackComponent> &c)
{
	c.Base<CharacterAttackComponent>();
}

AttackingData MonsterAttackComponent::GetAttackingData(bool) const
{
	return {.animActionType = AnimActionType::AttackRightHand};
}

float MonsterAttackComponent::GetAttackDistance(bool) const
{
	return Database() ? Database()->damageInfo.GetDistance() : 0.0f;
}

float MonsterAttackComponent::GetAttackFov(bool) const
{
	return Database() ? Database()->damageInfo.GetFov() : 0.0f;
}

float MonsterAttackComponent::GetMoveSpeedRateWhileAttackOrUseSkill(AnimActionType type, const BaseSkill *skill) const
{
	if (Database() && (type == AnimActionType::AttackRightHand || type == AnimActionType::AttackLeftHand))
		return Database()->moveSpeedRateWhileAttacking;
	return CharacterAttackComponent::GetMoveSpeedRateWhileAttackOrUseSkill(type, skill);
}

const MonsterCharacter *MonsterAttackComponent::Database() const
{
	return static_cast<const BaseMonsterCharacterEntity &>(Character()).monsterCharacter;
}

}
