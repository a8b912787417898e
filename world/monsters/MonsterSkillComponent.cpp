#include "world/monsters/MonsterSkillComponent.h"

#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"
#include "entity/character/BaseCharacterEntity.h"
#include "model/base/BaseCharacterModel.h"

namespace Talvaro
{

void MonsterSkillComponent::Describe(ClassInfo<MonsterSkillComponent> &c)
{
	c.Base<CharacterSkillComponent>();
}

AttackingData MonsterSkillComponent::GetUsingSkillData(BaseSkill *skill, bool) const
{
	if (skill && Character().CharacterModel()->UseSkillActivateAnimationType(*skill) ==
					 SkillActivateAnimationType::UseActivateAnimation)
		return {.animActionType = AnimActionType::SkillRightHand, .animationDataId = skill->DataId()};
	return {.animActionType = AnimActionType::AttackRightHand};
}

}
